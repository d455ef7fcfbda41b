/*
 * Checks which clips a stroke is taken to be about, and that a stored stroke follows its row into
 * a changed layout. Both use real layouts from layOutTracks, so the expected pixels depend on its
 * row heights and gaps.
 */
import { expect, test } from 'vitest';
import { clips } from '../../studio/tracks/clips.testkit.ts';
import { layOutTracks } from '../../studio/tracks/rowGeometry.ts';
import { rowOfStroke, strokeOnRows, type TimelineStroke } from './timelineStroke.ts';

/**
 * A clip for which selectorOf finds nothing is left out of the label.
 */
const named = { domId: undefined, selector: 'p' };
// Two rows of 26 pixels with 3 between them: the title's above the card's.
const layout = layOutTracks(
  clips(['title', 1, 2, 4, named], ['card', 0, 0, 5, named], ['end', 0, 11, 12, named]),
  new Set<string>(),
  new Map(),
);
/**
 * Four corners are enough: a line is tested by its points, not by the stretches between them.
 */
const box = (from: number, top: number, to: number, bottom: number): TimelineStroke => [
  { t: from, y: top },
  { t: to, y: top },
  { t: to, y: bottom },
  { t: from, y: bottom },
];

test.each([
  { why: 'a loop is about what lies in it', points: box(1.5, -4, 4.5, 27), loop: true, label: 'title' },
  { why: 'a line is about all that it goes over', points: box(3, 10, 3.5, 40), loop: false, label: 'title, card' },
  { why: 'a loop within a clip is about that', points: box(0.2, 32, 0.8, 50), loop: true, label: 'card' },
  { why: 'beside the clips it is about the time', points: box(6, 5, 12, 15), loop: true, label: '0:06.0 to 0:10.0' },
])('$why', ({ label, loop, points }) => {
  expect(rowOfStroke(points, loop, layout, 10).label).toBe(label);
});

// The card's row moves from 29 to 58 pixels, so 34, which is 5 below its top, becomes 63.
test('a line stays on its row when another one opens above that', () => {
  const { stroke } = rowOfStroke(box(1, 34, 2, 44), false, layout, 10);
  const row = (name: string, track: number) => [name, track, 0, 5, named] as const;
  const later = layOutTracks(
    clips([...row('new', 2)], [...row('title', 1)], [...row('card', 0)]),
    new Set<string>(),
    new Map(),
  );
  expect(strokeOnRows(stroke!, layout)).toEqual(stroke!.points);
  expect(strokeOnRows(stroke!, later).map(({ y }) => y)).toEqual([63, 63, 73, 73]);
});
