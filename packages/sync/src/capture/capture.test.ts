/*
 * Runs captures on real folders under one temporary directory: through the memo and its worker
 * thread for what is picked, left out or refused, and directly through `captureFolder` where the
 * reads have to be counted. The size limits are tested on made-up lists, as no gigabytes need to
 * exist for them. Each test has a project folder of its own, while the memo and its record of
 * digests are shared.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { withProjectLock } from '@vantora/studio-server/files/projectLock.ts';
import { noteRenderOutput } from '@vantora/studio-server/files/renderOutputs.ts';
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { checkManifest } from '../manifest.ts';
import { captureFolder } from './captureFolder.ts';
import { captureProject } from './captureProject.ts';
import { createDigesting, digestOf } from './digestFiles.ts';
import { digestFile, readDigests, writeDigests } from './digestRecord.ts';
import { createHashMemo } from './hashMemo.ts';
import { overLimit, V1_LIMITS } from './limits.ts';

/**
 * The real path is needed because `captureFolder` expects one as its root, and the temporary
 * directory may itself be reached through a link.
 */
const base = realpathSync(mkdtempSync(join(tmpdir(), 'capture-')));
const memo = createHashMemo(base);
// The thread is ended before the folder goes, since its record of digests lies in there.
afterAll(() => {
  memo.end();
  rmSync(base, { recursive: true });
});

/**
 * Every written file gets this same time, so a rewrite of equal length changes neither size nor
 * modification time.
 */
const longAgo = new Date(1_700_000_000_123);
function write(project: Folder, files: Record<string, string>): void {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(project, path)), { recursive: true });
    writeFileSync(join(project, path), text);
    utimesSync(join(project, path), longAgo, longAgo);
  }
}

test('what is captured is the film alone, and nothing that a link reaches elsewhere', async () => {
  const project = join(base, 'film');
  write(project, {
    'index.html': 'film',
    'assets/a.png': 'a',
    'renders2/kept.mp4': 'kept',
    'renders/out/1.png': 'made',
    '.env': 'secret',
    '.media/manifest.jsonl': '{}',
    '.vantora/chats.json': '{}',
    'project.json': '{}',
    'node_modules/x/index.js': 'x',
  });
  write(base, { 'private.txt': 'private' });
  // `renders2` begins with the same letters but has to stay: an output matches as a whole path or
  // as a folder followed by a slash.
  await noteRenderOutput(project, 'renders');
  // From `assets`, `../../private.txt` leads out of the project, while `../.env` stays inside but
  // names a file that does not travel. Only `same.png` leads to a file that may be sent, and it is
  // captured under its own path.
  for (const [path, target] of Object.entries({
    'assets/same.png': 'a.png',
    'assets/out.txt': '../../private.txt',
    'assets/hidden.txt': '../.env',
    'assets/gone.png': 'nothing',
    'assets/folder': '../renders2',
  }))
    symlinkSync(target, join(project, path));

  const captured = await captureProject(project, { memo });
  if (captured.at !== 'captured') throw new Error(JSON.stringify(captured));
  expect(captured.manifest.document.files.map(({ path }) => path)).toEqual([
    '.media/manifest.jsonl',
    'assets/a.png',
    'assets/same.png',
    'index.html',
    'renders2/kept.mp4',
  ]);
  // Only links and the noted output are reported here; names that never travel, such as `.env` or
  // `node_modules`, are passed over silently.
  expect(captured.leftOut.toSorted()).toEqual([
    'assets/folder',
    'assets/gone.png',
    'assets/hidden.txt',
    'assets/out.txt',
    'renders',
  ]);
  expect(checkManifest(captured.manifest.document)).toEqual(captured.manifest);
  expect(captured.settled).toEqual({ agentTurnOpen: false, projectLocked: false });
  // An open lock shows in `settled` alone: the capture still succeeds, with the same hash.
  const locked = await withProjectLock(project, () => captureProject(project, { memo }));
  expect(locked).toMatchObject({ settled: { projectLocked: true }, manifest: { sha256: captured.manifest.sha256 } });

  // Both sides hold it, so it is not gone because it has become a link.
  expect(
    await captureProject(project, { memo, base: [{ path: 'assets/out.txt' }, { path: 'assets/folder/b' }] }),
  ).toEqual({
    at: 'problems',
    problems: expect.arrayContaining([
      { path: 'assets/out.txt', problem: 'symlink' },
      { path: 'assets/folder', problem: 'symlink' },
    ]),
  });
});

