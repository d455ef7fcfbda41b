import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { KeyboardEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { trackLayout } from './timelineGeometry.ts';

/** The arrows up and down reach the clip above or below that is nearest in time; Home and End the row's ends. */
export function reachClip({ key, altKey }: Pick<KeyboardEvent, 'key' | 'altKey'>, clip: TimelineElement): boolean {
  // With Alt they take the clip along.
  if (altKey) return false;
  const { elements, select, focusOnTimeline } = useStudio.getState();
  const inRow = (track: number) => elements.filter((element) => element.track === track);
  const middle = clip.start + clip.duration / 2;
  const distance = ({ start, duration }: TimelineElement) => Math.abs(start + duration / 2 - middle);
  // Rows of a folded group are out of sight.
  const { geometry, rows: all } = trackLayout();
  const rows = all.map(({ index }) => index).filter((row) => geometry.getRowHeight(row) > 0);
  const nearestIn = (row = -1) => inRow(row).sort((one, other) => distance(one) - distance(other))[0];
  const byStart = inRow(clip.track).sort((one, other) => one.start - other.start);
  const places: Record<string, () => TimelineElement | undefined> = {
    ArrowUp: () => nearestIn(rows.toReversed().find((row) => row < clip.track)),
    ArrowDown: () => nearestIn(rows.find((row) => row > clip.track)),
    Home: () => byStart[0],
    End: () => byStart.at(-1),
  };
  const reached = places[key]?.();
  if (!reached) return false;
  select([keyOf(reached)]);
  focusOnTimeline(keyOf(reached));
  return true;
}
