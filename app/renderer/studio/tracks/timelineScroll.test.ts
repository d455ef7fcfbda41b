/*
 * Pins the scroll arithmetic in pixels: holding an anchor, following the playhead, bringing a
 * stretch into sight and zooming along a path. The functions are pure, so each case is just
 * numbers in and numbers out.
 */
import { expect, test } from 'vitest';
import { anchoredScroll, followPlayhead, scrollToShow, zoomPath } from './timelineScroll.ts';

test('the moment under the pointer stays under it', () => {
  expect(anchoredScroll({ time: 4, x: 300 }, 200)).toBe(500);
  expect(anchoredScroll({ time: 1, x: 300 }, 100)).toBe(0);
});

// The follow line stands at 100 + 0.75 × 1000 = 850, so a playhead at 860 pushes the view on by
// 10.
test.each([
  { why: 'the follow line takes the view along', playhead: 860, left: 110 },
  { why: 'before it the view stands still', playhead: 700, left: 100 },
  { why: 'a jump back brings the playhead to the left edge', playhead: 40, left: 40 },
  { why: 'the film’s end is the last place', playhead: 5000, left: 900 },
  { why: 'an unknown time moves nothing', playhead: Number.NaN, left: 100 },
])('$why', ({ playhead, left }) => {
  expect(followPlayhead({ scrollLeft: 100, most: 900, room: 1000, playhead })).toBe(left);
});

// The view spans 100 to 600 and the margin is 24: to show 800 it must start at 800 + 24 - 500 =
// 324.
test.each([
  { why: 'what is in sight stays', from: 150, to: 300, left: 100 },
  { why: 'what lies to the right comes in with a margin', from: 700, to: 800, left: 324 },
  { why: 'what lies to the left too', from: 50, to: 90, left: 26 },
  { why: 'of what is longer than the view, the beginning', from: 900, to: 2000, left: 876 },
])('$why', ({ from, to, left }) => {
  expect(scrollToShow(100, 500, from, to)).toBe(left);
});

test('a zoom to another stretch has one point that stands still, and ends where it should', () => {
  const [from, to] = [
    { scale: 10, time: 2, x: 24 },
    { scale: 160, time: 30, x: 24 },
  ];
  const path = zoomPath(from, to);
  const leftEdge = (progress: number) => {
    const { scale, anchor } = path(progress);
    // Both views are given by their moment at x = 24, so the path is read back at that same place.
    return { scale, time: anchor.time - (anchor.x - 24) / scale };
  };
  expect(leftEdge(0)).toEqual({ scale: 10, time: expect.closeTo(2) as number });
  expect(leftEdge(1)).toEqual({ scale: expect.closeTo(160) as number, time: expect.closeTo(30) as number });
  expect(path(0.3).anchor).toEqual(path(0.8).anchor);
  // Equal scales make it a pan, and halfway the easing has covered 1 - 0.5³ = 0.875 of the 28
  // seconds.
  expect(zoomPath({ ...from, scale: 160 }, to)(0.5).anchor.time).toBeCloseTo(2 + 28 * 0.875);
});
