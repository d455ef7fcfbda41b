/*
 * Drives `watchFolder` with real changes in a temporary folder and compares what it tells. Folder,
 * watch and collected batches are set up anew before each test, and `ready` is awaited so that the
 * files laid down first count as the starting state. Most tests then change files and poll through
 * `soon`, which flushes on each try.
 */
import { appendFileSync, mkdirSync, mkdtempSync, renameSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test } from 'vitest';

import { writeWhole } from '../writeWhole.ts';
import { type FolderWatch, watchFolder } from './watchFolder.ts';
import type { FileChange } from './watchMessages.ts';

let folder: string;
let watching: FolderWatch;
let batches: FileChange[][];
let gone: boolean;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'watch-'));
  writeFileSync(join(folder, 'index.html'), 'one');
  writeFileSync(join(folder, 'old.png'), 'picture');
  writeFileSync(join(folder, 'logo.svg'), 'logo');
  writeFileSync(join(folder, 'footage.mp4'), '');
  // Stretches the file to 5,000,000 bytes, above the 4,194,304 up to which contents are read, so
  // it is compared by its stamp alone.
  truncateSync(join(folder, 'footage.mp4'), 5_000_000);
  writeFileSync(join(folder, 'shown.css'), 'same');
  batches = [];
  gone = false;
  const hear = ({ changes }: { changes: FileChange[] }) => void batches.push(changes);
  watching = watchFolder(folder, hear, {
    // Batches end where a test flushes, however slow the disk is.
    quietMs: 600_000,
    longestMs: 600_000,
    keepsText: /\.html$/,
    mustTell: (path) => path === 'shown.css',
    onGone: () => (gone = true),
  });
  await watching.ready;
});
afterEach(async () => {
  await watching.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Flushes before each look, since the system may report a change late; `batches` keeps growing
 * over the tries.
 */
const soon = (look: () => unknown) => expect.poll(() => watching.flush().then(look));
const heard = () => batches.flat().map(({ path, gone: away, movedFrom }) => [path, away, movedFrom]);

test('a batch names each file once, new folders with what they hold, moves with where from; not what is foreign', async () => {
  await writeWhole(join(folder, 'index.html'), 'two');
  writeFileSync(join(folder, 'index.html'), 'three');
  mkdirSync(join(folder, 'a/b'), { recursive: true });
  writeFileSync(join(folder, 'a/b/f'), '1');
  mkdirSync(join(folder, 'node_modules/x'), { recursive: true });
  writeFileSync(join(folder, 'node_modules/x/y'), '1');
  // A rename keeps size, time and inode, so the stamps match and `old.png` becomes the origin of
  // `new.png`.
  renameSync(join(folder, 'old.png'), join(folder, 'new.png'));
  await soon(() => heard().sort((a, b) => String(a[0]).localeCompare(String(b[0])))).toEqual([
    ['a/b/f', false, undefined],
    ['index.html', false, undefined],
    ['new.png', false, 'old.png'],
    ['old.png', true, undefined],
  ]);
});

test('a file that is written anew with what it held is no change; a page tells what it held', async () => {
  await writeWhole(join(folder, 'logo.svg'), 'logo');
  await writeWhole(join(folder, 'index.html'), 'two');
  await soon(() => batches.flat()).toMatchObject([{ text: { before: 'one', after: 'two' } }]);
  // Adds no entry, as the hash stays the same: `slice(1)` below skips just the change from 'one'
  // to 'two'.
  await writeWhole(join(folder, 'index.html'), 'two');
  renameSync(join(folder, 'footage.mp4'), join(folder, 'take.mp4'));
  await soon(() => heard().slice(1)).toEqual([
    ['footage.mp4', true, undefined],
    ['take.mp4', false, 'footage.mp4'],
  ]);
});

test('a renamed folder is watched under its new name, and one that takes its old name under that', async () => {
  // Each file holds its own path as text, so no two of them can be paired as a move by equal
  // content.
  const write = (path: string) => writeWhole(join(folder, path), path);
  const since = async (...change: unknown[]) => {
    await soon(heard).toEqual(change);
    batches = [];
  };
  await write('a/b/f');
  await since(['a/b/f', false, undefined]);
  renameSync(join(folder, 'a'), join(folder, 'z'));
  await since(['a/b/f', true, undefined], ['z/b/f', false, 'a/b/f']);
  await write('a/b/g');
  await since(['a/b/g', false, undefined]);
  await write('z/b/h');
  await since(['z/b/h', false, undefined]);
  await expect(watchFolder(join(folder, 'none'), () => {}).ready).rejects.toMatchObject({ code: 'ENOENT' });
});

test.runIf(process.platform === 'linux')(
  'a flush misses no write from before it, also right after another',
  async () => {
    // Flushes once per write, without polling: after write 5 there must be exactly 5 batches, so a
    // late or split one fails at once.
    for (let count = 1; count <= 300; count++) {
      writeFileSync(join(folder, `note-${count}`), '');
      await watching.flush();
      expect(batches).toHaveLength(count);
    }
  },
);

test('a file that somebody has seen in between is told though it is as it was', async () => {
  await writeWhole(join(folder, 'shown.css'), 'same');
  await soon(heard).toEqual([['shown.css', false, undefined]]);
});

test('a file that is written without a pause is heard of meanwhile', async () => {
  const told: unknown[] = [];
  // The quiet time of ten minutes cannot run out here, so only the limit of 100 ms can end a
  // batch.
  const own = watchFolder(folder, (batch) => void told.push(batch), { quietMs: 600_000, longestMs: 100 });
  const writing = setInterval(() => appendFileSync(join(folder, 'log'), 'x'), 20);
  try {
    // `soon` flushes the shared watch, not `own`; what `told` gathers comes from the timer of
    // `own`.
    await soon(() => told.length).toBeGreaterThan(1);
  } finally {
    clearInterval(writing);
    await own.close();
  }
});

test('the last changes are handed on at the end; a folder that goes away is told', async () => {
  writeFileSync(join(folder, 'late'), '1');
  // Has to be told before the folder goes: once the folder's inode is gone, a pass reports that
  // alone and compares no files.
  await soon(heard).toEqual([['late', false, undefined]]);
  rmSync(folder, { recursive: true });
  await soon(() => gone).toBe(true);
});
