/*
 * Drives the media shelf and the code editor of one running app and checks the outcome in the
 * files on disk as well as on the page. The tests share that app and its Ferry film, so each
 * starts from what the one before left behind. Source files are made in a temporary folder, which
 * is removed after the app has closed.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

const source = mkdtempSync(join(tmpdir(), 'media-e2e-'));
let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab({ Ferry: 'launch' });
});
afterAll(async () => {
  await app.close();
  rmSync(source, { recursive: true });
});

test('media are added, shown, placed in the film and taken back; what is broken says so', async () => {
  const clip = join(source, 'walk.avi');
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25:d=2', clip]);
  writeFileSync(join(source, 'torn.mp4'), 'no film');
  const page = app.page();
  // Sorted because the order of a directory listing is not guaranteed, and whole lists are
  // compared after the undo.
  const assets = () => readdirSync(join(app.projects, 'Ferry/assets')).sort();
  const before = assets();
  await page
    .getByRole('button', { name: /First boat to Holm/ })
    .first()
    .click();
  const shelf = page.getByRole('region', { name: 'Media' });
  await shelf.getByText('harbour.webp').waitFor();

  await shelf.locator('input[type=file]').setInputFiles([clip, join(source, 'torn.mp4')]);
  await shelf.getByText('walk.mp4').waitFor();
  await shelf.getByText("torn.mp4 can't be read. It may be damaged, or not finished copying.").waitFor();

  await shelf.getByText('walk.mp4').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Add at the playhead' }).click();
  await page.getByRole('gridcell', { name: /^walk/ }).waitFor();
  const frame = page.frameLocator('iframe').first();
  // `videoWidth` is 0 until the browser has read the clip, so 320, the width it was generated
  // with, shows that the film's frame has really loaded it.
  await expect
    .poll(() =>
      frame
        .locator('video')
        .first()
        .evaluate((video: HTMLVideoElement) => video.videoWidth),
    )
    .toBe(320);

  const undo = page.getByRole('button', { name: 'Undo' });
  // Placing and importing are separate steps: the first undo takes the clip out of the film and
  // leaves the file, the second removes the file too.
  await undo.click();
  await page.getByRole('gridcell', { name: /^walk/ }).waitFor({ state: 'detached' });
  expect(assets()).toContain('walk.mp4');
  await undo.click();
  await expect.poll(assets).toEqual(before);

  // A file of the film goes to a new folder, and the film goes with it.
  const film = () => readFileSync(join(app.projects, 'Ferry/index.html'), 'utf8');
  const row = (path: string) => shelf.locator(`[data-tree-row="${path}"]`);
  await shelf.getByRole('button', { name: 'Show folders' }).click();
  await shelf.getByRole('button', { name: 'New folder' }).click();
  await shelf.getByLabel('Folder name').fill('pictures');
  await page.keyboard.press('Enter');
  // The rows below it move once it has its name.
  await row('pictures').waitFor();
  // The folder is clicked only while the row is hidden, as a click on an open folder could close
  // it and hide what is to be dragged.
  if (!(await row('assets/harbour.webp').isVisible())) await row('assets').click();
  await row('assets/harbour.webp').dragTo(row('pictures'));
  await row('pictures/harbour.webp').waitFor();
  expect(film()).toContain('pictures/harbour.webp');
  await shelf.getByRole('button', { name: 'Undo' }).click();
  await row('assets/harbour.webp').waitFor();
  expect(film()).toContain('assets/harbour.webp');
});

test('a folder that is dropped on the shelf is asked about, and only its media come in', async () => {
  const folder = join(source, 'Winter crossing');
  mkdirSync(join(folder, 'day one'), { recursive: true });
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=1', join(folder, 'day one/engine.wav')]);
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc=s=64x64', '-frames:v', '1', join(folder, 'pier.png')]);
  writeFileSync(join(folder, 'notes.txt'), 'Bring gloves');
  const page = app.page();
  const shelf = page.getByRole('region', { name: 'Media' });
  const { x, y } = (await shelf.boundingBox())!;
  // A folder from outside the browser can't be dragged with the page's mouse, so the drag events
  // are sent over the DevTools protocol with the folder's path, in the order a real drag has.
  const hand = await page.context().newCDPSession(page);
  const data = { items: [], files: [folder], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await hand.send('Input.dispatchDragEvent', { type, x: x + 60, y: y + 200, data });
  const question = shelf.getByRole('group', { name: 'Dropped folder' });
  // Of the three files, the sound in the subfolder and the picture make 2; the text file is the 1
  // reported as skipped.
  await question.getByText('Import 2 media files from “Winter crossing”?').waitFor();
  await question.getByRole('button', { name: 'Import' }).click();
  await shelf.getByText('Skipped 1 non-media file.').waitFor();
  // The sound is listed without its subfolder. The film's other files lie here too, so the test
  // asks only that these two are among them.
  expect(readdirSync(join(app.projects, 'Ferry/assets'))).toEqual(expect.arrayContaining(['engine.wav', 'pier.png']));
});

test('the code of the film is written by hand, saved also when it is closed at once, and taken back as one step', async () => {
  const page = app.page();
  const film = () => readFileSync(join(app.projects, 'Ferry/index.html'), 'utf8');
  const before = film();
  await page.keyboard.press('Control+p');
  await page.keyboard.type('edit the code');
  await page.getByRole('option', { name: 'Edit the code of the film' }).click();
  await page.getByRole('textbox', { name: 'Code of index.html' }).focus();
  await page.keyboard.press('Control+End');
  await page.keyboard.type('<!-- by hand -->');
  // Closed straight after the last key with no wait for a save, so text still unsaved at that
  // moment has to reach the file too.
  await page.getByRole('button', { name: 'Close preview' }).click();
  await expect.poll(film).toBe(`${before}<!-- by hand -->`);
  // One undo must remove all 16 typed characters; the file is compared whole, so a single one left
  // over would fail.
  await page.getByRole('button', { name: 'Undo', exact: true }).first().click();
  await expect.poll(film).toBe(before);
});
