import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { KeyboardEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

/** The arrows up and down reach the clip above or below that is nearest in time; Home and End the row's ends. */
export function reachClip({ key }: Pick<KeyboardEvent, 'key'>, clip: TimelineElement): boolean {
  const { elements, select, focusOnTimeline } = useStudio.getState();
  const inRow = (track: number) => elements.filter((element) => element.track === track);
  const middle = clip.start + clip.duration / 2;
  const distance = ({ start, duration }: TimelineElement) => Math.abs(start + duration / 2 - middle);
  const byStart = inRow(clip.track).sort((one, other) => one.start - other.start);
  const places: Record<string, () => TimelineElement | undefined> = {
    ArrowUp: () => inRow(clip.track - 1).sort((one, other) => distance(one) - distance(other))[0],
    ArrowDown: () => inRow(clip.track + 1).sort((one, other) => distance(one) - distance(other))[0],
    Home: () => byStart[0],
    End: () => byStart.at(-1),
  };
  const reached = places[key]?.();
  if (!reached) return false;
  select([keyOf(reached)]);
  focusOnTimeline(keyOf(reached));
  return true;
}
