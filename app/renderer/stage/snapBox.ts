import type { Box, Point } from '@vantora/studio-contracts/units.ts';

export interface SnapLine {
  axis: 'x' | 'y';
  /** Composition pixels. */
  at: number;
}

const lines = (from: number, size: number) => [from, from + size / 2, from + size];

/** Moves a box by as little as brings one of its edges or its middle into line with another box. */
export function snapBox(box: Box, others: readonly Box[], reach: number): { by: Point; lines: SnapLine[] } {
  const x = nearest(
    lines(box.x, box.width),
    others.flatMap((other) => lines(other.x, other.width)),
    reach,
  );
  const y = nearest(
    lines(box.y, box.height),
    others.flatMap((other) => lines(other.y, other.height)),
    reach,
  );
  return {
    by: { x: x?.by ?? 0, y: y?.by ?? 0 },
    lines: [...(x ? [{ axis: 'x' as const, at: x.at }] : []), ...(y ? [{ axis: 'y' as const, at: y.at }] : [])],
  };
}

function nearest(own: number[], targets: number[], reach: number): { by: number; at: number } | undefined {
  let best: { by: number; at: number } | undefined;
  for (const at of targets) {
    for (const line of own) {
      const by = at - line;
      if (Math.abs(by) <= reach && Math.abs(by) < Math.abs(best?.by ?? Infinity)) best = { by, at };
    }
  }
  return best;
}
