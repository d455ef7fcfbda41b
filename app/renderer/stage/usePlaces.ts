import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { Place } from '@vantora/studio-contracts/preview/requests.ts';
import { useCallback, useEffect, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import type { PreviewLink } from '../player/previewLink.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { uprightBox } from './turnedBox.ts';

/** Where the chosen things are on the picture; asked again whenever that may have changed. */
export function usePlaces(): [placeOf: (handle: Handle) => Place | undefined, refresh: () => Promise<unknown>] {
  const { player } = useFilm();
  const selection = useStudio((studio) => studio.stageSelection);
  const others = useStudio((studio) => studio.stageOthers);
  const [places, setPlaces] = useState<readonly Place[]>([]);

  const refresh = useCallback(async () => {
    if (!selection) return;
    const handles = [selection, ...others].map(({ handle }) => handle);
    const link = player.link();
    const answer = await link?.requestNewest('places', 'probe', handles);
    // Null: a newer question is on its way.
    if (link && answer) setPlaces(await Promise.all(answer.elements.map((place) => upright(link, place))));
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
export async function upright(link: PreviewLink, place: Place): Promise<Place> {
  if (!place.angle) return place;
  const size = await link.request('computed-styles', place.handle, ['width', 'height']);
  const [width, height] = [size?.width, size?.height].map((pixels) => Number.parseFloat(pixels ?? '')) as [
    number,
    number,
  ];
  if (!(width > 0 && height > 0)) return place;
  return { ...place, rect: uprightBox(place.rect, { width, height }, place.angle) };
}
