/*
 * Checks the shelf's two ways of listing media: as a folder tree flattened into rows, and as a
 * flat list that is filtered, searched and sorted.
 */
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { expect, test } from 'vitest';
import { arrangeMedia, asItComes } from './arrangeMedia.ts';
import { buildMediaTree, listRows } from './mediaTree.ts';

const file = (path: string, more: Partial<ListedMedia> = {}): ListedMedia => ({
  path,
  name: path.slice(path.lastIndexOf('/') + 1),
  kind: 'video',
  sizeBytes: 1,
  modifiedAtMs: 0,
  durationSeconds: null,
  usedCount: 0,
  ...more,
});

test('folders count all below them; empty ones stand last, and only open ones show what they hold', () => {
  // `c.mp4` counts for both 'a/b' and 'a', `d.png` for 'a' alone, hence 2 and 1. Only 'e' comes
  // from the known folders, so it stands last.
  const tree = buildMediaTree([file('top.mp4'), file('a/b/c.mp4'), file('a/d.png')], ['a', 'a/b', 'e']);
  const rows = (open: string[], draftIn: string | null = null) =>
    listRows(tree, new Set(open), draftIn).map((row) =>
      row.kind === 'folder' ? `${row.id} ${row.folder.count}` : `${row.depth} ${row.id}`,
    );
  expect(rows([])).toEqual(['a 2', 'e 0', '0 top.mp4']);
  // The draft row comes first inside 'a', under the id 'a/'. 'a/b' stays closed, so `c.mp4` has no
  // row.
  expect(rows(['a'], 'a')).toEqual(['a 2', '1 a/', 'a/b 1', '1 a/d.png', 'e 0', '0 top.mp4']);
});

test.each([
  ['what the film lacks', { use: 'missing' }, '', ['gone.mp4']],
  ['sounds by a word of their folder', { kind: 'audio' }, ' MUSIC ', ['music/2.mp3', 'music/10.mp3']],
  ['names as people count', { sort: 'name' }, 'music', ['music/2.mp3', 'music/10.mp3']],
  ['the largest first', { sort: 'size' }, 'music', ['music/10.mp3', 'music/2.mp3']],
] as const)('%s', (_, change, query, paths) => {
  // As plain text '10' would come before '2'; the expected order by name is by number. By size, 9
  // bytes go before the default 1.
  const items = [
    file('music/2.mp3', { kind: 'audio' }),
    file('music/10.mp3', { kind: 'audio', sizeBytes: 9 }),
    file('gone.mp4', { missing: true }),
  ];
  expect(arrangeMedia(items, { ...asItComes, ...change }, query).map(({ path }) => path)).toEqual(paths);
});
