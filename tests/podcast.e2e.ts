/*
 * Drops a shortened recording session on the app and follows it until the finished episode plays.
 * The session is copied and cut before the app opens, because the app gets its path through the
 * environment. After the drop the test answers the app's questions in the order in which they
 * appear, with Tab, typing and Enter. Each step needs the one before it, and the long waits are
 * for work on the recordings.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { talkSession } from '../dev/films/talkSession.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let session: string;
beforeAll(async () => {
  session = await beginningOf(await talkSession());
  app = await openAppInTab({}, { env: { VANTORA_TEST_HANDED: session } });
});
// The app may be missing here if it failed to open. The copy goes only after the app has closed,
// since it may still be reading from it.
afterAll(async () => {
  await app?.close();
  await rm(session, { recursive: true, force: true });
});

/** Seconds: enough to line up the cameras by what they hear. */
const LENGTH = 30;

/**
 * Copies the session with its subfolders into a temporary folder and returns that folder.
 * Recordings keep their first 30 seconds, copied without encoding them again, and transcripts lose
 * the words behind that.
 */
async function beginningOf(whole: string): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-session-'));
  for (const file of await readdir(whole, { recursive: true, withFileTypes: true })) {
    if (!file.isFile()) continue;
    const from = join(file.parentPath, file.name);
    const to = join(folder, relative(whole, from));
    await mkdir(dirname(to), { recursive: true });
    if (file.name.endsWith('.json')) {
      // A word has to end before second 29, one second short of the recordings: one that ends at
      // 28.9 stays, one that ends at 29 goes. No word is left that reaches past the sound.
      const { words, ...rest } = JSON.parse(await readFile(from, 'utf8')) as { words: { end: number }[] };
      await writeFile(to, JSON.stringify({ ...rest, words: words.filter(({ end }) => end < LENGTH - 1) }));
    } else await runFfmpeg(['-i', from, '-t', String(LENGTH), '-c', 'copy', to]);
  }
  return folder;
}

/** As a file manager drops it; a tab cannot tell where a folder lies, so the page is told. */
async function dropOnHome(page: Page, folder: string) {
  // The replacement lives in the page's memory, so it has to be made after the page has loaded and
  // would be lost with a reload.
  await page.evaluate((path) => {
    const { desktop } = globalThis as unknown as { desktop: Desktop };
    desktop.assets.pathOf = () => Promise.resolve(path);
  }, folder);
  const hand = await page.context().newCDPSession(page);
  const data = { items: [], files: [folder], dragOperationsMask: 1 };
  const drag = (type: 'dragEnter' | 'dragOver' | 'drop', at: { x: number; y: number }) =>
    hand.send('Input.dispatchDragEvent', { type, ...at, data });
  const place = page.getByRole('region', { name: 'Drop a recording session' });
  // The place to drop on shows itself only while something is dragged over the window. The drag is
  // repeated until it is there, and only then can its box be measured.
  await expect
    .poll(async () => {
      await drag('dragEnter', { x: 900, y: 400 });
      await drag('dragOver', { x: 901, y: 400 });
      return place.isVisible();
    })
    .toBe(true);
  const { height, width, x, y } = (await place.boundingBox())!;
  await drag('dragOver', { x: x + width / 2, y: y + height / 2 });
  await drag('drop', { x: x + width / 2, y: y + height / 2 });
}

/** Goes on with the Tab key until something of that name has the focus. */
async function tabTo(page: Page, name: string) {
  // An aria-label wins over the text, and the name has to match in full.
  const focused = () =>
    page.evaluate(() => {
      const at = document.activeElement;
      return at?.getAttribute('aria-label') ?? at?.textContent?.trim() ?? '';
    });
  // Tab is pressed before the first look, so a thing that already has the focus counts only when
  // the round comes back to it. After 40 presses the search ends with an error that says what was
  // not reached.
  for (let presses = 0; presses < 40; presses += 1) {
    await page.keyboard.press('Tab');
    if ((await focused()) === name) return;
  }
  throw new Error(`The Tab key does not reach “${name}”.`);
}

test('the folder of a session becomes an episode that plays, by the keys alone from the first question on', async () => {
  const page = app.page();
  await dropOnHome(page, session);
  const column = page.getByRole('region', { name: 'Episode' });
  const title = (name: string) => column.getByRole('heading', { name });
  await title('Lining up the cameras').waitFor();
  await title('Who is on each camera?').waitFor({ timeout: 240_000 });

  await title('Who is on each camera?').focus();
  await tabTo(page, 'Name of person 1');
  await page.keyboard.type('Ada');
  await tabTo(page, 'Name of person 2');
  await page.keyboard.type('Ben');
  const whom = (camera: string) => column.getByRole('radiogroup', { name: `Who ${camera} shows` });
  // No camera is chosen by the test. CAM A has to show Ada already, from the names that were
  // typed.
  await expect
    .poll(() => whom('CAM A').getByRole('radio', { checked: true }).getAttribute('aria-label'))
    .toContain('Ada');
  await tabTo(page, 'Use the close-ups');
  await page.keyboard.press('Enter');

  // What is still done behind the question ends first.
  await title('How should it cut?').waitFor({ timeout: 240_000 });
  // The new question has to take the focus by itself, as the next Tab goes on from there.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('How should it cut?');
  await tabTo(page, 'Make the episode');
  await page.keyboard.press('Enter');
  await title('Making the episode').waitFor();
  await title('Episode').waitFor({ timeout: 240_000 });

  // The timeline is a score: a row for each camera, called after whom it shows.
  const rows = page.getByRole('rowheader');
  await expect
    .poll(() => rows.allInnerTexts())
    .toEqual(expect.arrayContaining(['Ada', 'Ben'].map((name) => expect.stringContaining(name))));
  const playhead = page.getByRole('slider', { name: 'Seek playhead' });
  const length = Number(await playhead.getAttribute('aria-valuemax'));
  // The episode has to be longer than 15 and shorter than 28 seconds: something was cut out, but
  // not most of it.
  expect(length, 'ums and pauses are out').toBeLessThan(LENGTH - 2);
  expect(length).toBeGreaterThan(LENGTH / 2);
  await column.getByText('3 recordings, synced by sound to the recorder').waitFor();
  await page.getByRole('button', { name: /^Play/ }).first().press('Enter');
  // The position is never set here, so only playing can bring it past half a second.
  await expect.poll(async () => Number(await playhead.getAttribute('aria-valuenow'))).toBeGreaterThan(0.5);
}, 600_000);
