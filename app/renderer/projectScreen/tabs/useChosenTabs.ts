import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { chooseTabs, useStageTabs } from '../../studio/tabs/stageTabs.ts';

/** The open film's tabs, and what follows from them for the stage. */
export function useChosenTabs() {
  const tabs = useStageTabs(useFilm().path);
  const scene = useFilmState(({ scenes }) => scenes[0]?.path);
  return { tabs, ...chooseTabs(tabs, scene) };
}
