import type { Box, Point, Size } from '@vantora/studio-contracts/units.ts';

export function turn({ x, y }: Point, degrees: number): Point {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

/** The upright box that holds a box turned about its middle. */
export function boxAround(box: Box, degrees: number): Box {
  const { width, height } = box;
  const across = turn({ x: 1, y: 0 }, degrees);
  const [cos, sin] = [Math.abs(across.x), Math.abs(across.y)];
  return boxAbout(middleOf(box), {
    width: width * cos + height * sin,
    height: width * sin + height * cos,
  });
}

export const middleOf = ({ x, y, width, height }: Box): Point => ({ x: x + width / 2, y: y + height / 2 });

export const boxAbout = ({ x, y }: Point, { width, height }: Size): Box => ({
  x: x - width / 2,
  y: y - height / 2,
  width,
  height,
});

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
