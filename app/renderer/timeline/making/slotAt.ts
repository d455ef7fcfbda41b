import type { DropPlace } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { CreationKind } from '@vantora/studio-contracts/making/creations.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { gapsOf } from '../../studio/tracks/gaps.ts';
import type { TrackRow } from '../../studio/tracks/trackRows.ts';

/** An empty place of the timeline that something can be made for. */
export interface Slot {
  start: Seconds;
  /** Until the next clip. */
  room: Seconds;
  /** The row as it is shown; null: a new one. */
  row: number | null;
  label: string;
  sound: boolean;
}

/** Seconds; a shorter gap is a cut. */
const LEAST_ROOM = 0.5;
const isWords = ({ kind }: TrackRow) => kind === 'text' || kind === 'caption';

/** The gap at a time of a row. Titles are written, not made. */
export function slotAt(rows: readonly TrackRow[], at: number, time: Seconds, duration: Seconds): Slot | null {
  const row = rows[at];
  if (!row) return { start: time, room: Infinity, row: null, label: 'a new track', sound: false };
  if (isWords(row)) return null;
  const gap = gapsOf(row.clips, duration).find(({ end, start }) => time >= start && time < end);
  if (!gap || gap.end - gap.start < LEAST_ROOM) return null;
  return { start: gap.start, room: gap.end - gap.start, row: at, label: row.name, sound: row.sound };
}

/** Where a thing of this kind goes that was made for the slot. */
export function placeOf(
  { row, start }: Pick<Slot, 'row' | 'start'>,
  kind: CreationKind,
  rows: readonly TrackRow[],
): DropPlace {
  if (row !== null) return { start, track: row };
  // A new row of pictures opens in front of the others, below the titles.
  const first = rows.findIndex((one) => !isWords(one));
  const insertRow = kind === 'music' || kind === 'voice' || first === -1 ? rows.length : first;
  return { start, track: insertRow, insertRow };
}
