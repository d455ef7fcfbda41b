import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useSyncExternalStore } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { kindOf } from '../../studio/tracks/clipKind.ts';

/** What holds where the film stands. Drawn anew only when that is something else. */
export function usePlaceAt<Place extends string | number | undefined>(placeAt: (time: Seconds) => Place): Place {
  const { playhead } = useFilm().player;
  return useSyncExternalStore(playhead.follow, () => placeAt(playhead.time()));
}

const isShownAt = ({ duration, start }: TimelineElement, time: Seconds) => time >= start && time < start + duration;

/** The name of the camera's row whose picture is on the screen: pieces are called after whom they show. */
export function useOnAir(names: readonly string[]): string | undefined {
  const elements = useStudio((studio) => studio.elements);
  return usePlaceAt(
    (time) =>
      elements.find((clip) => kindOf(clip) === 'video' && names.includes(clip.label) && isShownAt(clip, time))?.label,
  );
}
