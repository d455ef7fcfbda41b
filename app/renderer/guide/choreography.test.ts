/*
 * Checks the planner and the flight as pure functions, with a unit of 1 and fixed bounds so that
 * results can be worked out by hand. The cases cover visiting order and unbroken ways, the limits
 * on rest and typing time, and the exact end of a flight.
 */
import { expect, test } from 'vitest';
import { type Act, actDuration, pathAt, planChoreography } from './choreography.ts';
import { flightPose } from './flight.ts';

const bounds = { left: 0, top: 0, width: 1000, height: 600 };
const act = (x: number, more: Partial<Act> = {}): Act => ({
  kind: 'recoloured',
  touch: { x, y: 300 },
  end: { x, y: 300 },
  chars: 0,
  ...more,
});

test('the nearest thing is visited first, and each way begins where the last one has ended', () => {
  const start = { x: 0, y: 300 };
  const acts = [act(900), act(100, { kind: 'moved', end: { x: 500, y: 300 } }), act(450, { kind: 'removed' })];
  const plan = planChoreography(acts, start, { unit: 1, bounds });
  // From 0 the act at 100 is nearest; it ends at 500, from where 450 is nearer than 900.
  expect(plan.acts.map(({ input }) => input)).toEqual([1, 2, 0]);
  expect(pathAt(plan, 0)).toEqual(start);
  for (const { input, tTouch } of plan.acts) expect(pathAt(plan, tTouch).x).toBeCloseTo(acts[input]!.touch.x);
  for (const [place, { t0, from }] of plan.segments.entries()) if (place > 0) expect(pathAt(plan, t0)).toEqual(from);
  expect(pathAt(plan, plan.total)).toEqual(plan.rest);
  expect(plan.rest.x).toBeLessThanOrEqual(890);
});

test('without acts he only comes to rest; words are typed no longer than a person waits', () => {
  const plan = planChoreography([], { x: -50, y: 2000 }, { unit: 1, bounds });
  // Both sides are clamped: -50 + 44 is raised to 40, and 2048 is lowered to 600 - 50.
  expect(plan.rest).toEqual({ x: 40, y: 550 });
  expect([0, 12, 5000].map((chars) => actDuration({ kind: 'retexted', chars }, 460, 230))).toEqual([
    260,
    expect.closeTo(353, 0),
    1100,
  ]);
});

test('a flight ends exactly where it was sent, looking as it should', () => {
  const [from, to] = [
    { point: { x: 10, y: 10 }, angle: 170 },
    { point: { x: 400, y: 90 }, angle: -135 },
  ];
  // A way of no length must not divide by zero.
  expect(flightPose(from, from, 0.5).point).toEqual(from.point);
  const end = flightPose(from, to, 1);
  expect([end.point.x, end.point.y, ((end.angle % 360) + 360) % 360]).toEqual([400, expect.closeTo(90), 225]);
});
