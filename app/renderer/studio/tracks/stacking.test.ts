import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { expect, test } from 'vitest';
import { clips } from './clips.testkit.ts';
import { stackingAfterMove } from './stacking.ts';

/** Names from back to front. */
function order(elements: readonly TimelineElement[], changes: { key: string; zIndex: number }[] = []): string {
  const zOf = (clip: TimelineElement) => changes.find(({ key }) => key === clip.key)?.zIndex ?? clip.zIndex;
  return elements
    .map((clip, place) => ({ id: clip.id, z: zOf(clip), place }))
    .filter(({ id }) => id !== 'music')
    .toSorted((one, other) => one.z - other.z || one.place - other.place)
    .map(({ id }) => id)
    .join(' ');
}

const film = clips(['ground', 0, 0, 9], ['photo', 1, 0, 9], ['card', 2, 0, 9], ['title', 3, 0, 9], ['music', 4, 0, 9]);

test.each([
  { why: 'up over one row', move: 'photo', row: 0.5, after: 'ground card photo title' },
  { why: 'up to the front', move: 'ground', row: -0.5, after: 'photo card title ground' },
  { why: 'down to the back', move: 'title', row: 3.5, after: 'title ground photo card' },
  { why: 'back to its own row', move: 'card', row: 1, after: 'ground photo card title' },
])('$why a clip changes places with what it passes, and with nothing else', ({ move, row, after }) => {
  const moved = film.find(({ id }) => id === move)!;
  const target = Number.isInteger(row) ? { row, insertRow: null } : { row: moved.track, insertRow: row + 0.5 };
  expect(order(film, stackingAfterMove(film, moved, { start: 0, target }))).toBe(after);
});

test('what is on at another time keeps its place, and no z-index falls', () => {
  const apart = clips(['early', 0, 0, 2], ['late', 1, 5, 9], ['front', 2, 0, 9, { zIndex: 4 }]);
  const early = apart[0]!;
  expect(stackingAfterMove(apart, early, { start: 0, target: { row: 1, insertRow: 1 } })).toEqual([]);
  expect(stackingAfterMove(apart, early, { start: 0, target: { row: 2, insertRow: 0 } })).toEqual([
    { key: 'early', zIndex: 5 },
  ]);
  expect(stackingAfterMove(apart, apart[2]!, { start: 0, target: { row: 0, insertRow: 3 } })).toEqual([
    { key: 'early', zIndex: 5 },
    { key: 'late', zIndex: 5 },
  ]);
});
