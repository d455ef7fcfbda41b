import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { Place } from '@vantora/studio-contracts/preview/requests.ts';
import { useCallback, useEffect, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { boxAbout, middleOf } from './turnedBox.ts';

/** Where the chosen things are on the picture; asked again whenever that may have changed. */
export function usePlaces(): [placeOf: (handle: Handle) => Place | undefined, refresh: () => Promise<unknown>] {
  const { player } = useFilm();
  const selection = useStudio((studio) => studio.stageSelection);
  const others = useStudio((studio) => studio.stageOthers);
  const [places, setPlaces] = useState<readonly Place[]>([]);

  const refresh = useCallback(async () => {
    if (!selection) return;
    const handles = [selection, ...others].map(({ handle }) => handle);
    const answer = await player.link()?.requestNewest('places', 'probe', handles);
    // Null: a newer question is on its way.
    if (answer) setPlaces(answer.elements.map(upright));
  }, [player, selection, others]);

  useEffect(() => {
    const ask = () => void refresh();
    ask();
    const stops = [player.on('seeked', ask), player.on('changed', ask)];
    return () => stops.forEach((stop) => stop());
  }, [player, refresh]);

  return [(wanted) => places.find(({ handle }) => handle === wanted), refresh];
}

/** The frame measures what the eye sees; the box of a turned thing is drawn turned, so it is needed as it was before. */
export function upright(place: Place): Place {
  const { rect, size } = place;
  return size ? { ...place, rect: boxAbout(middleOf(rect), size) } : place;
}
