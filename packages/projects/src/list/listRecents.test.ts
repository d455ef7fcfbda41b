/*
 * Checks how the home list copes with drives that answer late or not at all, when a poster counts
 * as stale, what a page tells of its film, and which mounts are far drives. In the two drive tests
 * a read hangs on a promise that settles when the test calls `wake`, so the test decides when a
 * drive answers. The other tests give plain input to functions and compare what comes back.
 */
import { expect, test, vi } from 'vitest';

import type { FolderFacts } from './folderFacts.ts';
import { compositionFactsIn } from './folderFacts.ts';
import { createFolderReads, farDrivesIn } from './folderReads.ts';
import { createHomeList } from './listRecents.ts';
import { isPosterStale, withPoster } from '../pictures/posterRecord.ts';
import type { RecentRecord } from './recents.ts';

const record = (path: string): RecentRecord => ({ path, name: path, openedAt: '2026-12-01T08:00:00.000Z' });
const facts = (realPath: string): FolderFacts => ({
  realPath,
  gone: false,
  createdAt: 1,
  mark: '1:2',
  device: 3,
  editedAt: 5,
  composition: {},
});

test('a drive that does not answer holds up neither the list nor other drives', async () => {
  let wake = () => {};
  const asleep = new Promise<void>((settle) => (wake = settle));
  const onLate = vi.fn();
  const asked: string[] = [];
  const { list } = createHomeList({
    recents: { read: async () => [record('/mnt/slow/a'), record('/home/b')], change: async () => {} },
    reads: createFolderReads(),
    readFacts: async (path) => {
      asked.push(path);
      if (path.startsWith('/mnt')) await asleep;
      return facts(path);
    },
    idOf: (path) => path,
    posterTime: async () => undefined,
    onLate,
    patienceMs: 30,
  });
  // The slow folder has told nothing yet when the 30 ms are over, so its entry comes without
  // facts. The other one has its 5 already.
  expect((await list()).map(({ editedAt }) => editedAt)).toEqual([undefined, 5]);
  wake();
  // The late answer is announced by a timer that gathers for 100 ms, hence the polling.
  await expect.poll(() => onLate).toHaveBeenCalledOnce();
  expect((await list()).map(({ editedAt }) => editedAt)).toEqual([5, 5]);
  // What came late is shown, not read again: else a slow drive would have the list made anew for ever.
  expect(asked.filter((path) => path === '/mnt/slow/a')).toHaveLength(1);
});

test('while two drives hang, no third is asked, and the list says that reading is blocked', async () => {
  const reads = createFolderReads({ longestMs: 1 });
  let wake = () => {};
  const asleep = new Promise<void>((settle) => (wake = settle));
  // Both reads come back although `asleep` has not settled, because they are given up after a
  // millisecond. The work behind them goes on hanging until `wake`.
  await Promise.all(['/mnt/one', '/mnt/two'].map((drive) => reads.read(drive, 'facts', () => asleep)));
  const { describe } = createHomeList({
    recents: { read: async () => [], change: async () => {} },
    reads,
    readFacts: async (path) => facts(path),
    idOf: (path) => path,
    posterTime: async () => undefined,
    onLate: () => {},
  });
  const told = async (path: string) => describe(record(path)).then((entry) => [entry.editedAt, entry.readingBlocked]);
  // Being blocked is asked of the reads as a whole, not of one folder. So `/home/b` carries the
  // mark as well, though its own facts arrive.
  expect([await told('/mnt/three/a'), await told('/home/b')]).toEqual([
    [undefined, true],
    [5, true],
  ]);
  wake();
  await expect.poll(() => told('/mnt/three/a')).toEqual([5, undefined]);
});

test.each([
  { outcome: { at: 'made', seconds: 20, hoverFrames: 12 } as const, shown: '/posters/id' },
  { outcome: { at: 'empty' } as const, shown: undefined },
  { outcome: { at: 'failed' } as const, shown: '/posters/id' },
])('a poster that was $outcome.at is not captured again before the film changes', ({ outcome, shown }) => {
  // The record starts with an older picture and a failed capture. A new failure keeps that
  // picture, while an empty film drops it.
  const before = { ...record('/films/a'), posterPath: '/posters/id', posterFailed: true };
  const after = { ...withPoster(before, outcome, 'id', 100), id: 'id', realPath: '/films/a' };
  // Only a made poster has a picture time. Its 110 lies between the two edits below: an edit at
  // 100 leaves the poster current, one at 120 makes it stale.
  const posterMtime = outcome.at === 'made' ? { posterMtime: 110 } : {};
  expect(after.posterPath).toBe(shown);
  expect(isPosterStale({ ...after, ...posterMtime, editedAt: 100 })).toBe(false);
  expect(isPosterStale({ ...after, ...posterMtime, editedAt: 120 })).toBe(true);
});

// A width without a height tells no size, and a `>` inside quotes does not end the tag. An empty
// topic differs from a missing one: the list shows the empty one as it is, but puts the project's
// name where there is none.
test.each([
  [
    '<div data-composition-id="a" data-width="1080" data-height=1920 data-duration="2.5">',
    { width: 1080, height: 1920, seconds: 2.5, topic: '' },
  ],
  ['<!-- <div data-composition-id="x" data-duration="9"> --><div data-width="4" data-composition-id="a"><p>', {}],
  ['<title>Salt &amp; tide</title><div data-composition-id="a"><img src="a.png">', { topic: 'Salt & tide' }],
  ['<title>Plan</title><div data-composition-id="a"></div><script>"<p>"</script>', { topic: '' }],
  [`<p><div data-says='a > b' data-composition-id="a" data-width="4" data-height="3"><p>`, { width: 4, height: 3 }],
  ['no film', { topic: '' }],
])('what a page tells of its film: %s', (html, size) => expect(compositionFactsIn(html)).toEqual(size));

test('a share is a drive of its own wherever it hangs in', () => {
  // The mount table writes a space in a path as `\040`, which has to come back as a space. The
  // local disk and the USB drive must not be taken for shares.
  const mounts = `/dev/sda1 / ext4 rw 0 0
nas:/films /home/me/Film\\040archive nfs4 rw 0 0
gvfsd-fuse /run/user/1000/gvfs fuse.gvfsd-fuse rw 0 0
/dev/sdb1 /home/me/usb fuseblk rw 0 0`;
  expect(farDrivesIn(mounts)).toEqual(['/home/me/Film archive', '/run/user/1000/gvfs']);
});
