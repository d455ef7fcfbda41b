/*
 * Reads the animations of a selection asynchronously and again whenever the picture reports
 * `onShown`. A failed read counts as no animations.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useEffect, useState } from 'react';
import type { LayerAnimation } from '../studio/animation/layerAnimations.ts';
import { useFilm } from '../studio/FilmContext.ts';

/**
 * One shared array, so that an empty result keeps its identity between renders.
 */
const none: readonly LayerAnimation[] = [];

/** What moves a thing, as its file says now. */
export function useAnimations(selection: DomEditSelection | null): readonly LayerAnimation[] {
  const { animation, picture } = useFilm();
  const [read, setRead] = useState<{ of: string; animations: readonly LayerAnimation[] }>();
  useEffect(() => {
    if (!selection) return;
    let late = false;
    const follow = () =>
      void animation
        .read(selection)
        .catch(() => none)
        .then((animations) => late || setRead({ of: nameOf(selection), animations }));
    follow();
    const stop = picture.onShown(follow);
    return () => {
      // A read still under way must not set state for a selection that has been left.
      late = true;
      stop();
    };
  }, [animation, picture, selection]);
  // The previous thing's animations are withheld until the new read arrives.
  return read && selection && read.of === nameOf(selection) ? read.animations : none;
}

/** The same in a film that was loaded anew. */
const nameOf = ({ handle, vnaId = handle }: DomEditSelection): string => vnaId;
