import { useEffect } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { scriptOf } from './filmScript.ts';
import { answerSuggestions } from './suggestions/answerSuggestions.ts';

/** What the Script does while it is closed. */
export function ScriptWatch() {
  const film = useFilm();
  const isShown = useStudio(({ timelineReady }) => timelineReady);
  useEffect(() => answerSuggestions(film), [film]);
  useEffect(() => {
    if (!isShown) return;
    let stop = () => {};
    // Nothing of this may hold up the film's first seconds.
    const idle = requestIdleCallback(() => (stop = scriptOf(film).keepWords()));
    return () => {
      cancelIdleCallback(idle);
      stop();
    };
  }, [film, isShown]);
  return null;
}
