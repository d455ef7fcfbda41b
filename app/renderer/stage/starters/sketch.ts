import type { Size } from '@vantora/studio-contracts/units.ts';

type Point = readonly [x: number, y: number];
const said = (point: Point) => point.map((value) => Number(value.toFixed(2))).join(' ');

/** Up to four cards, each a little turned, below the middle of a picture: in a row, on a tall one in a column, four two by two. */
export function starterCells({ width, height }: Size, count: number) {
  const columns = count === 4 ? 2 : width < height ? 1 : Math.max(1, count);
  const rows = Math.max(1, Math.ceil(count / columns));
  const gap = Math.max(10, width * 0.03);
  const share = (room: number, among: number) => (room + gap) / among - gap;
  const w = Math.min(share(width * 0.86, columns), share(height * 0.52, rows) * (16 / 9));
  const h = (w * 9) / 16;
  const cells = [-1.4, 1, 0.8, -1.1].slice(0, count).map((turn, at) => ({
    x: (width + gap) / 2 + ((at % columns) - columns / 2) * (w + gap),
    y: height * 0.64 + gap / 2 + (Math.floor(at / columns) - rows / 2) * (h + gap),
    w,
    h,
    turn,
  }));
  return { cells, gap, pen: Math.max(1.25, width / 480) };
}

/** A box as a hand draws it: four strokes, a little bowed, that overshoot the corners; and the shape within them. */
export function sketchOutline(w: number, h: number, gap: number) {
  const overshoot = Math.max(2, Math.min(4, gap * 0.3));
  const corners: Point[] = [
    [0, 0],
    [w, 0],
    [w, h],
    [0, h],
  ];
  const sides = corners.map((from, side) => {
    const to = corners[(side + 1) % 4]!;
    const length = Math.hypot(to[0] - from[0], to[1] - from[1]);
    const [ux, uy] = [(to[0] - from[0]) / length, (to[1] - from[1]) / length];
    const bow = Math.min(1.1, length * 0.006) * (side % 2 ? -1 : 1);
    const control = said([(from[0] + to[0]) / 2 + uy * bow * 2, (from[1] + to[1]) / 2 - ux * bow * 2]);
    const [start, end] = [
      said([from[0] - ux * 1.5, from[1] - uy * 1.5]),
      said([to[0] + ux * overshoot, to[1] + uy * overshoot]),
    ];
    return { stroke: `M${start}Q${control} ${end}`, edge: `Q${control} ${said(to)}` };
  });
  return { sides: sides.map(({ stroke }) => stroke), clip: `M0 0${sides.map(({ edge }) => edge).join('')}Z` };
}

/** A broad brush that goes over a card in four strokes, there and back. */
export function brushPath(w: number, h: number) {
  const strokes = [0, 1, 2, 3].map((row) => {
    const way = row % 2 ? -1 : 1;
    const y = (h * (row + 0.5)) / 4 - 1.5 * way;
    const [from, to] = way > 0 ? [-4, w + 4] : [w + 4, -4];
    return `${row === 0 ? 'M' : 'L'}${said([from, y])}Q${said([w / 2, y + 3 * way])} ${said([to, y])}`;
  });
  const band = (h / 4) * 1.55;
  const bristles = [
    [0, 0.72],
    [-0.27, 0.5],
    [0.27, 0.56],
  ].map(([dy, width]) => ({ dy: dy! * band, width: width! * band }));
  return { d: strokes.join(''), band, bristles };
}
