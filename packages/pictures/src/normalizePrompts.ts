/*
 * Turns loosely given points, labels and a box into a selection that fits a picture of the given
 * size, or throws a Refusal worded for whoever gave them. Points are checked in pairs with their
 * labels; the box goes to boxIn, which sorts its corners and cuts it to the picture. A point
 * outside is refused, while a box that overlaps only partly is kept.
 */
import type { SelectionPrompts } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

const mostPoints = 16;

/**
 * Number.isFinite matters here: NaN would slip through the range checks below, as each comparison
 * with it is false.
 */
const areNumbers = (value: unknown, count: number): value is number[] =>
  Array.isArray(value) && value.length === count && value.every((one) => Number.isFinite(one));

/** Marks as a page or an agent gives them, checked against the picture that they are on. */
export function normalizePrompts(given: Partial<SelectionPrompts>, { height, width }: Size): SelectionPrompts {
  const points = Array.isArray(given.points) ? given.points : [];
  const labels = Array.isArray(given.labels) ? given.labels : [];
  const box = given.box ?? null;
  const size = `${width}×${height} px`;
  if (points.length === 0 && !box) throw new Refusal('Give a box around the object, or at least one point on it.');
  if (points.length !== labels.length)
    throw new Refusal("Give one label for each point: 1 to keep what it's on, 0 to leave it out.");
  if (points.length > mostPoints) throw new Refusal(`Use at most ${mostPoints} points.`);
  for (const [at, point] of points.entries()) {
    if (!areNumbers(point, 2)) throw new Refusal(`Point ${at + 1} is not [x, y].`);
    if (labels[at] !== 0 && labels[at] !== 1) throw new Refusal(`Point ${at + 1}'s label is not 0 or 1.`);
    const [x, y] = point;
    // Width and height themselves are outside: in a picture 100 wide, x = 99.5 passes and 100 does
    // not.
    if (x < 0 || y < 0 || x >= width || y >= height)
      throw new Refusal(`Point ${at + 1} (${x}, ${y}) is outside the picture, which is ${size}.`);
  }
  // Beside a box, points that only leave out are enough.
  if (!box && !labels.includes(1)) throw new Refusal('Put at least one keep point (label 1) on the object.');
  return { points, labels, box: box && boxIn(box, { width, height }) };
}

function boxIn(box: unknown, { height, width }: Size): NonNullable<SelectionPrompts['box']> {
  if (!areNumbers(box, 4))
    throw new Refusal("A box is four numbers: [left, top, right, bottom] in the picture's pixels.");
  const [x, y, otherX, otherY] = box as [number, number, number, number];
  if (x === otherX || y === otherY) throw new Refusal('The box has no area. Give its two opposite corners.');
  // Corners may come in any order: in a 50×50 picture, [80, 60, 20, 10] comes back as [20, 10, 50,
  // 50].
  const [left, right] = [Math.min(x, otherX), Math.max(x, otherX)];
  const [top, bottom] = [Math.min(y, otherY), Math.max(y, otherY)];
  // A box that merely touches an edge is refused too, or the cut below would leave it without
  // width or height.
  if (right <= 0 || bottom <= 0 || left >= width || top >= height)
    throw new Refusal(`The box is outside the picture, which is ${width}×${height} px.`);
  return [Math.max(0, left), Math.max(0, top), Math.min(width, right), Math.min(height, bottom)];
}
