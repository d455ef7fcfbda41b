import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { fileOf } from '../studio/clipKey.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { beginningOf } from '../studio/preview/beginningOf.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { useChosen } from './chosen.ts';

/** Scenes have a clock of their own: when the one begins that the chosen thing is written in, on the film's. */
export function useBeginning(): Seconds {
  const { player } = useFilm();
  const { selection, clip } = useChosen();
  return useStudio(({ elements }) =>
    clip ? (clip.parentCompositionStart ?? 0) : beginningOf(fileOf(selection), player.playhead.time(), elements),
  );
}
