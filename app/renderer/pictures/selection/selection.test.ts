/*
 * Checks the pure steps between a press on a picture and a drawn outline: edits to a selection,
 * masks laid over each other, the outline around a mask, and the pixel under a pointer. Masks are
 * written as rows of '#' and '.', so that inputs and results can be read as small pictures.
 */
import type { PictureMask } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { expect, test } from 'vitest';
import { pointOnPicture } from './pointOnPicture.ts';
import { composeMask } from './masks.ts';
import { outlineOf } from './outline.ts';
import { changeSelection, noSelection, type Selection, type SelectionEdit } from './selection.ts';

const after = (edits: SelectionEdit[], verb: 'cutOut' | 'removeBackground' = 'cutOut') =>
  edits.reduce<Selection>((selection, edit) => changeSelection(selection, edit, verb), noSelection);
const click = (x: number, mode: 'replace' | 'add' | 'subtract' = 'replace'): SelectionEdit => ({
  type: 'click',
  point: [x, 0],
  mode,
});
const cycle = (step: 1 | -1): SelectionEdit => ({ type: 'cycle', step });

test('clicks, boxes and steps say what is meant', () => {
  // `toBe`, as the very same object has to come back: there is nothing yet to take away from.
  expect(after([click(1, 'subtract')])).toBe(noSelection);
  expect(after([click(1), click(2, 'add'), click(3, 'subtract')]).prompts.labels).toEqual([1, 1, 0]);
  // (0 - 1 + 3) % 3 is 2; the added 3 keeps a step back from going below zero.
  expect(after([click(1), cycle(-1)]).pick).toBe(2);
  expect(after([click(1), cycle(1), cycle(1), cycle(1)]).pick).toBe(0);
  // The box sets `pick` back to 0, and the last step does nothing, since only a single click
  // without a box can be cycled.
  const boxed = after([click(1), cycle(1), { type: 'box', box: [0, 0, 9, 9] }, cycle(1)]);
  expect(boxed).toMatchObject({ pick: 0, prompts: { points: [[1, 0]], box: [0, 0, 9, 9] } });
  // Here clicks become signed extras and the box is ignored, so the prompts stay empty.
  const background = after([click(1), click(2, 'subtract'), { type: 'box', box: [0, 0, 9, 9] }], 'removeBackground');
  expect(background).toMatchObject({ prompts: { points: [], box: null }, extras: [{ sign: 1 }, { sign: -1 }] });
});

const drawn = (rows: string[]): PictureMask => {
  const alpha = Uint8Array.from(rows.join(''), (sign) => (sign === '#' ? 255 : 0));
  return { width: rows[0]!.length, height: rows.length, alpha, area: alpha.filter(Boolean).length };
};
/**
 * Uses the same threshold of 128 by which `composeMask` counts the area.
 */
const rowsOf = ({ alpha, width, height }: PictureMask) =>
  Array.from({ length: height }, (_, y) =>
    [...alpha.subarray(y * width, (y + 1) * width)].map((one) => (one >= 128 ? '#' : '.')).join(''),
  );

test('regions and strokes lie over each other in their order, at the size that is asked for', () => {
  const size = { width: 4, height: 2 };
  const mask = composeMask(
    size,
    { width: 8, height: 4 },
    {
      base: drawn(['#.']),
      extras: [
        { mask: drawn(['...#', '...#']), sign: 1 },
        { mask: drawn(['#...', '....']), sign: -1 },
      ],
      strokes: [
        { mode: 'keep', radius: 1, points: [[4.5, 0.5]] },
        { mode: 'erase', radius: 1, points: [[6.5, 2.5]] },
      ],
    },
  );
  // The base stretches to '##..' in both rows, and the extras make '.#.#' and '##.#'. Strokes are
  // halved from 8 × 4 to 4 × 2: the first fills the third pixel above, the second clears the
  // fourth below.
  expect(rowsOf(mask)).toEqual(['.###', '##..']);
  expect(mask.area).toBe(5);
});

test('an outline goes around what is kept and around its holes', () => {
  const ring = drawn(['........', '.######.', '.#....#.', '.#....#.', '.#....#.', '.#....#.', '.######.', '........']);
  const paths = outlineOf(ring).split('Z').filter(Boolean);
  expect(paths).toHaveLength(2);
  const xs = paths.map((path) =>
    path
      .slice(1)
      .split('L')
      .map((corner) => Number(corner.split(' ')[0])),
  );
  // Edges lie between pixels: the ring fills columns 1 to 6, so it ends at 7, and its hole runs
  // from 2 to 6.
  expect(xs.map((all) => [Math.min(...all), Math.max(...all)])).toEqual([
    [1, 7],
    [2, 6],
  ]);
});

// The picture is 200 × 100 in a square of 100. `contain` halves it and leaves 25 free above, so y
// = 10 misses; `cover` keeps its size and hides 50 at the left, so x = 0 is column 50.
test.each([
  { fit: 'fill', x: 50, y: 50, seen: [100, 50] },
  { fit: 'contain', x: 50, y: 50, seen: [100, 50] },
  { fit: 'contain', x: 50, y: 10, seen: null },
  { fit: 'cover', x: 0, y: 10, seen: [50, 10] },
  { fit: 'cover', position: '0% 50%', x: 0, y: 10, seen: [0, 10] },
  { fit: 'contain', position: '50% 0px', x: 50, y: 10, seen: [100, 20] },
  { fit: 'none', x: 50, y: 50, seen: [100, 50] },
  { fit: 'none', x: 0, y: 0, seen: [50, 0] },
])('a press at $x, $y on a square that shows a wide picture ($fit $position) means $seen', ({ seen, ...press }) => {
  const frame = { width: 100, height: 100 };
  expect(pointOnPicture({ ...press, frame }, { width: 200, height: 100 })).toEqual(seen);
});
