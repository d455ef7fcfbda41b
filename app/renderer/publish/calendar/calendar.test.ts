/*
 * Checks the calendar's month arithmetic and how jobs become posts, with fixed dates and named
 * zones so that the machine's own clock and zone play no part.
 */
import { expect, test } from 'vitest';
import { boundsOf, dayKey, dayWords, monthGrid } from './month.ts';
import { detailOf, postOf } from './posts.ts';

// The rows follow from the days before the 1st plus the month's own: 6 + 31 needs 6 weeks, 0 + 28
// fills exactly 4, and 2 + 31 needs 5.
test.each([
  { month: { year: 2026, month: 7 }, rows: 6, first: '2026-07-26', why: '31 days from a Saturday' },
  { month: { year: 2026, month: 1 }, rows: 4, first: '2026-02-01', why: '28 days from a Sunday' },
  { month: { year: 2026, month: 11 }, rows: 5, first: '2026-11-29', why: '31 days from a Tuesday' },
])('a month of $why has $rows weeks', ({ first, month, rows }) => {
  const cells = monthGrid(month);
  expect([cells.length / 7, cells[0]!.key]).toEqual([rows, first]);
  expect(cells.filter(({ inMonth }) => inMonth)[0]).toMatchObject({ day: 1 });
});

// Berlin enters March at UTC+1 and leaves it at UTC+2, so its bounds fall at 23:00 and 22:00.
// Kolkata keeps one offset, and both of its bounds fall at 18:30.
test.each([
  { zone: 'Europe/Berlin', start: '2026-02-28T23:00:00.000Z', end: '2026-03-31T22:00:00.000Z' },
  { zone: 'America/Los_Angeles', start: '2026-03-01T08:00:00.000Z', end: '2026-04-01T07:00:00.000Z' },
  { zone: 'Asia/Kolkata', start: '2026-02-28T18:30:00.000Z', end: '2026-03-31T18:30:00.000Z' },
])('March begins and ends by the clocks of $zone, which change in it', ({ end, start, zone }) => {
  expect(boundsOf({ year: 2026, month: 2 }, zone)).toEqual({ start, end });
});

test('a post just after midnight stands on the day that the person had', () => {
  // This is 00:10 on the 5th in Berlin, 18:10 on the 4th in New York and 08:10 on the 5th in
  // Tokyo.
  const at = Date.parse('2026-12-04T23:10:00Z');
  expect(['Europe/Berlin', 'America/New_York', 'Asia/Tokyo'].map((zone) => dayKey(at, zone))).toEqual([
    ...['2026-12-05', '2026-12-04', '2026-12-05'],
  ]);
  expect(dayWords('2026-12-01', 'en')).toBe('December 1');
});

test.each([
  { job: { status: 'published', url: 'https://a.b/c' }, kind: 'published' },
  { job: { status: 'failed', error_code: 'screening_held' }, kind: 'held', says: 'Once it’s released' },
  { job: { status: 'failed', error_code: 'strange' }, kind: 'failed', says: 'may already be' },
  { job: { status: 'failed', error_code: 'video_too_long' }, kind: 'failed', says: 'over the limit' },
  { job: { status: 'screening' }, kind: 'progress', says: 'Not on YouTube yet' },
  { job: { status: 'canceled' }, kind: undefined },
])('a job that is $job.status $job.error_code shows as $kind', ({ job, kind, says }) => {
  const post = postOf({ job_id: '1', title: ' ', calendar_at: '2026-12-05T10:00:00Z', ...job });
  expect(post?.kind).toBe(kind);
  // A canceled job makes no post, so its kind is all there is to check. The others must replace
  // the blank title.
  if (post) expect([post.title, detailOf(post) ?? '']).toEqual(['Untitled video', expect.stringContaining(says ?? '')]);
});
