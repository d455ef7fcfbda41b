/*
 * Checks that slide notes and a new project name reach the disk even when the film is left
 * straight after typing. The setup writes a slideshow of two scenes into the film. The test
 * renames the project, swaps the slides, types a note and goes Home, then reads the manifest from
 * the folder with the new name.
 */
import { parseSlideshowManifest, writeSlideshow } from '@vantora/core/slideshow/slideshowManifest.ts';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab(
    { Ferry: 'launch' },
    {
      // The lighthouse comes first here, so that moving the timetable up gives an order that
      // differs from the one written.
      async prepare(projects) {
        const page = join(projects, 'Ferry/index.html');
        const slides = [{ sceneId: 'lighthouse' }, { sceneId: 'timetable' }];
        await writeFile(page, writeSlideshow(await readFile(page, 'utf8'), { slides }));
      },
    },
  );
});
afterAll(() => app.close());

/**
 * Gives one line for each slide, such as 'timetable: Three a day', with nothing after the colon
 * where there is no note. A folder that cannot be read yet counts as empty text, which lets the
 * poll go on until the rename is done.
 */
const notesIn = async (folder: string) => {
  const html = await readFile(join(app.projects, folder, 'index.html'), 'utf8').catch(() => '');
  return parseSlideshowManifest(html)?.slides.map(({ notes, sceneId }) => `${sceneId}: ${notes ?? ''}`);
};

test('notes are in the film for whoever leaves it at once, and its folder takes the name that was given in the header', async () => {
  const page = app.page();
  const open = (name: RegExp) => page.getByRole('button', { name }).first().click();
  await open(/First boat to Holm/);
  await page.getByRole('button', { name: 'Rename project: First boat to Holm' }).press('Enter');
  await page.getByRole('textbox', { name: 'Project name' }).fill('Harbour talk');
  await page.keyboard.press('Enter');
  const name = page.getByRole('button', { name: 'Rename project: Harbour talk' });
  // The focus must come back to the renamed button, so that someone working by keys does not lose
  // their place.
  await expect.poll(() => name.evaluate((button) => button === document.activeElement)).toBe(true);

  await page.getByRole('button', { name: 'Slides' }).click();
  await page.getByRole('button', { name: 'More for Slide 2, Timetable card' }).click();
  await page.getByRole('menuitem', { name: 'Move up' }).click();
  // The label already says Slide 1: the field is found only once the move has taken effect.
  await page.getByRole('textbox', { name: 'Notes for Slide 1, Timetable card' }).fill('Three a day');
  // There is no wait between typing and leaving. A note that was still to be saved has to survive
  // the way Home.
  await page.getByRole('button', { name: 'Home', exact: true }).click();
  await expect.poll(() => notesIn('Harbour talk')).toEqual(['timetable: Three a day', 'lighthouse: ']);
});
