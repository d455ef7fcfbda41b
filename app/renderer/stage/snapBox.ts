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

/**
 * Moves a box by as little as brings one of its edges or its middle into line with another box. Where two pull equally hard to
 * both sides, neither wins.
 */
export function snapBox(box: Box, others: readonly Box[], reach: number): { by: Point; lines: SnapLine[] } {
  const [x, y] = [nearest(box, others, 'x', reach), nearest(box, others, 'y', reach)];
  const by = { x: x?.by ?? 0, y: y?.by ?? 0 };
  const moved = { ...box, x: box.x + by.x, y: box.y + by.y };
  return { by, lines: [...spans(moved, x?.pulls, 'x'), ...spans(moved, y?.pulls, 'y')] };
}

interface Pull {
  by: number;
  at: number;
  other: Box;
}

function nearest(box: Box, others: readonly Box[], axis: 'x' | 'y', reach: number) {
  const pulls = others.flatMap((other) =>
    linesOf(other, axis).flatMap((at) => linesOf(box, axis).map((line): Pull => ({ by: at - line, at, other }))),
  );
  const least = Math.min(...pulls.map(({ by }) => Math.abs(by)));
  if (least > reach) return undefined;
  const strongest = pulls.filter(({ by }) => Math.abs(by) === least);
  const [{ by }] = strongest as [Pull];
  return strongest.every((pull) => pull.by === by) ? { by, pulls: strongest } : undefined;
}

/** One line for each place, over the moved box and all that it is in line with there. */
function spans(moved: Box, pulls: readonly Pull[] = [], axis: 'x' | 'y'): SnapLine[] {
  const { start, length } = sides[axis === 'x' ? 'y' : 'x'];
  return [...new Set(pulls.map(({ at }) => at))].map((at) => {
    const boxes = [moved, ...pulls.filter((pull) => pull.at === at).map(({ other }) => other)];
    return {
      axis,
      at,
      from: Math.min(...boxes.map((one) => one[start])),
      to: Math.max(...boxes.map((one) => one[start] + one[length])),
    };
  });
}
