/*
 * Drives the home page in one browser tab and checks that the focus is where the next key is
 * needed. The app is opened once with three projects, and both tests share it, so a name, folder
 * or pin made earlier is still there later. The first test renames a card from its context menu.
 * The second renames, files, searches, pins, mentions and opens one film, and each step relies on
 * the name or the focus that the step before has left.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab({ 'First boat': 'launch', Frames: 'frames', Talk: 'talk' });
});
// When opening has failed, app was never set; the question mark lets the hook pass, so that the
// first failure is the one reported.
afterAll(() => app?.close());

test('a name that is opened by a right press on a card keeps the focus, and is typed over', async () => {
  const page = app.page();
  await page.locator('[data-session-tile]').last().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  // Keys go to whatever has the focus, so typing waits until the menu has left the page.
  await page.getByRole('menu').waitFor({ state: 'detached' });
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.type('Harbour');
  await page.keyboard.press('Enter');
  await page
    .getByRole('button', { name: /^Harbour/ })
    .first()
    .waitFor();
});

test('a film is renamed, put into a folder, found, pinned, named in a prompt and opened by keys alone', async () => {
  const page = app.page();
  const list = page.getByRole('navigation', { name: 'Projects' });
  // An element without a label counts as an empty string, so that toMatch gets a string at each
  // poll.
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? '');
  const isOn = (name: string | RegExp) => expect.poll(focused).toMatch(name);
  await expect.poll(() => list.getByRole('listitem').count()).toBe(3);

  await list.getByRole('button', { name: 'Projects', exact: true }).focus();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('F2');
  await isOn(/^Name of/);
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.type('Night bus');
  await page.keyboard.press('Enter');
  const row = list.getByRole('button', { name: 'Night bus', exact: true });
  // The row itself is compared, not its label, because the two Tab presses below count from it.
  await expect.poll(() => row.evaluate((one) => one === document.activeElement)).toBe(true);

  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  await isOn('Actions for Night bus');
  await page.keyboard.press('Enter');
  await page.getByRole('menuitem', { name: 'Move to folder' }).focus();
  await page.keyboard.press('ArrowRight');
  await page.getByRole('menuitem', { name: 'New folder' }).focus();
  await page.keyboard.press('Enter');
  await list.getByRole('button', { name: /^New folder/ }).waitFor();

  await list.getByRole('button', { name: /^All projects/ }).focus();
  await page.keyboard.press('Enter');
  await isOn('Search projects');
  await page.keyboard.type('night');
  const grid = page.locator('[data-projects-grid]');
  // Only when the search has narrowed the grid to one tile is the arrow sure to land on Night bus.
  await expect.poll(() => grid.locator('[data-session-tile]').count()).toBe(1);
  await page.keyboard.press('ArrowDown');
  await isOn(/^Night bus/);
  await page.keyboard.press('p');
  await grid.getByRole('region', { name: 'Pinned' }).waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toMatch(/^All projects/);
  await list.getByRole('region', { name: 'Pinned' }).getByRole('button', { name: 'Night bus', exact: true }).waitFor();

  await page.getByRole('textbox', { name: 'What is the film about?' }).focus();
  await page.keyboard.type('Like @Nigh');
  await page.getByRole('option', { name: /Night bus/ }).waitFor();
  await page.keyboard.press('Enter');
  await expect
    .poll(() => page.getByRole('textbox', { name: 'What is the film about?' }).textContent())
    .toMatch(/Night bus ?1/);

  await list.getByRole('region', { name: 'Pinned' }).getByRole('button', { name: 'Night bus', exact: true }).focus();
  await page.keyboard.press('Enter');
  await page
    .getByRole('button', { name: /^Export/ })
    .first()
    .waitFor();
});
