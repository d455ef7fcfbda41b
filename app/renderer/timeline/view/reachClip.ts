import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { KeyboardEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { pageSize, trackLayout } from './timelineGeometry.ts';

type Press = Pick<KeyboardEvent, 'key' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>;

/**
 * The arrows up and down reach the clip above or below that is nearest in time, and beyond the first and the last row the one
 * before or after it; Page Up and Page Down one that is as many rows away as are in sight. Home and End reach the row's ends,
 * with the command key the first and the last row. With Shift what was chosen stays so.
 */
export function reachClip({ key, altKey, ctrlKey, metaKey, shiftKey }: Press, clip: TimelineElement): boolean {
  // With Alt they take the clip along.
  if (altKey) return false;
  const { elements, select, selectedElementIds, focusOnTimeline } = useStudio.getState();
  const inRow = (track: number) => elements.filter((element) => element.track === track);
  const middle = clip.start + clip.duration / 2;
  const distance = ({ start, duration }: TimelineElement) => Math.abs(start + duration / 2 - middle);
  // Rows of a folded group are out of sight.
  const { geometry, rows: all } = trackLayout();
  const rows = all.map(({ index }) => index).filter((row) => geometry.getRowHeight(row) > 0);
  const nearestIn = (row = -1) => inRow(row).sort((one, other) => distance(one) - distance(other))[0];
  const byStart = inRow(clip.track).sort((one, other) => one.start - other.start);
  const at = rows.indexOf(clip.track);
  const page = (sign: -1 | 1) => pageSize(rows.map(geometry.getRowTop), at, sign);
  const isWhole = ctrlKey || metaKey;
  const places: Record<string, () => TimelineElement | undefined> = {
    ArrowUp: () => nearestIn(rows.toReversed().find((row) => row < clip.track)) ?? byStart[byStart.indexOf(clip) - 1],
    ArrowDown: () => nearestIn(rows.find((row) => row > clip.track)) ?? byStart[byStart.indexOf(clip) + 1],
    PageUp: () => nearestIn(at > 0 ? rows[Math.max(0, at - page(-1))] : -1),
    PageDown: () => nearestIn(at < rows.length - 1 ? rows[Math.min(rows.length - 1, at + page(1))] : -1),
    Home: () => (isWhole ? nearestIn(rows[0]) : byStart[0]),
    End: () => (isWhole ? nearestIn(rows.at(-1)) : byStart.at(-1)),
  };
  const reached = places[key]?.();
  if (!reached) return false;
  select([...(shiftKey ? selectedElementIds : []), keyOf(reached)], keyOf(reached));
  focusOnTimeline(keyOf(reached));
  return true;
}
