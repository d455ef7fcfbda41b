import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useEffect, useState } from 'react';
import type { LayerAnimation } from '../studio/animation/layerAnimations.ts';
import { useFilm } from '../studio/FilmContext.ts';

const none: readonly LayerAnimation[] = [];

/** What moves a thing, as its file says now. */
export function useAnimations(selection: DomEditSelection | null): readonly LayerAnimation[] {
  const { animation, picture } = useFilm();
  const [read, setRead] = useState<{ of: DomEditSelection['handle']; animations: readonly LayerAnimation[] }>();
  useEffect(() => {
    if (!selection) return;
    let late = false;
    const follow = () =>
      void animation
        .read(selection)
        .catch(() => none)
        .then((animations) => late || setRead({ of: selection.handle, animations }));
    follow();
    const stop = picture.onShown(follow);
    return () => {
      late = true;
      stop();
    };
  }, [animation, picture, selection]);
  return read && read.of === selection?.handle ? read.animations : none;
}
