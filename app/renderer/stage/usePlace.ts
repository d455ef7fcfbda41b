import type { Place } from '@vantora/studio-contracts/preview/requests.ts';
import { useCallback, useEffect, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** Where the chosen thing is on the picture; asked again whenever that may have changed. */
export function usePlace(): [place: Place | null, refresh: () => Promise<unknown> | undefined] {
  const { player } = useFilm();
  const handle = useStudio(({ stageSelection }) => stageSelection?.handle);
  const [place, setPlace] = useState<Place | null>(null);

  const refresh = useCallback(
    () =>
      handle === undefined
        ? Promise.resolve()
        : player
            .link()
            ?.requestNewest('place', 'probe', [handle])
            // Null: a newer question is on its way.
            .then((answer) => answer && setPlace(answer.elements[0] ?? null)),
    [player, handle],
  );

  useEffect(() => {
    void refresh();
    const stops = [player.on('seeked', () => void refresh()), player.on('changed', () => void refresh())];
    return () => stops.forEach((stop) => stop());
  }, [player, refresh]);

  return [place?.handle === handle ? place : null, refresh];
}
