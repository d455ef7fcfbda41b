import type { Box, Point, Size } from '@vantora/studio-contracts/units.ts';

export function turn({ x, y }: Point, degrees: number): Point {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

/** The upright box that holds a box turned about its middle. */
export function boxAround({ x, y, width, height }: Box, degrees: number): Box {
  const across = turn({ x: 1, y: 0 }, degrees);
  const [cos, sin] = [Math.abs(across.x), Math.abs(across.y)];
  const [wide, high] = [width * cos + height * sin, width * sin + height * cos];
  return { x: x + (width - wide) / 2, y: y + (height - high) / 2, width: wide, height: high };
}

/**
 * The box of a turned element before it was turned, about the same middle. `around` is the upright box that holds it,
 * `own` its size as the layout has it, which its parents may scale.
 */
export function uprightBox(around: Box, own: Size, degrees: number): Box {
  const reach = boxAround({ x: 0, y: 0, ...own }, degrees).width;
  const scale = reach > 0 ? around.width / reach : 1;
  const [width, height] = [own.width * scale, own.height * scale];
  return {
    x: around.x + (around.width - width) / 2,
    y: around.y + (around.height - height) / 2,
    width,
    height,
  };
}

/**
 * What a corner drawn by `by` makes of a turned box. The corner across stays where it is: `shift` is what the element has
 * to be moved by, as the layout itself keeps its upper left corner.
 */
export function sizeFromCorner(box: Box, degrees: number, side: Point, size: Size): { box: Box; shift: Point } {
  const grown = { x: (size.width - box.width) / 2, y: (size.height - box.height) / 2 };
  const middle = turn({ x: grown.x * side.x, y: grown.y * side.y }, degrees);
  return {
    box: { x: box.x + middle.x - grown.x, y: box.y + middle.y - grown.y, ...size },
    shift: { x: middle.x - grown.x, y: middle.y - grown.y },
  };
}

/** The upright box around several; null around none. */
export function boundsOf(boxes: readonly (Box | undefined)[]): Box | null {
  const all = boxes.filter((box) => box !== undefined);
  if (all.length === 0) return null;
  const [x, y] = [Math.min(...all.map((box) => box.x)), Math.min(...all.map((box) => box.y))];
  const right = Math.max(...all.map((box) => box.x + box.width));
  const bottom = Math.max(...all.map((box) => box.y + box.height));
  return { x, y, width: right - x, height: bottom - y };
}

export const isInside = ({ x, y }: Point, box: Box | null | undefined): boolean =>
  Boolean(box && x >= box.x && y >= box.y && x <= box.x + box.width && y <= box.y + box.height);

export const scaled = ({ x, y, width, height }: Box, by: number): Box => ({
  x: x * by,
  y: y * by,
  width: width * by,
  height: height * by,
});
