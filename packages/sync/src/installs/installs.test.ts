/*
 * Checks how an install is planned, carried out and resumed after a crash. The table feeds small
 * file lists to planInstall without touching the disk; the later tests work on real files in a
 * temporary folder, which prepare fills with an old project and the staged contents of a new
 * version. Crashes are played by callbacks that reject, which leaves the journal behind for
 * finishInterruptedInstall. The project and staging folders are made anew around each test, while
 * the hash memo is shared.
 */
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createHashMemo } from '../capture/hashMemo.ts';
import { manifestOf } from '../manifest.ts';
import type { SyncedFile } from '../records.ts';
import { applyInstall, place } from './applyInstall.ts';
import { finishInterruptedInstall, installSnapshotFiles, type InstallParts } from './installSnapshotFiles.ts';
import { planInstall } from './planInstall.ts';

type Files = Record<string, string>;
/**
 * The size is in bytes, as on disk, and the digest is the one that names a staged content. { a:
 * '1' } gives one file of size 1.
 */
const listOf = (files: Files): SyncedFile[] =>
  Object.entries(files).map(([path, text]) => ({ path, sha256: contentHash(text), size: Buffer.byteLength(text) }));

// A list left out of a row is empty, and plan names only what should not be. In the first row a
// differs from the base only in the cloud and is written, c is new, and b is removed because the
// target lacks it and nobody edited it here.
test.each<{ why: string; base?: Files; local?: Files; target?: Files; saved?: boolean; plan: object }>([
  {
    why: 'a new version is taken over',
    base: { a: '1', b: '1' },
    local: { a: '1', b: '1' },
    target: { a: '2', c: '1' },
    plan: { writes: ['a', 'c'], removes: ['b'] },
  },
  {
    why: 'an edit of what the cloud left alone stays',
    base: { a: '1' },
    local: { a: 'mine' },
    target: { a: '1' },
    plan: {},
  },
  { why: 'both changed it', base: { a: '1' }, local: { a: 'mine' }, target: { a: '2' }, plan: { blocked: ['a'] } },
  { why: 'deleted here, changed there', base: { a: '1' }, target: { a: '2' }, plan: { blocked: ['a'] } },
  {
    why: 'the edit is kept elsewhere',
    base: { a: '1' },
    local: { a: 'mine' },
    target: { a: '2' },
    saved: true,
    plan: { writes: ['a'] },
  },
  { why: 'own files are never touched', local: { own: '1' }, target: { a: '1' }, plan: { writes: ['a'] } },
  {
    why: 'an own file has the folder’s name',
    local: { Assets: '1' },
    target: { 'assets/a': '1' },
    plan: { writes: ['assets/a'], blocked: ['Assets'] },
  },
  {
    why: 'an own folder is spelled otherwise',
    local: { 'Assets/own': '1' },
    target: { 'assets/a': '1' },
    plan: { writes: ['assets/a'], blocked: ['Assets/own'] },
  },
  {
    why: 'a stranger’s version would change what runs here',
    target: { '.git/hooks/x': '1', a: '1' },
    plan: { writes: ['a'] },
  },
])('$why', ({ base = {}, local = {}, target = {}, saved = false, plan }) => {
  const { removes, writes, blocked } = planInstall({
    base: listOf(base),
    local: listOf(local),
    target: listOf(target),
    saved: () => saved,
  });
  const paths = (files: { path: string }[]) => files.map(({ path }) => path);
  // The empty defaults make a row fail also when the plan holds something it doesn't mention.
  expect({ removes: paths(removes), writes: paths(writes), blocked: paths(blocked) }).toEqual({
    removes: [],
    writes: [],
    blocked: [],
    ...plan,
  });
});

/**
 * applyInstall resolves the project's path, so the root is resolved too; a temporary folder
 * reached through a link would otherwise give two names for one file.
 */
const root = realpathSync(mkdtempSync(join(tmpdir(), 'installs-')));
const memo = createHashMemo(join(root, 'sync'));
const projectPath = join(root, 'film');
const staging = join(root, 'staging');
beforeEach(() => [projectPath, staging].forEach((folder) => mkdirSync(folder, { recursive: true })));
afterEach(() => [projectPath, staging].forEach((folder) => rmSync(folder, { recursive: true, force: true })));
// The memo keeps its data under this root, so it is ended before the folder goes.
afterAll(() => {
  memo.end();
  rmSync(root, { recursive: true });
});

/**
 * Two new files share the content "a2", so four writes need three staged contents: the first use
 * is cloned (one left), the second moves it (none left). The folder "gone" loses its only file,
 * and "new" has to be created.
 */
const before = { 'index.html': 'old film', 'assets/a.png': 'a', 'gone/b.png': 'b' };
const after = { 'index.html': 'new film', 'assets/a.png': 'a2', 'assets/copy.png': 'a2', 'new/c.png': 'c' };

/**
 * Needs the staging folder to exist. The local files equal the base, so the plan has nothing
 * blocked.
 */
