import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { useCreations } from '../../making/creationHistory.ts';
import { startCreation } from '../../making/startCreation.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { replaceMedia } from './replaceMedia.ts';

/** A picture or video that is being made for the place of another. */
interface Remake {
  id: string;
  project: Folder;
  selection: DomEditSelection;
  /** What it shows until then. */
  shown: ProjectPath;
}

/** They last as long as the page: what comes later is among the project's media. */
const useRemakes = create<{ remakes: readonly Remake[] }>(() => ({ remakes: [] }));

const drop = (id: string) =>
  useRemakes.setState(({ remakes }) => ({ remakes: remakes.filter((remake) => remake.id !== id) }));

export async function makeInPlace(remake: Remake, ask: CreationRequest) {
  useRemakes.setState(({ remakes }) => ({ remakes: [...remakes, remake] }));
  const failure = await startCreation(remake.project, ask, remake.id);
  if (failure) drop(remake.id);
  return failure;
}

/** Puts what was made into its place as soon as it has come. */
export function useRemade(): void {
  const film = useFilm();
  const remakes = useRemakes((state) => state.remakes);
  const refused = useFilmState(({ locks }) => locks.refused);
  const { jobs } = useCreations(film.path);
  useEffect(() => {
    for (const { id, project, selection, shown } of remakes) {
      const job = project === film.path && jobs.find((one) => one.id === id);
      // What an agent has in its hands is left alone until it is done.
      if (!job || job.state !== 'done' || refused !== null) continue;
      drop(id);
      const [file] = job.files;
      if (!file || file.missing) continue;
      const changed = `${selection.label} shows another file by now. The new one is with your media.`;
      void replaceMedia(film, selection, file.path, undefined, { path: shown, changed });
    }
  }, [film, jobs, refused, remakes]);
}
