/*
 * Changes clips through the inspector and reads the project's index.html from the disk to see what
 * was saved. The film Boat gets an extra picture and its edit ids before it is opened; one test
 * then works on its sound and the other on its pictures. Saving takes a moment, so reads are
 * polled, and a plain read follows only where a poll has already seen a save.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';
import { giveEditIds } from './handEdits.testkit.ts';

let app: AppInTab;
let page: Page;
/**
 * The helpers are functions because page is set only in beforeAll; a locator made here would have
 * no page yet.
 */
const inspector = () => page.getByRole('region', { name: 'Inspector' });
/**
 * Playwright heeds exact for a string and ignores it for a regular expression.
 */
const button = (name: string | RegExp) => inspector().getByRole('button', { name, exact: true });
const field = (name: string) => inspector().getByRole('textbox', { name, exact: true });
const saved = () => readFile(join(app.projects, 'Boat/index.html'), 'utf8');
/** What the file says of an attribute of the element with that id. */
async function written(id: string, attribute: string) {
  // The id must stand before the attribute, and the search cannot leave the tag. Without a match
  // the result is undefined, which the tests read as an attribute that is gone.
  const [, value] = new RegExp(`id="${id}"[^>]* ${attribute}=(?:"([^"]*)"|'([^']*)')`).exec(await saved()) ?? [];
  // JSON in an attribute has its quotes written as entities; they are turned back so that it can
  // be compared as plain JSON.
  return value?.replaceAll('&quot;', '"');
}

async function openDetails(name: RegExp) {
  await page.getByRole('gridcell', { name }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Details' }).click();
  // The heading must bear the clip's name, or the next field could still belong to the clip shown
  // before.
  await inspector().getByRole('heading', { name }).waitFor();
}

beforeAll(async () => {
  const poster = `<img id="poster" src="assets/harbour.webp" data-start="0" data-duration="5" data-track-index="9" data-label="Poster">`;
  app = await openAppInTab(
    { Boat: 'launch' },
    {
      async prepare(projects) {
        const file = join(projects, 'Boat/index.html');
        const html = await readFile(file, 'utf8');
        // The poster goes right before the harbour section. As the replacement is a function, a
        // dollar sign in the text would not be read as a pattern.
        await writeFile(
          file,
          html.replace('<section id="harbour"', (section) => `${poster}${section}`),
        );
        await giveEditIds(join(projects, 'Boat'));
      },
    },
  );
  page = app.page();
  await page.getByRole('main').getByRole('listitem').filter({ hasText: /boat/i }).getByRole('button').first().click();
});
afterAll(() => app.close());

test('a sound gets its level, its fades and an effect in the inspector, and its lanes do not lose one another', async () => {
  await openDetails(/^Morning/);
  await field('Level').fill('-6 dB');
  await page.keyboard.press('Enter');
  // A level of -6 dB is 10 to the power of -6/20, about 0.501.
  await expect.poll(() => written('music', 'data-volume')).toMatch(/^0\.50/);
  await field('In').fill('30');
  await page.keyboard.press('Enter');
  // As long as the clip, less the fade at its end.
  await expect.poll(() => written('music', 'data-fade-in')).toBe('18.8');

  await button('Add an effect').click();
  await page.getByRole('menuitem', { name: 'Low cut' }).click();
  await field('Frequency').fill('120');
  await page.keyboard.press('Enter');
  await expect.poll(() => written('music', 'data-fx-chain')).toContain('"frequency":120');
  await button('Automate level').click();
  await button('Automate frequency').click();
  // Both lanes share one attribute, so the second could overwrite the first; the pattern wants
  // both, the level's first.
  await expect.poll(() => written('music', 'data-automation')).toMatch(/"volume".*"node:highpass-1:frequency"/);
  await button('Remove Low cut').click();
  await expect.poll(() => written('music', 'data-fx-chain')).toBeUndefined();
  expect(await written('music', 'data-automation')).not.toContain('highpass');
});

test('a picture gets a look and a colour of its own, and every other one the same, as one step', async () => {
  await openDetails(/^Poster/);
  await button('Golden hour').click();
  await expect.poll(() => written('poster', 'data-color-grading')).toBe('{"preset":"golden-hour"}');
  await button(/One colour only/).click();
  await button('Pick a colour to change').click();
  await button('Pick a colour of the picture').press('Enter');
  await field('Hue').fill('90');
  await page.keyboard.press('Enter');
  await expect.poll(() => written('poster', 'data-color-grading')).toMatch(/^{"preset":"golden-hour".*"hueShift":90/);
  await button('Use on all 2 clips').click();
  await expect.poll(() => written('harbour-picture', 'data-color-grading')).toContain('"hueShift":90');
  // One undo must clear the other clip and leave the poster's own colour, which was an earlier
  // step.
  await page.keyboard.press('Control+z');
  await expect.poll(() => written('harbour-picture', 'data-color-grading')).toBeUndefined();
  expect(await written('poster', 'data-color-grading')).toContain('"hueShift":90');
});
