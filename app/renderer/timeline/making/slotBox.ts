import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { CSSProperties } from 'react';
import type { TrackLayout } from '../../studio/tracks/rowGeometry.ts';

/** Pixels of the strip below the last row. */
const NEW_ROW = 20;

/** The box of a place on the rows. */
export function slotBox(
  { geometry }: TrackLayout,
  { row, start }: { row: number | null; start: Seconds },
  seconds: Seconds,
): CSSProperties {
  return {
    left: `calc(var(--pps) * ${start} * 1px)`,
    width: `calc(var(--pps) * ${seconds} * 1px)`,
    top: row === null ? geometry.height : geometry.getRowTop(row),
    height: row === null ? NEW_ROW : geometry.getRowHeight(row),
  };
}
