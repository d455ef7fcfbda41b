/*
 * Tries selecting and removing on a small drawn picture, with simple functions in place of the
 * model. Selections run from `choose` through `refineEdge` and are then probed at a few named
 * spots, so the tests tell which things were taken and not how exact the outline is. Removal is
 * judged by whether the stripes continue where the square stood.
 */
import { expect, test } from 'vitest';
import { planeOf, type Rgb } from './raster.ts';
import { refineEdge } from './refineEdge.ts';
import { removeThing } from './removeThing.ts';
import { createSelections, type Wanted } from './selections.ts';
import type { FindSubject } from './subjectModel.ts';

const [width, height] = [240, 160];

/** Two things stand on stripes: a red disc with a blue dot on it, and a red square. */
function draw(): Rgb {
  const data = new Uint8Array(width * height * 3);
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [at % width, Math.floor(at / width)];
    const fromDisc = Math.hypot(x - 70, y - 80);
    const isSquare = x > 170 && x < 210 && y > 60 && y < 100;
    const stripe = x % 16 < 8 ? [40, 160, 60] : [60, 190, 80];
    // The dot is asked for first, since its pixels also lie within the disc's radius.
    data.set(fromDisc < 10 ? [20, 30, 220] : fromDisc < 40 || isSquare ? [220, 30, 30] : stripe, at * 3);
  }
  return { width, height, data };
}
const picture = draw();

/** Sees whatever is not green, as far as it is shown. */
const find: FindSubject = async ({ data }, part) => {
  const seen = planeOf(part);
  for (let y = 0; y < part.height; y++)
    for (let x = 0; x < part.width; x++) {
      const at = ((part.top + y) * width + part.left + x) * 3;
      // The things have a green of 30, the stripes 160 or 190.
      seen.data[y * part.width + x] = data[at + 1]! < 100 ? 1 : 0;
    }
  return seen;
};

const click = (...points: [number, number, 0 | 1][]): Exclude<Wanted, 'subject'> => ({
  points: points.map(([x, y]) => [x, y]),
  labels: points.map(([, , label]) => label),
  box: null,
  pick: 0,
});
const spots = { disc: [45, 80], dot: [70, 80], square: [190, 80], ground: [130, 20] } as const;

// `on` names exactly the spots that are selected, in the order of `spots`, since the names are
// compared as a list. For the smaller pick on the dot, the closer look trims less than a tenth off
// the disc and does not count as a new size. The colours then decide: dot and disc differ by 200 +
// 0 + 190 = 390, far above the widest tolerance of 120.
test.each<{ why: string; wanted: Wanted; on: (keyof typeof spots)[] }>([
  { why: 'the subject is all that stands there', wanted: 'subject', on: ['disc', 'dot', 'square'] },
  { why: 'a click takes the one thing under it', wanted: click([45, 80, 1]), on: ['disc', 'dot'] },
  { why: 'a second click adds', wanted: click([45, 80, 1], [190, 80, 1]), on: ['disc', 'dot', 'square'] },
  { why: 'a click that leaves out follows the colours', wanted: click([45, 80, 1], [70, 80, 0]), on: ['disc'] },
  { why: 'the next size of a click is a part', wanted: { ...click([70, 80, 1]), pick: 1 }, on: ['dot'] },
  { why: 'a box takes what stands in it', wanted: { ...click(), box: [160, 50, 220, 110] }, on: ['square'] },
  { why: 'the ground can be had too', wanted: click([130, 20, 1]), on: ['ground'] },
])('$why', async ({ on, wanted }) => {
  // The picture serves as its own small version, so places need no scaling.
  const selections = createSelections({ picture, small: picture }, find);
  const mask = refineEdge(picture, picture, await selections.choose(wanted));
  const found = Object.entries(spots).filter(([, [x, y]]) => mask[y * width + x]! > 200);
  expect(found.map(([name]) => name)).toEqual(on);
});

test('a closer look that cuts through what it sees does not count', async () => {
  const looks: FindSubject = async (_, part) => {
    const seen = planeOf(part);
    const isWhole = part.width === width;
    for (let y = 0; y < part.height; y++)
      for (let x = 0; x < part.width; x++) {
        // Seen whole, the disc covers columns 41 to 99, small enough for a closer look, which
        // starts at column 32. That look adds a strip of 20 columns touching the part's edge, so
        // it is dropped. Column 35 would be 1 had the strip been kept.
        const isDisc = Math.hypot(part.left + x - 70, part.top + y - 80) < 30;
        seen.data[y * part.width + x] = isDisc || (!isWhole && x < 20) ? 1 : 0;
      }
    return seen;
  };
  const { data } = await createSelections({ picture, small: picture }, looks).choose('subject');
  expect([data[80 * width + 70], data[80 * width + 35]]).toEqual([1, 0]);
});

test('what is taken off leaves the pattern behind it', async () => {
  const alpha = new Uint8Array(width * height);
  for (let at = 0; at < alpha.length; at++) alpha[at] = at % width > 165 && at % width < 215 ? 255 : 0;
  for (let at = 0; at < alpha.length; at++) if (Math.abs(Math.floor(at / width) - 80) > 25) alpha[at] = 0;
  // The mask reaches a few pixels beyond the square. The part looked at starts at column 166 - 56
  // = 110, just right of the disc, so only ground can fill the hole.
  const filled = await removeThing(picture, { width, height, alpha, area: 1 }, { dilate: 2, workSize: 512 });
  let wrong = 0;
  // The two greens lie 30 apart, so a stripe in the wrong place exceeds the allowance of 8 and
  // counts as wrong.
  for (let y = 60; y < 100; y++)
    for (let x = 170; x < 210; x++)
      if (Math.abs(filled.data[(y * width + x) * 3 + 1]! - (x % 16 < 8 ? 160 : 190)) > 8) wrong++;
  expect(wrong / 1600).toBeLessThan(0.1);
  expect(filled.data.slice(0, 3)).toEqual(picture.data.slice(0, 3));
});
