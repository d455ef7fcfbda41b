import type { PictureMask } from '@vantora/studio-contracts/media/pictureSelection.ts';

type Corner = readonly [x: number, y: number];

/** Right, down, left, up: the step, and the pixels ahead at the left and at the right of it. */
const ways = [
  { step: [1, 0], left: [0, -1], right: [0, 0] },
  { step: [0, 1], left: [0, 0], right: [-1, 0] },
  { step: [-1, 0], left: [-1, 0], right: [-1, -1] },
  { step: [0, -1], left: [-1, -1], right: [0, -1] },
] as const;

/** What leaves a straight line by less is drawn as one. Pixels of the mask. */
const SLACK = 0.7;
/** Ways around that are shorter than this share of the mask's sides are specks. */
const SPECK = 0.02;

/** The edges of what a mask keeps, as the path of an SVG in the mask's pixels; holes run the other way round. */
export function outlineOf({ alpha, width, height }: PictureMask): string {
  const isIn = (x: number, y: number) => x >= 0 && y >= 0 && x < width && y < height && alpha[y * width + x]! >= 128;
  const walked = new Uint8Array(width * height);
  const paths: string[] = [];
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      if (walked[y * width + x] || !isIn(x, y) || isIn(x, y - 1)) continue;
      const around = walk(x, y);
      if (around.length >= SPECK * (width + height)) paths.push(`M${straighten(around).map(write).join('L')}Z`);
    }
  }
  return paths.join('');

  /** What is kept stays at the right hand. */
  function walk(startX: number, startY: number): Corner[] {
    const corners: Corner[] = [];
    let [x, y, way] = [startX, startY, 0];
    do {
      const { step } = ways[way]!;
      if (way === 0) walked[y * width + x] = 1;
      corners.push([x + step[0] / 2, y + step[1] / 2]);
      x += step[0];
      y += step[1];
      // At the corner it has come to.
      const next = [way + 3, way, way + 1].map((one) => one % 4);
      const { left, right } = ways[way]!;
      way = isIn(x + left[0], y + left[1]) ? next[0]! : isIn(x + right[0], y + right[1]) ? next[1]! : next[2]!;
    } while (x !== startX || y !== startY || way !== 0);
    return corners;
  }
}

const write = ([x, y]: Corner) => `${Math.round(x * 10) / 10} ${Math.round(y * 10) / 10}`;

/** Leaves out the corners that the eye does not miss. */
function straighten(corners: readonly Corner[]): Corner[] {
  const kept = new Uint8Array(corners.length);
  const spans: [number, number][] = [[0, corners.length - 1]];
  kept[0] = 1;
  while (spans.length > 0) {
    const [first, last] = spans.pop()!;
    kept[last] = 1;
    const [[ax, ay], [bx, by]] = [corners[first]!, corners[last]!];
    const length = Math.hypot(bx - ax, by - ay);
    let [farthest, most] = [-1, SLACK];
    for (let at = first + 1; at < last; at += 1) {
      const [x, y] = corners[at]!;
      const off =
        length < 1 ? Math.hypot(x - ax, y - ay) : Math.abs((bx - ax) * (ay - y) - (ax - x) * (by - ay)) / length;
      if (off > most) [farthest, most] = [at, off];
    }
    if (farthest > 0) spans.push([first, farthest], [farthest, last]);
  }
  return corners.filter((_, at) => kept[at]);
}
