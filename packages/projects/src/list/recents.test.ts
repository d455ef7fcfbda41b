/*
 * Checks that the list of projects survives a damaged file, changes made at once and the folding
 * of several records into one. The first two tests go through `createRecents` with real files in a
 * temporary folder that is new for each test. The merging cases call `mergeRecords` on plain
 * arrays and touch no file.
 */
import { mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { writeBlankProject } from '../blankProject.ts';
import { type RecentRecord, createRecents, mergeRecords } from './recents.ts';

let root = '';
beforeEach(async () => void (root = await mkdtemp(join(tmpdir(), 'recents-'))));
afterEach(() => rm(root, { recursive: true, force: true }));

const openedAt = '2026-12-01T08:00:00.000Z';
const project = (name: string, more: Partial<RecentRecord> = {}): RecentRecord => ({
  path: join('/films', name),
  name,
  openedAt,
  ...more,
});

test('a damaged list is kept aside, and every project that is still there comes back', async () => {
  const file = join(root, 'data', 'recents.json');
  const recents = createRecents({ file: () => file, projectsRoot: () => join(root, 'films') });
  for (const place of ['films/Harbour', 'films/Notes', 'elsewhere/Imported']) {
    await writeBlankProject(join(root, place), { name: 'Film' });
  }
  await rm(join(root, 'films/Notes/index.html'));
  // This project lies outside the projects folder, so it can come back only by the path in the
  // damaged text. Being touched last puts it first in the file, away from the end that is cut off.
  await recents.touch({ path: join(root, 'elsewhere/Imported'), name: 'Imported', openedAt });
  const half = (await readFile(file, 'utf8')).slice(0, -30);
  await writeFile(file, half);
  // With the list's second file gone, the list has to be rebuilt from the damaged text and the
  // folders.
  await rm(`${file}.last`);

  const names = (await Promise.all([recents.read(), recents.read()])).map((list) =>
    list.map(({ name }) => name).sort(),
  );
  expect(names).toEqual([
    ['Harbour', 'Imported'],
    ['Harbour', 'Imported'],
  ]);
  const aside = (await readdir(join(root, 'data'))).filter((name) => name.includes('damaged'));
  expect(await readFile(join(root, 'data', aside[0]!), 'utf8')).toBe(half);
});

test('changes made at once are all kept', async () => {
  const recents = createRecents({ file: () => join(root, 'recents.json'), projectsRoot: () => root });
  await recents.touch(project('One'));
  // Each change reads and writes within one turn of the file's lock. If they read side by side,
  // the last to write would drop what the others had added.
  await Promise.all([
    ...['Two', 'Three'].map((name) => recents.touch(project(name))),
    recents.changeRecord('/films/One', (record) => ({ ...record, pinned: true })),
  ]);
  const list = await recents.read();
  expect(list.map(({ name }) => name).sort()).toEqual(['One', 'Three', 'Two']);
  expect(list.find(({ name }) => name === 'One')?.pinned).toBe(true);
});

test.each([
  {
    why: 'two archived records stay archived',
    list: [project('a', { archived: true }), project('b', { archived: true })],
    to: 'new',
    archived: true,
  },
  {
    why: 'the record that is there decides',
    list: [project('a', { archived: true }), project('b')],
    to: 'b',
    archived: undefined,
  },
  {
    why: 'one that is in use brings all back',
    list: [project('a', { archived: true }), project('b')],
    to: 'new',
    archived: undefined,
  },
])('merging: $why', ({ list, to, archived }) => {
  const other = project('other');
  // Every record but `other` is folded. With `to` as "b" the target already has a record, whose
  // own fields win; with "new" the record is put together from the folded ones.
  const merged = mergeRecords([...list, other], ({ name }) => name !== 'other', join('/films', to), { pinned: true });
  expect(merged.known).toBe(true);
  expect(merged.list).toEqual([expect.objectContaining({ path: join('/films', to), pinned: true }), other]);
  // In the second case `a` would pass on its `archived`, but `b` is there without it, so the field
  // is dropped before the two are joined.
  expect(merged.list[0]!.archived).toBe(archived);
});
