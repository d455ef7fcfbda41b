/*
 * Two hooks that ask for the slides and the scenes of the shown page, and ask again whenever a
 * picture is shown or the player is ready. Both guard against late answers in the same way: each
 * read makes an object of its own, and only the newest may set the state.
 */
import type { SlideshowManifest } from '@vantora/core/slideshow/slideshowManifest.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { failureSentence } from '../frame/reports.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';

export interface Scene {
  /**
   * What a slide's `sceneId` is compared with.
   */
  id: string;
  label: string;
  start: Seconds;
  duration: Seconds;
}

type Slideshow = { manifest: SlideshowManifest | null } | { unreadable: string };

/** The slides of the page that is shown, as its file says now; undefined while it is read. */
export function useSlideshow(): { path: ProjectPath; slideshow: Slideshow | undefined } {
  const { picture, player, slides } = useFilm();
  // Without an open scene it is the page of the film itself.
  const path = useFilmState(({ scene }) => scene?.path ?? FILM_PAGE);
  const [known, setKnown] = useState<{ path: ProjectPath; slideshow: Slideshow }>();
  useEffect(() => {
    let newest: object | undefined;
    const read = () => {
      // If a second read starts before the first has answered, `newest` is the second's object and
      // the first answer is dropped.
      const own = (newest = {});
      const tell = (slideshow: Slideshow) => newest === own && setKnown({ path, slideshow });
      slides.read(path).then(
        (manifest) => tell({ manifest }),
        (failure: unknown) => tell({ unreadable: failureSentence(failure) }),
      );
    };
    read();
    const stops = [picture.onShown(read), player.on('ready', read)];
    return () => {
      // No read matches undefined, so nothing is set after the cleanup.
      newest = undefined;
      stops.forEach((stop) => stop());
    };
  }, [path, picture, player, slides]);
  // After a change of page the state still holds the slides of the old one; they must not pass for
  // those of the new path.
  return { path, slideshow: known?.path === path ? known.slideshow : undefined };
}

/** What the slides of the page that is shown may be about, by each of its names. */
export function useScenes(): readonly Scene[] {
  const { picture, player } = useFilm();
  const [scenes, setScenes] = useState<readonly Scene[]>([]);
  useEffect(() => {
    let newest: object | undefined;
    const read = () => {
      const own = (newest = {});
      // Without a link to the player there are no scenes, and the list becomes empty.
      const asked = player.link()?.request('scenes') ?? Promise.resolve(null);
      // A failure is only logged, and the scenes found before stay.
      asked.then(
        (found) => newest === own && setScenes(found ?? []),
        (failure: unknown) => console.warn('[slides]', failure),
      );
    };
    read();
    const stops = [picture.onShown(read), player.on('ready', read)];
    return () => {
      newest = undefined;
      stops.forEach((stop) => stop());
    };
  }, [picture, player]);
  return scenes;
}
