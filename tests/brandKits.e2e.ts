/*
 * Makes a brand kit out of a website, corrects it, chooses it for a project and deletes it again,
 * all in one running app. The tests build on each other and need their order: the kit Saltholmen
 * made in the first is picked in the second and deleted in the last. The house is opened before
 * the app, which gets its address through the environment, and it is also told by the last test to
 * refuse a request. Small locators at the top keep the tests to names that a person would see.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let house: Awaited<ReturnType<typeof openHouse>>;
beforeAll(async () => {
  house = await openHouse({ scale: 0.25 });
  const env = { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada', VANTORA_TEST_KEYCHAIN: '1' };
  app = await openAppInTab({ Ferry: 'frames' }, { env });
  await app.page().emulateMedia({ reducedMotion: 'reduce' });
});
afterAll(async () => {
  await app?.close();
  await house?.close();
});

/**
 * A plain string matches any part of a name, whatever the case, and a press fails when several
 * buttons match. That is why some names are given as patterns: /^Brand kits/ leaves out "All brand
 * kits".
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const heading = (page: Page, name: string) => page.getByRole('heading', { level: 1, name }).waitFor();
const color = (page: Page, name: string) => page.locator(`[data-kit-color="${name}"]`);
const chip = (page: Page, name: string) => button(page, `Brand kit: ${name}`);

test('a website becomes a kit before one’s eyes, is put right, and is the brand of the next film', async () => {
  const page = app.page();
  await button(page, /^Brand kits/).click();
  // The card of a new kit is the first; the arrows go from there.
  await page.locator('[data-kit-card="kit-holm"]').focus();
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('Enter');
  await page.getByLabel('Your website').waitFor();
  // Enter on the empty field brings the hint and has to leave the focus where it is, because the
  // address is then typed with no further click.
  await page.keyboard.press('Enter');
  await page.getByText('Paste your website to start.').waitFor();
  await page.keyboard.type('saltholmen.example');
  await page.keyboard.press('Enter');

  // It is seen growing, also by who has turned to the list.
  await page.getByRole('progressbar', { name: 'Reading your site' }).waitFor();
  // Leaves the kit while its site is still being read and comes back through its card, so the
  // reading has to go on without its page being open.
  await button(page, 'All brand kits').click();
  await page.getByText(/^Reading saltholmen\.example/).waitFor();
  await button(page, 'Saltholmen').click();
  await page.getByText('Saltholmen is ready').waitFor();
  await button(page, "See what's in it").click();
  await heading(page, "Here's what we found on saltholmen.example.");
  // Pictures and type are the kit's own.
  await expect.poll(() => page.getByRole('img', { name: 'Logo for light grounds' }).count()).toBe(1);
  // Runs inside the page, since document.fonts exists only there. It looks at the families that
  // are registered, not at whether the letters have been drawn with them.
  const hasFont = () => page.evaluate(() => [...document.fonts].some((face) => face.family.includes('kit ')));
  await expect.poll(hasFont).toBe(true);

  // A job belongs to one color at a time. Accent is given the job Main, so the color called Main
  // is left with "No job yet". The job is read from the parent element, hence the step up by
  // xpath.
  await color(page, 'Accent').press('Enter');
  await page.getByRole('menuitemradio', { name: 'Main' }).click();
  await expect.poll(() => color(page, 'Accent').locator('xpath=..').textContent()).toContain('Main');
  await expect.poll(() => color(page, 'Main').locator('xpath=..').textContent()).toContain('No job yet');
  await color(page, 'Ground').click();
  await page.getByRole('menuitem', { name: 'Remove from the kit' }).click();
  await button(page, 'Removed (1)').click();
  await button(page, 'Restore Ground').click();
  await color(page, 'Ground').waitFor();
  await page.keyboard.press('Escape');
  await button(page, 'Write a rule').click();
  await page.keyboard.type('Say pier, never dock');
  await page.keyboard.press('Enter');
  await page.getByRole('list', { name: 'Rules' }).getByText('Say pier, never dock').waitFor();

  await button(page, 'Use this kit').click();
  await chip(page, 'Saltholmen').waitFor();
});

test('a project follows the workspace until a kit is chosen for it, by the keys of its menu', async () => {
  const page = app.page();
  await page.getByRole('main').getByRole('listitem').first().getByRole('button').first().click();
  // The project still shows Holm Ferries, although the test before pressed "Use this kit" on
  // Saltholmen: that choice does not reach a project that is already there.
  await chip(page, 'Holm Ferries').press('Enter');
  await page.getByRole('option', { name: 'Nattlys' }).waitFor();
  await page.keyboard.press('Escape');
  // Escape has to hand the focus back to the chip, or the Enter that follows would not open the
  // menu a second time.
  await expect.poll(() => page.evaluate(() => document.activeElement?.hasAttribute('data-kit-chip'))).toBe(true);
  await page.keyboard.press('Enter');
  await page.getByRole('option', { name: 'Nattlys' }).waitFor();
  await page.keyboard.type('salt');
  await page.keyboard.press('Enter');
  await chip(page, 'Saltholmen').waitFor();
  // Until a kit is picked the file may not exist. A failed read counts as empty text, so the poll
  // goes on instead of breaking off.
  const picked = () => readFile(join(app.projects, 'Ferry', '.vantora', 'brand-kit.json'), 'utf8').catch(() => '');
  await expect.poll(picked).toMatch(/"kitId":\s*"kit-/);
  await button(page, 'Home').first().click();
});

test('a project can begin with a kit', async () => {
  const page = app.page();
  await button(page, /^Brand kits/).click();
  await page.locator('[data-kit-card="kit-nattlys"]').click();
  await button(page, 'New project with this kit').click();
  await chip(page, 'Nattlys').waitFor();
  await button(page, 'Home').first().click();
});

test('a kit is the workspace’s own, and can be deleted; what is shared cannot', async () => {
  const page = app.page();
  await button(page, /^Brand kits/).click();
  await button(page, 'Saltholmen').click();
  await button(page, 'Use for videos').click();
  await page.getByText('Used for videos').waitFor();
  await button(page, 'Actions for Saltholmen').click();
  await page.getByRole('menuitem', { name: 'Delete brand kit' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete brand kit' }).click();
  await page.getByText('Deleted Saltholmen').waitFor();
  // Four cards are left but only two checkboxes, so two of the cards cannot be selected for
  // deletion.
  await expect.poll(() => page.locator('[data-kit-card]').count()).toBe(4);
  expect(await page.getByRole('checkbox').count()).toBe(2);

  await page.getByRole('checkbox', { name: 'Select Nattlys' }).click();
  await button(page, 'Select all').click();
  await button(page, 'Delete').click();
  // The order has to reach the house before the deletion is confirmed. Of the two selected kits
  // Nattlys then goes and Holm Ferries is refused with 409, which takes the cards from four to
  // three and names the refused kit in the message. One refusal does not hold back the other
  // deletion.
  const order = {
    path: '/v1/brand-kits/kit-holm',
    how: 'refuse',
    status: 409,
    body: { code: 'in_use', message: 'It is in use.' },
  };
  await fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(order) });
  await page.getByRole('dialog').getByRole('button', { name: 'Delete brand kits' }).click();
  await page.getByText(/^Deleted Nattlys\. Holm Ferries: /).waitFor();
  await expect.poll(() => page.locator('[data-kit-card]').count()).toBe(3);
});
