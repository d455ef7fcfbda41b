/*
 * Checks which z-index changes stackingAfter asks for when one clip is moved or lengthened. Most
 * cases go through a helper that applies those changes and spells out the order from back to
 * front, so they hold whatever the exact numbers are. The last test pins the numbers themselves.
 */
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { expect, test } from 'vitest';
import { clips } from './clips.testkit.ts';
import { stackingAfter, type Placed } from './stacking.ts';

/** Names from back to front, once one of them has come to another row or time. */
function after(elements: readonly TimelineElement[], name: string, to: Partial<Placed>): string {
  const { start, duration, track: row } = elements.find(({ id }) => id === name)!;
  // The id doubles as the map key, so it has to equal what keyOf gives for the clip; otherwise the
  // move would be ignored.
  const changes = stackingAfter(elements, new Map([[name, { start, duration, row, ...to }]]));
  const zOf = (clip: TimelineElement) => changes.find(({ key }) => key === clip.key)?.zIndex ?? clip.zIndex;
  return elements
    .map((clip, place) => ({ id: clip.id, z: zOf(clip), place }))
    .filter(({ id }) => id !== 'music')
    .toSorted((one, other) => one.z - other.z || one.place - other.place)
    .map(({ id }) => id)
    .join(' ');
}

const film = clips(['ground', 0, 0, 9], ['photo', 1, 0, 9], ['card', 2, 0, 9], ['title', 3, 0, 9], ['music', 4, 0, 9]);

// Rows count from the top: photo at 0.5 passes card on row 1 but stays under title on row 0.
test.each([
  { why: 'up over one row', move: 'photo', row: 0.5, order: 'ground card photo title' },
  { why: 'up to the front', move: 'ground', row: -0.5, order: 'photo card title ground' },
  { why: 'down to the back', move: 'title', row: 3.5, order: 'title ground photo card' },
  { why: 'back to its own row', move: 'card', row: 1, order: 'ground photo card title' },
])('$why a clip changes places with what it passes, and with nothing else', ({ move, row, order }) => {
  expect(after(film, move, { row })).toBe(order);
});

test('a title that is taken to a later picture, or grows over it, is seen in front of it', () => {
  const scenes = clips(['title', 1, 0, 2], ['photo', 0, 2, 6], ['behind', 0, 6, 9, { zIndex: -1 }]);
  // Both have z-index 0 and the title comes first in the page, so it needs 1 to be seen over the
  // photo.
  expect(after(scenes, 'title', { start: 3 })).toBe('behind photo title');
  expect(after(scenes, 'title', { duration: 4 })).toBe('behind photo title');
  // What it does not meet is no reason to change anything.
  expect(stackingAfter(scenes, new Map([['title', { start: 6, duration: 2, row: 0 }]]))).toEqual([]);
});

test('a clip that lay in front of all comes down just over what it covers, and nothing falls behind the film’s ground', () => {
  const layers = clips(['photo', 0, 0, 9], ['card', 1, 0, 9, { zIndex: 3 }], ['title', 2, 0, 9, { zIndex: 8 }]);
  const place = { start: 0, duration: 9 };
  // Title comes later in the page than photo, so photo's own 0 is enough to cover it; card at 3 is
  // then in front already.
  expect(stackingAfter(layers, new Map([['title', { ...place, row: 1.5 }]]))).toEqual([{ key: 'title', zIndex: 0 }]);
  // With nothing below it the title keeps its 8, so the two clips, both earlier in the page, need
  // 9 to cover it.
  expect(stackingAfter(layers, new Map([['title', { ...place, row: 2.5 }]]))).toEqual([
    { key: 'photo', zIndex: 9 },
    { key: 'card', zIndex: 9 },
  ]);
});
