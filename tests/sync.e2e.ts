/*
 * Runs two copies of the app as two computers of one account and takes a film through upload,
 * download, conflict and choice. `here` starts with the film and `there` with none, so its copy
 * must come from the cloud. The helpers edit and read the film on disk, while the sync badge tells
 * when the app has caught up. The second test starts from the conflict that the first one leaves
 * open.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
/**
 * The empty array leaves both undefined until `beforeAll` has run, which is why the tests use `!`
 * and the teardown uses `?.`.
 */
let [here, there] = [] as AppInTab[];
beforeAll(async () => {
  house = await openHouse();
  const env = { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' };
  // The shared `env` signs both in to the same house with the same account; without that they
  // would not see the same cloud copies.
  [here, there] = await Promise.all([openAppInTab({ Ferry: 'launch' }, { env }), openAppInTab({}, { env })]);
});
afterAll(async () => {
  for (const app of [here, there]) await app?.close();
  await house?.close();
});

const badge = (page: Page) => page.getByRole('button', { name: /^Sync: / });
const says = (page: Page, words: string) => badge(page).getByText(words).waitFor();
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();
/** Where the film lies on the two computers. */
const films = { here: '', there: '' };
type Computer = keyof typeof films;
const pageOf = (computer: Computer) => join(films[computer], 'index.html');
/**
 * Edits the film from outside the app. It throws when the phrase is missing, because a replacement
 * that changes nothing would leave the test waiting for an upload that never comes.
 */
async function change(computer: Computer, from: string, to: string) {
  const text = await readFile(pageOf(computer), 'utf8');
  if (!text.includes(from)) throw new Error(`No “${from}” in the film`);
  await writeFile(pageOf(computer), text.replaceAll(from, to));
}
/**
 * Answers which of the four known phrases the film holds, in the order of this list and not of the
 * film, so two computers can be compared directly.
 */
const words = async (computer: Computer) => {
  const text = await readFile(pageOf(computer), 'utf8');
  return ['Early boat', 'Every noon', 'First boat', 'Every morning'].filter((one) => text.includes(one));
};
async function openFilm(page: Page) {
  await page.getByRole('main').getByRole('listitem').first().getByRole('button').first().click();
  await badge(page).waitFor();
}

test('a film that is synced opens on another computer, and changes go both ways', async () => {
  const [one, two] = [here!.page(), there!.page()];
  await openFilm(one);
  await badge(one).click();
  await press(one, /^Sync to /);
  await says(one, 'Synced');

  const opened = await two.evaluate<{ projectPath: string }>(
    'desktop.sync.cloudCopies().then(({ copies: [film] }) => desktop.sync.openFromCloud(film.compositionId))',
  );
  // `change` and `words` need these folders, so neither may be called before this point.
  Object.assign(films, { here: join(here!.projects, 'Ferry'), there: opened.projectPath });
  await two.reload();
  await openFilm(two);
  await says(two, 'Synced');

  await change('there', 'Every morning', 'Every noon');
  await says(two, '1 to upload');
  await badge(two).click();
  await two.getByRole('textbox', { name: 'What changed (optional)' }).fill('The winter timetable');
  await two.keyboard.press('Enter');
  await says(two, 'Synced');

  // This computer has not yet taken in the noon change, so both sides have now changed the same
  // older version. Checking again finds the other one and turns a plain upload into a choice.
  await change('here', 'First boat', 'Early boat');
  await says(one, '1 to upload');
  // The panel is still open from the first send.
  await press(one, 'More sync actions');
  await one.getByRole('menuitem', { name: 'Check again' }).click();
  await says(one, 'Choose what to keep');
});

test('both versions are looked at side by side, and what the person keeps is what everyone has', async () => {
  const [one, two] = [here!.page(), there!.page()];
  await press(one, 'Compare side by side');
  const compare = one.getByRole('dialog', { name: 'Compare both versions' });
  await compare.getByRole('button', { name: 'Play both', exact: true }).waitFor();
  const rows = compare.getByRole('list', { name: 'Differences' }).getByRole('listitem');
  // Two differences: morning against noon, and First against Early.
  await expect.poll(async () => rows.count()).toBe(2);
  await compare.getByRole('button', { name: 'Use the other one' }).click();
  await one
    .getByRole('dialog', { name: /^Use / })
    .getByRole('button', { name: /^Replace mine/ })
    .click();
  await compare.waitFor({ state: 'hidden' });
  await says(one, 'Synced');
  // Taking the other version brings in Every noon and drops the local Early boat, so First boat is
  // back.
  expect(await words('here')).toEqual(['Every noon', 'First boat']);
  expect(await words('there')).toEqual(await words('here'));
  await two.reload();
  await says(two, 'Synced');
});
