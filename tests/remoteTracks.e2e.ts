/*
 * Acts as somebody who downloads the recordings of two speakers, and follows the app's import
 * panel until it asks who is on each camera. The setup prepares the home folder, its settings and
 * an `xdg-open` that writes addresses to a file. `download` then lets shortened recordings grow in
 * the watched folder, as a browser would. On the way come a wrong link, a speaker with half the
 * tracks, a pause and a file downloaded twice.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { appendFile, chmod, copyFile, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { talkSession } from '../dev/films/talkSession.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let home: string;
/**
 * `home` is set while the app is being prepared, so this works only from then on.
 */
const inHome = (...names: string[]) => join(home, ...names);

beforeAll(async () => {
  // A browser that only notes what it is to open.
  const bin = resolve('.cache', `browser-${process.pid}`);
  const prepare = async (projects: string) => {
    home = dirname(projects);
    for (const folder of [inHome('data'), inHome('downloads'), bin]) await mkdir(folder, { recursive: true });
    await writeFile(join(bin, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${inHome('opened')}'\n`);
    // Without the right to execute, the search along `PATH` would pass over this script and go on
    // to another `xdg-open`.
    await chmod(join(bin, 'xdg-open'), 0o755);
    await writeFile(inHome('data/flags.json'), JSON.stringify({ 'desktop-zozirirud-handoff': true }));
    // This has to be the folder that `download` writes to, or the panel would wait for nothing.
    await writeFile(inHome('data/zozirirud-handoff.json'), JSON.stringify({ folder: inHome('downloads') }));
  };
  const PATH = [bin, resolve('dev/agent/bin'), process.env.PATH].join(':');
  app = await openAppInTab({ Ferry: 'frames' }, { prepare, env: { PATH } });
});
afterAll(async () => {
  await app?.close();
  await rm(resolve('.cache', `browser-${process.pid}`), { recursive: true, force: true });
});

/** Seconds: enough to line up the cameras by what they hear. */
const LENGTH = 30;

/** As a browser saves it: bit by bit, under a name of its own until it is whole. */
async function download(recording: string, name: string) {
  // Cut outside the watched folder, so the app does not meet a file that FFmpeg is still writing.
  // It also stays there for the copy made later.
  const whole = inHome(name);
  await runFfmpeg(['-i', join(await talkSession(), recording), '-t', String(LENGTH), '-c', 'copy', whole]);
  const bytes = await readFile(whole);
  const part = inHome('downloads', `${name}.crdownload`);
  // An odd length gives a fraction, which `subarray` cuts off on both sides alike: 5 bytes are
  // split into 0 to 2 and 2 to 5, with none lost or doubled.
  for (const [from, to] of [
    [0, bytes.length / 2],
    [bytes.length / 2, bytes.length],
  ])
    await appendFile(part, bytes.subarray(from, to));
  await rename(part, inHome('downloads', name));
}

test('what somebody downloads of each speaker becomes the podcast’s session, also after a pause', async () => {
  const page = app.page();
  await page.getByRole('main').getByRole('listitem').first().getByRole('button').first().click();
  await page.getByRole('button', { name: 'Zozirirud' }).click();
  const panel = page.getByRole('dialog', { name: 'Import from Zozirirud' });
  await panel.getByText('Saving to').waitFor();
  await panel.getByLabel('Zozirirud link').fill('https://elsewhere.test/');
  await panel.getByRole('button', { name: 'Open' }).click();
  await panel.getByRole('alert').filter({ hasText: 'no link to Zozirirud' }).waitFor();
  await panel.getByLabel('Zozirirud link').fill('zozirirud.com/p/ferries');
  await panel.getByRole('button', { name: 'Open' }).click();
  await panel.getByText('Waiting for downloads…').waitFor();
  expect(await readFile(inHome('opened'), 'utf8')).toBe('https://zozirirud.com/p/ferries\n');

  const speakers = panel.getByRole('list', { name: 'Podcast speakers' });
  const done = panel.getByRole('button', { name: 'Done. Start the podcast edit' });
  await download('RECORDER/TALK_Tr1.WAV', 'Ada-raw-audio.wav');
  await speakers.getByText('○ video · ✓ audio').waitFor();
  expect(await done.isDisabled()).toBe(true);
  await download('CAM A/A001.mp4', 'Ada-raw-video.mp4');
  await speakers.getByText('✓ video · ✓ audio').waitFor();
  await panel.getByRole('button', { name: 'Stop' }).click();
  await panel.getByText('Paused').waitFor();
  // Arrives during the pause, so it has to be found when downloading goes on.
  await download('RECORDER/TALK_Tr2.WAV', 'Ben-raw-audio.wav');
  // The same bytes under the name a browser gives to a second download. They must not make a third
  // speaker, nor stay behind in the folder.
  await copyFile(inHome('Ada-raw-video.mp4'), inHome('downloads/Ada-raw-video (1).mp4'));
  await panel.getByRole('button', { name: 'Keep downloading' }).click();
  await download('CAM B/B001.mp4', 'Ben-raw-video.mp4');
  await expect.poll(() => speakers.getByText('✓ video · ✓ audio').count(), { timeout: 30_000 }).toBe(2);
  await expect.poll(() => readdir(inHome('downloads'))).toEqual([]);

  await done.click();
  const column = page.getByRole('region', { name: 'Episode' });
  await column.getByRole('heading', { name: 'Who is on each camera?' }).waitFor({ timeout: 240_000 });
  const cameras = await column.getByRole('radiogroup').evaluateAll((all) => all.map((one) => one.ariaLabel));
  expect(cameras).toEqual(expect.arrayContaining(['Who Ada shows', 'Who Ben shows']));
});
