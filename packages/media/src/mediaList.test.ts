/*
 * Checks the media list, the media folders and the pace of relisting on a small project in a
 * temporary folder. The first test writes the files, and the folder tests after it rely on the
 * folders they leave.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { createMediaFolder, listMediaFolders } from './mediaFolders.ts';
import { createMediaList } from './mediaList.ts';
import { createRelistPace } from './relistPace.ts';

const base = mkdtempSync(join(tmpdir(), 'media-list-'));
const project = join(base, 'film');
afterAll(() => rmSync(base, { recursive: true }));

const put = (path: string, text = path) => {
  mkdirSync(dirname(join(project, path)), { recursive: true });
  writeFileSync(join(project, path), text);
};

test('the list counts what the film names, wherever it does, and tells what is missing', async () => {
  // What is learned would be saved seconds later, into a folder that is being removed.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  put(
    'index.html',
    `<link rel="stylesheet" href="look.css"><video src="assets/my%20clip.mp4"></video>
     <div data-composition-src="scenes/end.html" data-caption-src="assets/my clip.mp4"></div><script>new Audio('assets/click.wav'); f('assets/none.wav')</script>`,
  );
  put('look.css', '.sky { background: url("assets/sky.png?v=1") }');
  // Scenes are often written with paths from the project's folder.
  const end = '<img src="../assets/sky.png"><img src="../assets/gone.jpg"><video src="assets/my clip.mp4">';
  // Five million spaces push the page beyond the 4,194,304 bytes that are read of a text; its
  // names stand before them and still count.
  put('scenes/end.html', end + ' '.repeat(5_000_000));
  for (const path of ['assets/my clip.mp4', 'assets/click.wav', 'assets/sky.png', 'assets/spare.png', 'renders/a.mp4'])
    put(path);
  // Every film lasts two seconds here, so none has to be probed.
  const list = createMediaList({
    media: { secondsOf: async () => 2 },
    keptIn: join(base, 'facts.json'),
    onLearned: () => {},
  });
  const rows = (await list(project)).map(({ path, usedCount, missing }) => [path, usedCount, missing ?? false]);
  // gone.jpg is named but not there, so it gets a row of its own. The render is hidden from media
  // and has none.
  expect(Object.fromEntries(rows.map(([path, ...rest]) => [path, rest]))).toEqual({
    'assets/my clip.mp4': [2, false],
    'assets/click.wav': [1, false],
    'assets/sky.png': [2, false],
    'assets/gone.jpg': [1, true],
    'assets/spare.png': [0, false],
  });
  // What the film doesn't name comes after all that it names.
  expect(rows.at(-1)![0]).toBe('assets/spare.png');
  const all = await list(project, { allFiles: true, pages: true });
  // The pages are listed too, but without the mark, because `pages` shows them anyway.
  expect(all.filter(({ folderOnly }) => folderOnly).map(({ path }) => path)).toEqual(['look.css', 'renders/a.mp4']);
});

// The last case needs the 'assets' folder that the first test made.
test.each([
  ['.media', 'Choose a visible folder name.'],
  ['assets//b', 'Use letters, numbers, spaces, - _ . or ~ in the name.'],
  ['x*y', 'Use letters, numbers, spaces, - _ . or ~ in the name.'],
  ['nowhere/clips', 'Choose a folder in this project.'],
  ['assets', 'That name is already here. Choose another name.'],
])('a media folder named %s is refused', async (path, why) => {
  await expect(createMediaFolder(project, path)).rejects.toThrow(why);
});

test('a new media folder is listed, the app’s own are not', async () => {
  await createMediaFolder(project, 'assets/Übung 1');
  // 'renders' exists as well, but is hidden from media.
  expect(await listMediaFolders(project)).toEqual(['assets', 'assets/Übung 1', 'scenes']);
});

test('pages are told to list again at most twice a minute for one file', () => {
  const relistDue = createRelistPace();
  const asked = [
    ['a', 0],
    ['b', 1],
    ['a', 29_999],
    ['a', 30_000],
    ['a', 30_001],
  ] as const;
  // 'a' is refused at 29,999 and allowed at 30,000, which starts a new span, so 30,001 is refused
  // again. 'b' has its own clock.
  expect(asked.map(([key, now]) => relistDue(key, now))).toEqual([true, true, false, true, false]);
});
