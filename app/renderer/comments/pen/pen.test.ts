/*
 * Checks the pen's geometry with computed points and times. Two helpers turn a share from 0 to 1
 * into curves, which feed the sorting of strokes and the guide's lean. The smoothing pen keeps
 * state between calls, so each run starts a new one and feeds it samples in order of time.
 */
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import { expect, test } from 'vitest';
import { guideAngle } from './guideAngle.ts';
import { dropletFrames } from './inkDroplet.ts';
import { startPen } from './smoothPen.ts';
import { isInLoop, strokeShape } from './strokeShape.ts';

/**
 * Both ends are included; a count of 1 would divide zero by zero, so the dot below is written out.
 */
const along = (count: number, at: (share: number) => [number, number]): Points =>
  Array.from({ length: count }, (_, place) => at(place / (count - 1)));
/**
 * Whole turns end where they began, at (290, 150); 0.92 of one leaves a gap of about 0.25, under
 * the 0.45 that a loop may have.
 */
const round = (share: number, turns = 1): [number, number] => [
  200 + 90 * Math.cos(share * turns * 2 * Math.PI),
  150 + 60 * Math.sin(share * turns * 2 * Math.PI),
];

// Speed alone parts the slow line from the fast one: about 334 pixels a second over 900 ms, 2500
// over 120 ms, where a flick needs more than 900.
test.each([
  { why: 'a closed ring', points: along(40, (share) => round(share)), kind: 'loop' },
  { why: 'a ring that stays open a little', points: along(40, (share) => round(share, 0.92)), kind: 'loop' },
  { why: 'a ring drawn twice', points: along(60, (share) => round(share, 2)), kind: 'loop' },
  {
    why: 'a flat one around a clip',
    points: along(25, (share) => [110 + 110 * Math.cos(share * 6.28), 19 + 19 * Math.sin(share * 6.28)]),
    kind: 'loop',
  },
  { why: 'half a ring', points: along(40, (share) => round(share, 0.5)), kind: 'line' },
  {
    why: 'to and fro',
    points: along(61, (share) => [100 + 80 * Math.abs(((share * 6) % 2) - 1), 100 + share * 40]),
    kind: 'scribble',
  },
  { why: 'a slow line', points: along(20, (share) => [share * 300, share * 20]), kind: 'line' },
  { why: 'a fast one', points: along(8, (share) => [share * 300, 0]), lasted: 120, kind: 'flick' },
  { why: 'a dot', points: [[5, 5]] as Points, kind: 'line' },
])('$why is a $kind', ({ kind, lasted = 900, points }) => {
  expect(strokeShape(points, lasted).kind).toBe(kind);
});

test('what lies beside a bent loop is not in it', () => {
  const bent: Points = [
    [0, 0],
    [100, 0],
    [100, 100],
    [80, 100],
    [80, 20],
    [0, 20],
  ];
  // Both points lie within the bounding box, so only counting crossed edges can tell them apart.
  expect([isInLoop({ x: 90, y: 80 }, bent), isInLoop({ x: 40, y: 60 }, bent)]).toEqual([true, false]);
});

test('ink trails the hand and is thinner the faster it goes, unless the pen feels its weight', () => {
  const drawn = (pressure?: number) => {
    const pen = startPen({ x: 0, y: 0, time: 0 });
    expect(pen.follow({ x: 0, y: 0, time: 5 })).toBeNull();
    // 3000 pixels a second.
    for (let step = 1; step < 40; step += 1) pen.follow({ x: step * 30, y: 0, time: step * 10, pressure });
    // The lag settles where it is a fifth of itself plus 30, which is 7.5.
    return pen.follow({ x: 1200, y: 0, time: 400, pressure })!;
  };
  // 1.32 - 3000 / 1500 is held at 0.72, and 40 steps of 35% bring the width there from 1.
  expect(drawn().width).toBeCloseTo(0.72, 2);
  expect(drawn(1).width).toBeCloseTo(1.65, 2);
  // Four fifths of the way to the hand with each step.
  expect(1200 - drawn().x).toBeCloseTo(7.5, 1);
});

test('Zibbo leans away from what is drawn, and stays as he is where there is nothing', () => {
  const angles = { want: 150, base: 150, from: 150 };
  const tip = { x: 200, y: 200 };
  expect(guideAngle(tip, [[200, 200]], angles, 18)).toBe(150);
  // Up and to the right of the tip, where he usually stands.
  const there = along(20, (share) => [205 + share * 60, 195 - share * 40]);
  const turn = (guideAngle(tip, there, angles, 18) * Math.PI) / 180;
  const body = { x: tip.x - 18 * Math.cos(turn), y: tip.y - 18 * Math.sin(turn) };
  // At 150 degrees he would stand about 3 pixels from this line.
  expect(Math.min(...there.map(([x, y]) => Math.hypot(x - body.x, y - body.y)))).toBeGreaterThan(20);
});

test('a drop is at its highest half way', () => {
  // Frame 5 of 0 to 10: 100 - 60 * 4 * 0.25 = 40.
  const { transform } = dropletFrames({ x: 0, y: 100 }, { x: 50, y: 100 }, 60)[5]!;
  expect(transform).toMatch(/^translate\(25\.0px, 40\.0px\) rotate\(0\.00rad\)/);
});
