/*
 * Collects the edges of two clips and the playhead as targets, then checks where a clip of one
 * second lands near them and which line is drawn.
 */
import { expect, test } from 'vitest';
import { clips } from './clips.testkit.ts';
import { collectSnapTargets, snapClipStart } from './snapping.ts';

const targets = collectSnapTargets(
  clips(['a', 0, 1, 3], ['b', 0, 5, 8], ['moved', 0, 3.5, 4.5]),
  new Set(['moved']),
  3,
);

test.each([
  { why: 'the start jumps onto a near edge', start: 3.05, lands: 3, line: 3 },
  { why: 'so does the end', start: 3.96, lands: 4, line: 5 },
  { why: 'what is far stays', start: 3.5, lands: 3.5, line: null },
  { why: 'closer in, the reach is shorter', start: 3.05, scale: 400, lands: 3.05, line: null },
])('$why', ({ start, scale = 100, lands, line }) => {
  expect(snapClipStart(start, 1, targets, scale)).toEqual({ start: lands, snapTime: line });
});

test('an edge and the playhead on the same millisecond are one target', () => {
  expect(targets.filter(({ time }) => time === 3)).toEqual([{ time: 3, type: 'playhead' }]);
});

test('a beat within a frame of an edge draws nothing', () => {
  const near = collectSnapTargets(clips(['song', 0, 0, 9]), new Set(), null, () => [0.01, 0.5]);
  expect(near.map(({ time }) => time)).toEqual([0, 0.5, 9]);
});
