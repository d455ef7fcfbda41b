/*
 * Links the podcast store with the rest of the studio while drawing nothing itself. It opens the
 * side column for a project with a recording, and once there is an episode it lends the timeline
 * its faces and chapter times. Both are written to shared stores, and the effects empty them again
 * when they end.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect, type ReactNode } from 'react';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { useSideColumn } from '../studio/layout/sideColumn.ts';
import { useChapters } from '../studio/store/chapters.ts';
import { useCast } from '../studio/tracks/cast.ts';
import { usePodcast, type DoneStatus } from './podcastStore.ts';
import { rowName } from './who/cameraPicks.ts';
import { Face } from './who/Face.tsx';
import { picturesOf, useReadStills } from './who/stills.ts';

/** A project with a recording session opens with its column, unless the person has put that away. */
export function EpisodeWatch() {
  const { path } = useFilm();
  const isWanted = usePodcast(path, ({ closed, known, startProblem }) => !closed && (known || startProblem !== null));
  useEffect(() => {
    // Read at the moment of the effect and not subscribed to, so a column that is open already is
    // neither replaced nor watched.
    if (isWanted && useSideColumn.getState().open === null) useSideColumn.setState({ open: 'episode' });
  }, [isWanted]);
  const status = usePodcast(path, (page) => (page.status?.state === 'done' ? page.status : undefined));
  return status?.episode && <EpisodeOnTimeline status={status} />;
}

/** Rows have the faces of those whom their cameras show, and the film's length its chapters. */
function EpisodeOnTimeline({ status }: { status: DoneStatus }) {
  const { path } = useFilm();
  const isWhole = useFilmState(({ scene }) => scene === null);
  const { notes, people, rows } = status;
  useReadStills(path, picturesOf(status));
  useEffect(() => {
    const faces: Record<string, ReactNode> = {};
    for (const row of rows) {
      // `wide` is looked at first: a wide row gets the group icon even if it has a seat, and a row
      // without a seat gets the camera.
      const { seat, wide } = row;
      faces[rowName(row, people)] =
        seat === null || wide ? (
          <Icon name={wide ? 'users' : 'camera'} size={14} />
        ) : (
          <Face project={path} seat={seat} size={18} />
        );
    }
    useCast.setState({ faces });
    return () => useCast.setState({ faces: {} });
  }, [path, people, rows]);
  const chapters = notes?.chapters;
  useEffect(() => {
    // The times count along the whole film, so showing a single scene takes them away until the
    // film is back.
    if (isWhole && chapters) useChapters.setState({ times: chapters.map(({ time }) => time) });
    return () => useChapters.setState({ times: [] });
  }, [chapters, isWhole]);
  return null;
}
