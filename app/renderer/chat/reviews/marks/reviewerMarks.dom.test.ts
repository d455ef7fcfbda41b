/*
 * Checks how review threads become marks in the film's pixels, which threads give none, and how
 * near marks are gathered into stacks. The threads are plain objects around a region at the centre
 * of a 1920 by 1080 export, and each test overrides just the fields it is about.
 */
import type { ReviewComment } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import { expect, test } from 'vitest';
import { reviewerMarks, stackMarks } from './reviewerMarks.ts';

const origin = { versionId: 'v1', title: null, exportedAt: '', width: 1920, height: 1080, snapshot: null };
const region = { kind: 'region', at: 2, points: [[960, 540]] } as const;
const thread = (comment: object, older = false) => ({
  root: {
    id: 'one',
    author: 'Jon',
    body: 'Bigger\nplease',
    anchor: region,
    origin,
    ...comment,
  } as unknown as ReviewComment,
  replies: [],
  older,
});
/**
 * Two thirds of the export each way: 960 / 1920 * 1280 = 640 and 540 / 1080 * 720 = 360.
 */
const film = { width: 1280, height: 720 };

test('a mark lies where it was made, in the pixels of the film as it is now', () => {
  const [mark] = reviewerMarks([thread({})], film, { changedSince: ['v0'] });
  expect(mark).toMatchObject({ at: 2, points: [[640, 360]], line: 'Bigger', changed: false });
  // Either sign is enough for `changed`: the version it was made on is listed, or the thread
  // itself is older.
  expect(reviewerMarks([thread({})], film, { changedSince: ['v1'] })[0]!.changed).toBe(true);
  expect(reviewerMarks([thread({}, true)], film)[0]!.changed).toBe(true);
});

test.each([
  ['one that is over', { status: 'resolved' }],
  ['one that was deleted', { deleted: true }],
  ['one about the whole film', { anchor: null }],
  ['one about the storyboard', { boardTarget: { frame: 2 } }],
])('no mark for %s', (_which, comment) => {
  expect(reviewerMarks([thread(comment)], film)).toEqual([]);
});

test('a note on a picture of the storyboard lies on that one alone', () => {
  // The frame is compared as a number, so '02' is picture 2. A target without a frame becomes NaN,
  // which equals no picture, and a note without a target counts as 0, the film.
  const threads = [thread({}), thread({ boardTarget: { frame: '02' } }), thread({ boardTarget: {} })];
  const on = (frame: number) => reviewerMarks(threads, film, { frame }).map(({ at, points }) => ({ at, points }));
  expect([1, 2, 3].map(on)).toEqual([[], [{ at: undefined, points: [[640, 360]] }], []]);
});

test('marks share a pin where theirs would lie on one another', () => {
  const at = (id: string, x: number) => thread({ id, anchor: { ...region, points: [[x, 0]] } });
  // The film has the export's size, so x stays unscaled. 'c' is 15 from 'a', under the limit of
  // 20, and joins it although 'b' came between.
  const marks = reviewerMarks([at('a', 0), at('b', 600), at('c', 15)], { width: 1920, height: 1080 });
  const stacks = stackMarks(marks, ({ points }) => points[0]!, 20);
  expect(stacks.map((stack) => stack.map(({ id }) => id))).toEqual([['a', 'c'], ['b']]);
});
