import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useEffect, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';

/** Looks of a chosen thing as the picture has them at this moment, whatever decides them. Names parted by spaces. */
export function useStyles(
  { handle, computedStyles }: DomEditSelection,
  names: string,
): Readonly<Record<string, string>> {
  const { player, picture } = useFilm();
  const [styles, setStyles] = useState(computedStyles);
  useEffect(() => {
    let late = false;
    const read = () =>
      void player
        .link()
        ?.requestNewest(`styles ${names}`, 'computed-styles', handle, names.split(' '))
        .then((now) => now && !late && setStyles(now));
    read();
    const stops = [picture.onShown(read), player.on('seeked', read)];
    return () => {
      late = true;
      stops.forEach((stop) => stop());
    };
  }, [player, picture, handle, names]);
  return styles;
}
