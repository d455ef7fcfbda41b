import type { ClipKind } from '@vantora/kit/pieces/clipLook.ts';
import type { TrackRow } from './trackRows.ts';

/** Pixels. */
export const rowHeights: Record<ClipKind, number> = {
  video: 50,
  picture: 50,
  text: 26,
  composition: 26,
  caption: 22,
  sound: 32,
};
export const ROW_GAP = 3;

/** Where rows stand, from the top of the first. Whoever turns a pointer into a row asks here. */
export function createRowGeometry(rows: readonly Pick<TrackRow, 'kind'>[]) {
  const heights = rows.map(({ kind }) => rowHeights[kind]);
  const tops: number[] = [];
  let height = 0;
  for (const own of heights) {
    tops.push(height);
    height += own + ROW_GAP;
  }

  return {
    height,
    getRowTop: (index: number) => tops[index] ?? height,
    getRowHeight: (index: number) => heights[index] ?? 0,
    /** With the share of the row that lies above: half way down row 3 is 3.5. */
    getRowFromY(y: number): number {
      if (y < 0) return y / (heights[0] ?? 1);
      const after = tops.findIndex((top) => top > y);
      const index = (after === -1 ? tops.length : after) - 1;
      if (index < 0) return 0;
      return index + (y - tops[index]!) / (heights[index]! + ROW_GAP);
    },
  };
}

export type RowGeometry = ReturnType<typeof createRowGeometry>;
