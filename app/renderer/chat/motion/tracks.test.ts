/*
 * Checks how tracks are read between and beyond their keys, how curves are solved, and that every
 * move ends at rest.
 */
import { MOTION_MOVES } from '@vantora/studio-contracts/runs/motionCard.ts';
import { expect, test } from 'vitest';
import { AT_REST, LOOP, moveTracks } from './moveTracks.ts';
import { cubicBezierEase, evaluateTrack, type Key, type Property } from './tracks.ts';

test('a track holds its ends, jumps at two keys of one time, and knows the stage’s values', () => {
  const keys: Key[] = [
    [1, 0],
    [2, 'far'],
    [2, 5],
    [3, 'unknown'],
  ];
  // At 1.5 the value is halfway to `far`; at 9 the unknown name yields the fallback 7.
  expect([0, 1.5, 2, 9].map((time) => evaluateTrack(keys, time, { far: 2 }, 7))).toEqual([0, 1, 5, 7]);
  expect(
    evaluateTrack(
      [
        [0, 1],
        [2, 4],
      ],
      1,
      {},
      0,
      true,
    ),
  ).toBeCloseTo(2);
});

test('a curve is found also where it is flat', () => {
  expect([-1, 0.3, 2].map(cubicBezierEase(0, 0, 1, 1)).map((part) => +part.toFixed(4))).toEqual([0, 0.3, 1]);
  // This curve is flat at its middle: the first Newton step from 0.499 leaps some 83 away, so
  // halving must find the answer.
  expect(cubicBezierEase(1, 0, 0, 1)(0.499)).toBeLessThan(0.5);
});

test.each(MOTION_MOVES)('%s leaves what comes in at rest', (move) => {
  // The outgoing text is left out, as it ends invisible.
  const ends = Object.entries(moveTracks(move, 'enter', ['First', 'boat'])).filter(
    ([target]) => !target.startsWith('ta'),
  );
  for (const [property, keys] of ends.flatMap(([, tracks]) => Object.entries(tracks)))
    expect(evaluateTrack(keys, LOOP, {}, Number.NaN)).toBe(AT_REST[property as Property]);
});