function prepare() {
  for (const [path, text] of Object.entries(before)) {
    mkdirSync(dirname(join(projectPath, path)), { recursive: true });
    writeFileSync(join(projectPath, path), text);
  }
  for (const text of Object.values(after)) writeFileSync(join(staging, contentHash(text)), text);
  const manifest = manifestOf(listOf(after));
  const { removes, writes } = planInstall({ base: listOf(before), local: listOf(before), target: listOf(after) });
  const received: string[] = [];
  const onInstalled = vi.fn<InstallParts['onInstalled']>(async () => {});
  const parts: InstallParts = {
    key: { backend: 'api', account: 'ada', projectPath },
    syncFolder: join(root, 'sync'),
    memo,
    signal: new AbortController().signal,
    asOneStep: async (_paths, work) => work(),
    noteReceived: async (paths) => void received.push(...paths),
    onInstalled,
  };
  const install = {
    ...{ projectPath, staging, removes, writes, snapshotId: 'two', manifest: manifest.document },
    ...{ manifestSha256: manifest.sha256, advanceBase: true, fromSelf: false },
  };
  return { install, onInstalled, parts, received };
}

/**
 * Lists files only, so an emptied folder that stayed behind has to be looked for separately.
 */
const filesIn = (folder: string) =>
  Object.fromEntries(
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name))
      .map((file) => [file.slice(folder.length + 1), readFileSync(file, 'utf8')]),
  );

test('a new version takes its place, and no trace of the old one stays', async () => {
  const { install, onInstalled, parts, received } = prepare();
  expect(await installSnapshotFiles(install, parts)).toEqual({ skipped: [] });
  expect([filesIn(projectPath), existsSync(join(projectPath, 'gone')), existsSync(staging)]).toEqual([
    after,
    false,
    false,
  ]);
  // The version isn't the person's own, so all four written files are noted as received. The last
  // answer is false because the journal is gone.
  expect([onInstalled.mock.calls.length, received.length, await finishInterruptedInstall(parts)]).toEqual([
    1,
    4,
    false,
  ]);
});

test('what the person writes while the new content is being copied stays', async () => {
  const { install } = prepare();
  const edits: Files = { 'index.html': 'my film', 'new/c.png': 'mine' };
  // The edits land after the content was copied and before it takes the file's place, the moment
  // for which the mark is compared once more.
  const { skipped } = await applyInstall(install, memo, async (blob, temporary, isLast) => {
    await place(blob, temporary, isLast);
    // The folder tells which edit is due: a temporary file directly in the project matches
    // index.html, one in "new" matches new/c.png, and one in "assets" matches neither.
    const path = Object.keys(edits).find((edited) => dirname(temporary).endsWith(dirname(join(projectPath, edited))));
    if (!path) return;
    mkdirSync(dirname(join(projectPath, path)), { recursive: true });
    writeFileSync(join(projectPath, path), edits[path]!);
  });
  expect([skipped, filesIn(projectPath)]).toEqual([Object.keys(edits), { ...after, ...edits }]);
});

test('an install that was cut short is finished, or given up without a loss', async () => {
  const { install, onInstalled, parts } = prepare();
  // At this point the files are in place but the journal still stands, since it is removed only
  // after onInstalled. Finishing finds nothing left to write and calls it a second time.
  onInstalled.mockRejectedValueOnce(new Error('the power fails'));
  await expect(installSnapshotFiles(install, parts)).rejects.toThrow('power');
  expect([await finishInterruptedInstall(parts), filesIn(projectPath), onInstalled.mock.calls.length]).toEqual([
    true,
    after,
    2,
  ]);

  // What was edited since the crash needs no content from there any more.
  rmSync(projectPath, { recursive: true });
  // The finished install has removed the staging folder, and prepare writes into it.
  mkdirSync(staging, { recursive: true });
  const edited = prepare();
  edited.onInstalled.mockRejectedValueOnce(new Error('the power fails'));
  await expect(installSnapshotFiles(edited.install, edited.parts)).rejects.toThrow('power');
  writeFileSync(join(projectPath, 'index.html'), 'mine');
  // The edited file matches neither its old nor its new content, so it is skipped and the install
  // still counts as done.
  expect([await finishInterruptedInstall(edited.parts), edited.onInstalled.mock.calls.length]).toEqual([true, 2]);
  expect(filesIn(projectPath)).toEqual({ ...after, 'index.html': 'mine' });

  // "d" has the same length as "c", so only the digest can tell that the content was changed.
  for (const { why, harm } of [
    { why: 'its contents are gone', harm: () => writeFileSync(join(staging, contentHash('c')), 'd') },
    {
      why: 'a folder has become a link',
      harm() {
        renameSync(join(projectPath, 'assets'), join(root, 'elsewhere'));
        symlinkSync(join(root, 'elsewhere'), join(projectPath, 'assets'));
      },
    },
  ]) {
    rmSync(projectPath, { recursive: true });
    mkdirSync(staging, { recursive: true });
    const again = prepare();
    // Fails before a file is touched, but after the journal was written. The parts without this
    // override serve to finish it.
    const cut = { ...again.parts, asOneStep: () => Promise.reject(new Error('the power fails')) };
    await expect(installSnapshotFiles(again.install, cut), why).rejects.toThrow('power');
    harm();
    // True means that a journal was found and dealt with; zero calls mean that the binding was not
    // told of a new state.
    expect([await finishInterruptedInstall(again.parts), again.onInstalled.mock.calls.length], why).toEqual([true, 0]);
    // The plan would have made this "a2". In the second case the file is read through the link, so
    // the folder behind it is shown to be untouched as well.
    expect(readFileSync(join(projectPath, 'assets/a.png'), 'utf8'), why).toBe('a');
    // Giving up removes the journal, so the same install isn't tried again.
    expect(await finishInterruptedInstall(again.parts)).toBe(false);
  }
});
