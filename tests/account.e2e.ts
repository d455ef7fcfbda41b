/*
 * Drives the app in a browser tab against the services that `openHouse` starts, and follows one
 * sign-in from the first export that asks for it, through a restart and a sign-in that has run
 * out, to signing out. The first two tests share `app` and `house` and build on each other: the
 * second expects the sign-in and the one film that the first has left. The last opens an app
 * without the address of those services, so it needs nothing from the others.
 */
import { readdir } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let house: Awaited<ReturnType<typeof openHouse>>;
beforeAll(async () => {
  house = await openHouse();
  // The address is known only once the house is open, so the app has to start second.
  const env = { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_KEYCHAIN: '1', VANTORA_CLOUD_POLL_SECONDS: '0.2' };
  app = await openAppInTab({ Ferry: 'frames' }, { env });
});
afterAll(async () => {
  // Both may be unset if `beforeAll` failed half-way; `?.` still lets the house close when the app
  // never opened.
  await app?.close();
  await house?.close();
});

const foot = (page: Page) => page.getByRole('navigation', { name: 'Projects' }).locator('[data-account-foot]');
const tell = (path: string) => fetch(house.address + path, { method: 'POST' });

async function exportInCloud(page: Page) {
  await page.getByRole('main').getByRole('listitem').first().getByRole('button').first().click();
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await page.getByRole('radio', { name: 'Cloud' }).click();
  await page.getByRole('button', { name: /^Export (MP4|MOV)/ }).click();
}
/** Not the hidden file by which the app tries whether it may write there. */
const isFilm = (name: string) => !name.startsWith('.');
/**
 * A folder that is not there yet counts as empty, so the wait goes on instead of failing.
 */
const exportsAre = (count: number) =>
  expect.poll(async () => (await readdir(app.exports).catch(() => [])).filter(isFilm).length).toBe(count);

test('the first press that needs the account asks for it, and goes on by itself after the browser’s return', async () => {
  const page = app.page();
  await exportInCloud(page);
  const dialog = page.getByRole('dialog', { name: 'Sign in to export in the cloud' });
  // Listening has to start before the click, or the new tab could open unheard and the wait would
  // run out.
  const opened = page.context().waitForEvent('page');
  await dialog.getByRole('button', { name: 'Sign in' }).click();
  const site = await opened;
  await site.getByRole('button', { name: /Ada Holm/ }).click();
  await site.getByRole('heading', { name: "You're connected" }).waitFor();
  expect(new URL(site.url()).search).toBe('');
  await site.close();
  // Export was not pressed again, so this film comes from the press before the sign-in.
  await exportsAre(1);
});

test('a restart keeps the sign-in, one that has run out is renewed, and signing out gives it back', async () => {
  await app.restart();
  // Comes after the restart and before the export, which therefore has to renew what it was given.
  await tell('/dev/expire');
  const page = app.page();
  await foot(page).filter({ hasText: 'Ada Holm' }).waitFor();
  await exportInCloud(page);
  await exportsAre(2);
  // While one goes on, signing out asks first.
  await page.getByText('Exporting now').waitFor({ state: 'hidden' });

  await page.getByRole('button', { name: 'Home' }).first().click();
  await foot(page).click();
  await page.getByRole('menuitemradio', { name: 'Studio Holm' }).waitFor();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await page.getByRole('navigation', { name: 'Projects' }).getByRole('button', { name: 'Sign in' }).waitFor();
  // Counted by the house: an app that merely forgot its sign-in would leave 1 here.
  await expect.poll(() => house.accounts.signIns()).toBe(0);
});

test('without services nothing speaks of an account', async () => {
  const alone = await openAppInTab({ Ferry: 'frames' });
  try {
    const page = alone.page();
    await page.getByRole('button', { name: 'Settings' }).click();
    // `all()` below does not wait. On a page not yet drawn it would find nothing and pass.
    await page.getByRole('navigation', { name: 'Settings' }).getByRole('button', { name: 'Storage' }).waitFor();
    expect(await page.getByText(/sign in|account|zentrik|brand kit/i).all()).toEqual([]);
  } finally {
    await alone.close();
  }
});
