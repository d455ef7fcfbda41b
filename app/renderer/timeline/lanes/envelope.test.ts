/*
 * Checks the pure functions behind envelope lanes: dragging, drawing, bending, replacing and
 * thinning out points. Most cases share three points and a linear range from 0 to 1, where a value
 * equals its share of the lane's height.
 */
import { expect, test } from 'vitest';
import {
  bendSegment,
  copySpan,
  dragPoints,
  drawShape,
  envelopePath,
  replaceSpan,
  segmentAt,
  simplify,
} from './envelope.ts';

const range = { min: 0, max: 1, scale: 'linear', default: 1 } as const;
const points = [
  { t: 1, v: 0.2 },
  { t: 2, v: 0.8 },
  { t: 4, v: 0.5 },
];
/**
 * The offset is counted from the first moving point. At 50 pixels to the second, the snap distance
 * of 6 pixels is 0.12 seconds, so 2.9 is drawn to the beat at 3.
 */
const drag = (moving: number[], by: { t?: number; v?: number }, hold?: 'time' | 'value' | 'free') => {
  const anchor = points[moving[0]!]!;
  const to = { t: anchor.t + (by.t ?? 0), v: anchor.v + (by.v ?? 0) };
  const all = { points, moving, anchor, to, range, duration: 6, snapTimes: [3], pixelsPerSecond: 50, hold };
  return dragPoints(all).map(({ t, v }) => [t, v]);
};

test.each([
  {
    why: 'a point stops before the next',
    moving: [0],
    by: { t: 5 },
    to: [
      [1.99, 0.2],
      [2, 0.8],
      [4, 0.5],
    ],
  },
  {
    why: 'a group goes as far as its earliest point can',
    moving: [0, 1],
    by: { t: -3 },
    to: [
      [0, 0.2],
      [1, 0.8],
      [4, 0.5],
    ],
  },
  {
    why: 'and as high as its highest',
    moving: [0, 1],
    by: { v: 0.6 },
    to: [
      [1, 0.4],
      [2, 1],
      [4, 0.5],
    ],
  },
  {
    why: 'near a beat it jumps onto it',
    moving: [1],
    by: { t: 0.9 },
    to: [
      [1, 0.2],
      [3, 0.8],
      [4, 0.5],
    ],
  },
  {
    why: 'unless it is free',
    moving: [1],
    by: { t: 0.9 },
    hold: 'free',
    to: [
      [1, 0.2],
      [2.9, 0.8],
      [4, 0.5],
    ],
  },
  {
    why: 'held to its time it keeps that',
    moving: [1],
    by: { t: 1, v: -0.3 },
    hold: 'time',
    to: [
      [1, 0.2],
      [2, 0.5],
      [4, 0.5],
    ],
  },
] as const)('$why', ({ moving, by, to, ...rest }) => {
  // Just some cases have a hold, and without one snapping stays on.
  expect(drag([...moving], by, 'hold' in rest ? rest.hold : undefined)).toEqual(to);
});

test('the line runs level to its first point and from its last; without points it is the level that was set', () => {
  // Heights count from the top, so 0.2 is drawn at 0.8, and 1 second of 4 is 0.25 across.
  expect(envelopePath(points, range, 4)).toBe('M0 0.8000H0.25000L0.50000 0.2000L1.00000 0.5000H1');
  expect(envelopePath([], range, 4)).toBe('M0 0.0000H1');
});

test('a line is held between two points only, near where it runs', () => {
  // At 1.5 the line stands at 0.5: 0.52 is within the reach of 0.1 and 0.9 is not.
  expect(segmentAt(points, { t: 1.5, v: 0.52 }, range, 0.1)).toBe(0);
  expect(segmentAt(points, { t: 1.5, v: 0.9 }, range, 0.1)).toBeNull();
  expect(segmentAt(points, { t: 5, v: 0.5 }, range, 0.1)).toBeNull();
  // A bend of 3 is held to 1.
  expect(bendSegment(points, 1, 3)[1]).toEqual({ t: 2, v: 0.8, curve: 1 });
});

test('a shape and a copied stretch take the place of what was there', () => {
  // The ramp starts from 0.5, where the line was at 1.5, and the point at 2 gives way.
  expect(drawShape(points, 'ramp-down', { from: 1.5, to: 3 }, range)).toEqual([
    { t: 1, v: 0.2 },
    { t: 1.5, v: 0.5 },
    { t: 3, v: 0 },
    { t: 4, v: 0.5 },
  ]);
  // The copy counts from 0, so it lands at 3.5 and 4.5 and displaces the point at 4.
  const copied = copySpan(points, { from: 1, to: 2 }).map((point) => ({ ...point, t: point.t + 3.5 }));
  expect(replaceSpan(points, copied, { from: 3.5, to: 4.5 }).map(({ t }) => t)).toEqual([1, 2, 3.5, 4.5]);
});

test('what lies on the line between its neighbours is left out', () => {
  // The peak at 3 is kept first, then 2, which lies far below the line from 0 to it; 1 is on the
  // line from 0 to 2 and goes.
  const many = [0, 1, 2, 3, 4].map((t) => ({ t, v: t === 3 ? 0.9 : t / 10 }));
  expect(simplify(many, range).map(({ t }) => t)).toEqual([0, 2, 3, 4]);
});
