import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { StoreApi } from 'zustand';
import type { Player } from '../player/player.ts';
import type { EnteredScene, FilmState } from './filmState.ts';
import type { FilmPicture } from './preview/filmPicture.ts';
import { resetStudio } from './store/studioStore.ts';

interface SceneStackParts {
  store: StoreApi<FilmState>;
  player: Pick<Player, 'playhead' | 'cue' | 'setRange'>;
  picture: Pick<FilmPicture, 'begin'>;
}

/** Shows a scene alone, at the same moment, and the film again where it was left. Scenes may lie within scenes. */
export function createSceneStack({ store, player, picture }: SceneStackParts) {
  let filmTime = 0;

  function showLast(scenes: readonly EnteredScene[]) {
    const { scene: before } = store.getState();
    const scene = scenes.at(-1) ?? null;
    if (scene?.path === before?.path && scene?.mount === before?.mount) return;
    if (!before) filmTime = player.playhead.time();
    // It is on the clock of what is left.
    player.setRange(null);
    player.cue(scene ? Math.max(0, filmTime - scene.start) : filmTime);
    resetStudio();
    picture.begin(scene?.path ?? FILM_PAGE);
    store.setState({ scene, scenes, triedVariables: {} });
  }
  /** 0 is the film. */
  const goTo = (level: number) => showLast(store.getState().scenes.slice(0, level));

  return {
    /** A scene of the film itself; null: the film. */
    show: (scene: EnteredScene | null) => showLast(scene ? [scene] : []),
    /** The scene that a clip of what is shown now plays, if it plays one. */
    enter({ compositionSrc: path, vnaId: mount, label, start }: TimelineElement) {
      const { scene, scenes } = store.getState();
      if (!path || path === scene?.path) return;
      showLast([...scenes, { path, mount, label, start: start + (scene?.start ?? 0) }]);
    },
    goTo,
    leave: () => goTo(-1),
  };
}
