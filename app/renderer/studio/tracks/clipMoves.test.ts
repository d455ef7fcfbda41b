import { expect, test } from 'vitest';
import { clips } from './clips.testkit.ts';
import { nearestFreeDelta, planMoves, rowAtPointer } from './clipMoves.ts';
import { rowsOf } from './trackRows.ts';

test.each([
  { why: 'a free place is taken as it is', aim: 2.5, lands: 2.5 },
  { why: 'a clip that would run into the next one stops before it', aim: 4.5, lands: 3 },
  { why: 'the film begins at 0', aim: -3, lands: 2 },
  { why: 'behind the last clip there is always room', aim: 7.5, lands: 8 },
])('$why', ({ aim, lands }) => {
  const [moved, ...standing] = clips(['a', 0, 20, 22], ['b', 0, 0, 2], ['c', 0, 5, 8]);
  expect(20 + nearestFreeDelta([moved!], standing, aim - 20)).toBe(lands);
});

test('of two places equally near the later one wins; several clips keep their distances', () => {
  const [moved, other] = clips(['a', 0, 10, 12], ['b', 0, 4, 6]);
  expect(10 + nearestFreeDelta([moved!], [other!], -6)).toBe(6);
  const [one, two, ...standing] = clips(['a', 0, 10, 12], ['b', 1, 11, 13], ['c', 0, 4, 6], ['d', 1, 0, 2]);
  // "b" would be free at 3, but "a" only lands behind "c".
  expect(nearestFreeDelta([one!, two!], standing, -8)).toBe(-8);
  expect(nearestFreeDelta([one!, two!], standing, -7)).toBe(-8);
});

const film = clips(['title', 1, 0, 4], ['scene', 0, 0, 4], ['late', 0, 6, 8], ['music', 2, 0, 8]);
const tracksAfter = (dragged: string, insertRow: number, elements = film) => {
  const clip = elements.find(({ id }) => id === dragged)!;
  const target = { row: clip.track, insertRow };
  const moves = planMoves({ dragged: clip, moving: [clip], delta: 0, target, elements, rows: rowsOf(elements) });
  return moves && Object.fromEntries(moves.map(({ element, updates }) => [element.id, updates.track]));
};

test.each([
  { why: 'a new row on top takes no number that a sound has', insertRow: 0, tracks: { late: 3 } },
  { why: 'between two rows the upper one makes room', insertRow: 1, tracks: { late: 1, title: 3 } },
])('$why', ({ insertRow, tracks }) => {
  expect(tracksAfter('late', insertRow)).toEqual(tracks);
});

test('a locked clip never makes room', () => {
  const locked = film.map((clip) => (clip.id === 'title' ? { ...clip, timelineLocked: true as const } : clip));
  expect(tracksAfter('late', 1, locked)).toBeNull();
});

test('pictures stay among pictures, and a clip alone on its row opens none beside it', () => {
  const rows = rowsOf(film);
  const [title, , late, music] = film;
  expect(rowAtPointer(late!, 2.5, rows)).toEqual({ row: 1, insertRow: 2 });
  expect(rowAtPointer(music!, 0.5, rows)).toMatchObject({ row: 2 });
  expect(rowAtPointer(title!, -0.4, rows)).toEqual({ row: 0, insertRow: null });
});
