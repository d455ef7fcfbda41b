import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';

type Variables = Awaited<ReturnType<ReturnType<typeof useFilm>['variables']['read']>>;

/** The page that is shown, which declares the variables that its values can be tried for. */
export const useShownPage = (): ProjectPath => useFilmState(({ scene }) => scene?.path ?? FILM_PAGE);

/** What a page declares, as its file says now; null while it is read. */
export function useVariables(path: ProjectPath): Variables | null {
  const { variables, picture, player } = useFilm();
  const [read, setRead] = useState<{ path: ProjectPath; found: Variables }>();
  useEffect(() => {
    let late = false;
    const follow = () =>
      void variables.read(path).then(
        (found) => late || setRead({ path, found }),
        (failure: unknown) => console.warn('[variables]', failure),
      );
    follow();
    // A new declaration loads the film anew; a new value may only change it in place.
    const stops = [picture.onShown(follow), player.on('ready', follow)];
    return () => {
      late = true;
      stops.forEach((stop) => stop());
    };
  }, [variables, picture, player, path]);
  return read?.path === path ? read.found : null;
}
