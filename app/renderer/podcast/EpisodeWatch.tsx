import { useEffect } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { useSideColumn } from '../studio/layout/sideColumn.ts';
import { usePodcast } from './podcastStore.ts';

/** A project with a recording session opens with its column, unless the person has put that away. */
export function EpisodeWatch() {
  const { path } = useFilm();
  const isWanted = usePodcast(path, ({ closed, known, startProblem }) => !closed && (known || startProblem !== null));
  useEffect(() => {
    if (isWanted && useSideColumn.getState().open === null) useSideColumn.setState({ open: 'episode' });
  }, [isWanted]);
  return null;
}
