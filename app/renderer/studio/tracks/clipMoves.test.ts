/*
 * Pins down how a drag becomes edits: first the free or exchanged place in time, then the row
 * under the pointer, then the track numbers and starts to write. Clips are given as id, track
 * number, start and end. The planning tests feed the same elements to `rowsOf` and the planner,
 * since rows and clips must describe one state.
 */
import { expect, test } from 'vitest';
import { clips } from './clips.testkit.ts';
import { nearestFreeDelta, passNeighbours, planMoves, rowAtPointer } from './clipMoves.ts';
import { rowsOf } from './trackRows.ts';
import { hasChanged, trimClip } from './trims.ts';

test.each([
  { why: 'a free place is taken as it is', aim: 2.5, lands: 2.5 },
  { why: 'a clip that would run into the next one stops before it', aim: 4.5, lands: 3 },
  { why: 'the film begins at 0', aim: -3, lands: 2 },
  { why: 'behind the last clip there is always room', aim: 7.5, lands: 8 },
])('$why', ({ aim, lands }) => {
  // The starts barred to "a" lie between -2 and 2 and between 3 and 8. From 4.5 the end at 3 is
  // nearer than 8; from -3, held at 0, only 2 is left, as -2 lies before the film.
  const [moved, ...standing] = clips(['a', 0, 20, 22], ['b', 0, 0, 2], ['c', 0, 5, 8]);
  expect(20 + nearestFreeDelta([moved!], standing, aim - 20)).toBe(lands);
});

test('of two places equally near the later one wins; several clips keep their distances', () => {
  const [moved, other] = clips(['a', 0, 10, 12], ['b', 0, 4, 6]);
  expect(10 + nearestFreeDelta([moved!], [other!], -6)).toBe(6);
  const [one, two, ...standing] = clips(['a', 0, 10, 12], ['b', 1, 11, 13], ['c', 0, 4, 6], ['d', 1, 0, 2]);
  // "b" would be free at 3, but "a" only lands behind "c".
  expect(nearestFreeDelta([one!, two!], standing, -8)).toBe(-8);
  // Barred deltas are -8 to -4 for "a" and -13 to -9 for "b". -7 lies in the first, 1 from -8 and
  // 3 from -4.
  expect(nearestFreeDelta([one!, two!], standing, -7)).toBe(-8);
});

test.each([
  { why: 'over the middle of its neighbour it changes places with it', drag: 'a', to: 2.1, starts: { a: 4, b: 0 } },
  { why: 'back over it as well', drag: 'b', to: 0.9, starts: { a: 4, b: 0 } },
  { why: 'over two of them, which keep the space between them', drag: 'a', to: 7, starts: { a: 8, b: 0, c: 5 } },
  { why: 'not yet over a middle', drag: 'a', to: 1, starts: null },
  { why: 'in free space', drag: 'a', to: 12, starts: null },
])('a dragged clip $why', ({ drag, to, starts }) => {
  // The middles of "b" and "c" are 5 and 9.5. Dragged to 2.1, "a" ends at 5.1 and passes "b": it
  // moves by 7 - 3 = 4, and "b" by 0 - 3 = -3.
  const all = clips(['a', 0, 0, 3], ['b', 0, 3, 7], ['c', 0, 8, 11]);
  const clip = all.find(({ id }) => id === drag)!;
  const passing = passNeighbours(
    clip,
    to,
    [clip],
    all.filter((other) => other !== clip),
  );
  expect(passing && { [drag]: clip.start + passing.delta, ...Object.fromEntries(passing.starts) }).toEqual(starts);
});

test('a clip that comes from another row lies on none there', () => {
  const [[moved], standing] = [clips(['a', 0, 2, 5]), clips(['b', 0, 1, 4])];
  expect(nearestFreeDelta([moved!], standing, 0)).toBe(0);
  // Entering the row lifts the leave to keep an overlap: "a" must go to 4, since ending at 1 would
  // mean starting at -2.
  expect(nearestFreeDelta([moved!], standing, 0, { entersRow: 0 })).toBe(2);
});

/**
 * Picture rows count from the top but their numbers from the bottom: "title", number 1, is row 0,
 * and "scene" and "late" share row 1.
 */
const film = clips(['title', 1, 0, 4], ['scene', 0, 0, 4], ['late', 0, 6, 8], ['music', 2, 0, 8]);
const tracksAfter = (dragged: string, insertRow: number, elements = film) => {
  const clip = elements.find(({ id }) => id === dragged)!;
  const target = { row: clip.track, insertRow };
  const moves = planMoves({ dragged: clip, moving: [clip], delta: 0, target, elements, rows: rowsOf(elements) });
  return moves && Object.fromEntries(moves.map(({ element, updates }) => [element.id, updates.track]));
};

// On top the next number is 2, which "music" has, so 3 is taken. Above row 1 "late" gets 1, and
// "title" has to skip 2 as well.
test.each([
  { why: 'a new row on top takes no number that a sound has', insertRow: 0, tracks: { late: 3 } },
  { why: 'between two rows the upper one makes room', insertRow: 1, tracks: { late: 1, title: 3 } },
])('$why', ({ insertRow, tracks }) => {
  expect(tracksAfter('late', insertRow)).toEqual(tracks);
});

test('a clip that was cut between two milliseconds and is put back where it was has not moved', () => {
  // 3.3164 rounds to 3.316, and a difference of 0.0004 is below the 0.002 that counts as the same
  // time.
  const elements = clips(['half', 0, 3.3164, 5]);
  const [half] = elements;
  const target = { row: 0, insertRow: null };
  const plan = { dragged: half!, moving: elements, target, elements, rows: rowsOf(elements) };
  expect(planMoves({ ...plan, delta: 0 })).toEqual([]);
  expect(planMoves({ ...plan, delta: 0.01 })).toHaveLength(1);
  expect(hasChanged(trimClip(half!, 'end', 0, elements))).toBe(false);
  expect(hasChanged(trimClip(half!, 'end', 0.01, elements))).toBe(true);
});

test('a locked clip never makes room', () => {
  const locked = film.map((clip) => (clip.id === 'title' ? { ...clip, timelineLocked: true as const } : clip));
  // Opening above row 1 would renumber "title", so the whole plan is given up.
  expect(tracksAfter('late', 1, locked)).toBeNull();
});

test('pictures stay among pictures, and a clip alone on its row opens none beside it', () => {
  const rows = rowsOf(film);
  const [title, , late, music] = film;
  expect(rowAtPointer(late!, 2.5, rows)).toEqual({ row: 1, insertRow: 2 });
  expect(rowAtPointer(music!, 0.5, rows)).toMatchObject({ row: 2 });
  expect(rowAtPointer(title!, -0.4, rows)).toEqual({ row: 0, insertRow: null });
});
