/*
 * Pins down the rules of sorting that the list relies on: where posts without usable counts go,
 * and how choosing a column changes the sort.
 */
import { expect, test } from 'vitest';
import { sortBy, sortPosts, type Sort } from './sortPosts.ts';

/**
 * The removed post has the highest count on purpose: sorting by number alone would put it first
 * when descending.
 */
const posts = [
  { job_id: 'few', title: '', status: 'ok', view_count: 1 },
  { job_id: 'removed', title: '', status: 'video_removed', view_count: 900 },
  { job_id: 'uncounted', title: '', status: 'pending' },
  { job_id: 'many', title: '', status: 'ok', view_count: 9 },
];

test.each<{ dir: Sort['dir']; order: string[] }>([
  { dir: 'desc', order: ['many', 'few', 'uncounted', 'removed'] },
  { dir: 'asc', order: ['few', 'many', 'uncounted', 'removed'] },
])('$dir, what is not counted follows, and what was removed ends the list', ({ dir, order }) => {
  expect(sortPosts(posts, { key: 'views', dir }).map(({ job_id }) => job_id)).toEqual(order);
});

// The start is ascending, so a direction carried over from the old column would show.
test('another column begins with the most, the same one turns round', () => {
  const first = sortBy({ key: 'published', dir: 'asc' }, 'views');
  expect([first, sortBy(first, 'views')]).toEqual([
    { key: 'views', dir: 'desc' },
    { key: 'views', dir: 'asc' },
  ]);
});