test('of ten thousand files that were captured once, only the changed one is read again', async () => {
  const project = join(base, 'large');
  write(project, { 'index.html': 'film' });
  // Together with `index.html` these make 10,000 files, exactly the maximum, which is still
  // allowed.
  write(
    project,
    Object.fromEntries(Array.from({ length: 9999 }, (_, at) => [`assets/${at % 100}/${at}.txt`, `${at}`])),
  );
  const read: string[] = [];
  /** As after a launch: only the disk remembers. */
  const capture = async (beforeRead = () => {}) => {
    const file = digestFile(join(base, 'digests'), project);
    const digests = await readDigests(file);
    // Emptied in place, so that `read` holds the paths of the latest capture alone.
    read.length = 0;
    const digest = createDigesting(digests, (captured, signal) => {
      read.push(captured.path);
      beforeRead();
      return digestOf(captured, signal);
    });
    const state = await captureFolder({ root: project, limits: V1_LIMITS, digests, digest });
    await writeDigests(file, digests);
    return state;
  };
  // Array elements are evaluated in order, so the length is taken after the capture has ended.
  expect([(await capture()).at, read.length]).toEqual(['captured', 10_000]);
  // File 7 held "7", so size and modification time stay the same and the change has to be noticed
  // by something else.
  write(project, { 'assets/7/7.txt': '8' });
  expect([(await capture()).at, read]).toEqual(['captured', ['assets/7/7.txt']]);

  write(project, { 'assets/7/7.txt': '9' });
  // The file grows from one byte to three between listing and reading, so `digestOf` finds another
  // size and answers "changed".
  const cut = await capture(() => write(project, { 'assets/7/7.txt': 'ten' }));
  expect(cut).toEqual({ at: 'problems', problems: [{ path: 'assets/7/7.txt', problem: 'changed' }] });
  write(project, { 'one more': '' });
  expect(await capture()).toMatchObject({ at: 'too-big', over: { limit: 'file_count', actual: 10_001 } });
  // The count is checked before any digest is asked for, so going over the limit costs no reading.
  expect(read).toEqual([]);
});

test('names that one disk takes for two and another for one are told before anything is read', async () => {
  const project = join(base, 'names');
  write(project, { 'Assets/a.png': 'a', 'assets/b.png': 'b', 'why?.mp4': 'c' });
  const problems = async () => captureProject(project, { memo });
  // A problem met while walking is told alone: the set of files is checked only when the walk
  // found none, so the collision and the missing page appear after the bad name is removed.
  expect(await problems()).toEqual({
    at: 'problems',
    problems: [{ path: 'why?.mp4', problem: 'invalid-name', code: 'path_invalid_character', character: '?' }],
  });
  rmSync(join(project, 'why?.mp4'));
  expect(await problems()).toEqual({
    at: 'problems',
    problems: [
      { path: 'assets/b.png', problem: 'invalid-name', code: 'path_collision' },
      { path: 'index.html', problem: 'no-entrypoint' },
    ],
  });
});

// Limits are inclusive: 5 GiB passes and one byte more does not. Three files of 4 GiB each pass
// alone but add up to 12 GiB, over the 10 GiB for a project.
test.each([
  { files: [5 * 2 ** 30], over: undefined },
  { files: [5 * 2 ** 30 + 1, 1], over: 'file_size' },
  { files: [4, 4, 4].map((size) => size * 2 ** 30), over: 'project_size' },
  { files: [1], bytes: 2 ** 24, over: 'manifest_size' },
])('files of $files bytes: $over', ({ files, bytes = 0, over }) => {
  const named = files.map((size, at) => ({ path: `${at}`, size }));
  expect(overLimit(named, bytes)?.limit).toBe(over);
});
