import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef } from 'react';
import { noteError } from '../../frame/reports.ts';
import { useCreations } from '../../making/creationHistory.ts';
import { startCreation } from '../../making/startCreation.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { replaceMedia } from './replaceMedia.ts';

/** Has a picture or video made that comes into the place of the chosen one. `shown`: the file that it shows until then. */
export async function makeInPlace(
  project: Folder,
  ask: CreationRequest,
  id: string,
  { selection, shown }: { selection: DomEditSelection; shown: ProjectPath },
) {
  const { id: own, label, selector, selectorIndex, sourceFile, vnaId } = selection;
  const replaces = {
    ...{ label, shown },
    ...(own !== undefined && { id: own }),
    ...(vnaId !== undefined && { vnaId }),
    ...(selector !== undefined && { selector }),
    ...(selectorIndex !== undefined && { selectorIndex }),
    ...(sourceFile !== undefined && { sourceFile }),
  };
  const failure = await startCreation(project, ask, id, { replaces });
  if (failure) await desktop.assetCreation.takePlace(project, id).catch(() => false);
  return failure;
}

/** Puts what was made into its place as soon as it has come. */
export function useRemade(): void {
  const film = useFilm();
  const refused = useFilmState(({ locks }) => locks.refused);
  const { jobs } = useCreations(film.path);
  const taken = useRef(new Set<string>());
  useEffect(() => {
    for (const { files, id, input, replaces, state } of jobs) {
      // What an agent has in its hands is left alone until it is done.
      if (!replaces || state !== 'done' || refused !== null || taken.current.has(id)) continue;
      taken.current.add(id);
      const { label, shown, ...target } = replaces;
      const changed = `${label} shows another file by now. The new one is with your media.`;
      const tagName = input.kind === 'video' ? 'video' : 'img';
      const put = async () => {
        const [file] = files;
        if ((await desktop.assetCreation.takePlace(film.path, id)) && file && !file.missing)
          await replaceMedia(
            film,
            { ...target, label, tagName },
            file.path,
            { durationSeconds: file.seconds ?? null },
            { path: shown, changed },
          );
      };
      put().catch((failure: unknown) => noteError(failure, 'remade'));
    }
  }, [film, jobs, refused]);
}
