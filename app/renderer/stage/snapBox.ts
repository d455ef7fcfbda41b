import type { Box, Point } from '@vantora/studio-contracts/units.ts';

/** Composition pixels: where the line is, and from where to where it reaches along the other axis. */
export interface SnapLine {
  axis: 'x' | 'y';
  at: number;
  from: number;
  to: number;
}

const sides = {
  x: { start: 'x', length: 'width' },
  y: { start: 'y', length: 'height' },
} as const;

const linesOf = (box: Box, axis: 'x' | 'y') => {
  const { start, length } = sides[axis];
  return [box[start], box[start] + box[length] / 2, box[start] + box[length]];
};

interface Snapping {
  others: readonly Box[];
  /** Pixels between the lines of the grid that lies over the picture. */
  grid?: number;
  reach: number;
  /** The box does not leave its place along this axis. */
  locked?: 'x' | 'y';
}

/**
 * Moves a box by as little as brings one of its edges or its middle into line with another box, or with the grid where no box is
 * as near. Where two pull equally hard to both sides, neither wins.
 */
export function snapBox(box: Box, snapping: Snapping): { by: Point; lines: SnapLine[] } {
  const [x, y] = (['x', 'y'] as const).map((axis) =>
    snapping.locked === axis ? undefined : nearest(box, axis, snapping),
  );
  const by = { x: x?.by ?? 0, y: y?.by ?? 0 };
  const moved = { ...box, x: box.x + by.x, y: box.y + by.y };
  return { by, lines: [...spans(moved, x?.pulls, 'x'), ...spans(moved, y?.pulls, 'y')] };
}

interface Pull {
  by: number;
  at: number;
  /** Missing for a line of the grid. */
  other?: Box;
}

function nearest(box: Box, axis: 'x' | 'y', { others, grid, reach }: Snapping) {
  const own = linesOf(box, axis);
  const boxes = others.flatMap((other) =>
    linesOf(other, axis).flatMap((at) => own.map((line): Pull => ({ by: at - line, at, other }))),
  );
  const lines = own.flatMap((line): Pull[] => {
    if (!grid) return [];
    const before = Math.floor(line / grid) * grid;
    return [before, before + grid].map((at) => ({ by: at - line, at }));
  });
  const leastOf = (pulls: readonly Pull[]) => Math.min(...pulls.map(({ by }) => Math.abs(by)));
  const pulls = leastOf(boxes) <= leastOf(lines) ? boxes : lines;
  const least = leastOf(pulls);
  if (least > reach) return undefined;
  const strongest = pulls.filter(({ by }) => Math.abs(by) === least);
  const [{ by }] = strongest as [Pull];
  return strongest.every((pull) => pull.by === by) ? { by, pulls: strongest } : undefined;
}

/** One line for each place, over the moved box and all that it is in line with there. */
function spans(moved: Box, pulls: readonly Pull[] = [], axis: 'x' | 'y'): SnapLine[] {
  const { start, length } = sides[axis === 'x' ? 'y' : 'x'];
  return [...new Set(pulls.map(({ at }) => at))].map((at) => {
    const boxes = [moved, ...pulls.filter((pull) => pull.at === at).flatMap(({ other }) => other ?? [])];
    return {
      axis,
      at,
      from: Math.min(...boxes.map((one) => one[start])),
      to: Math.max(...boxes.map((one) => one[start] + one[length])),
    };
  });
}
