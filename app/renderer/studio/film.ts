import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { createPlayer } from '../player/player.ts';
import { createEditCallbacks } from './editCallbacks.ts';
import { createEditRoad } from './edits/editRoad.ts';
import type { FilmState } from './filmState.ts';
import { createHistorySteps } from './history.ts';
import { createFilmPicture } from './preview/filmPicture.ts';
import { describeSaveQueuePause } from './reports/editReports.ts';
import { runLockState } from './runLocks.ts';
import { saveProjectFiles } from './saves/projectFiles.ts';
import { createSaveQueue } from './saves/saveQueue.ts';
import { createSceneStack } from './sceneStack.ts';
import { createCaptionsFollow } from './words/captionsFollow.ts';

/** The open film: its player, the ways to edit it, and what stands in their way. One for each open project. */
export function createFilm({ id, path }: Pick<RecentProject, 'id' | 'path'>) {
  const store = createStore<FilmState>(() => ({
    scene: null,
    scenes: [],
    triedVariables: {},
    version: 0,
    savePaused: null,
    gone: null,
    atWork: false,
    arriving: false,
    written: [],
    locks: runLockState({ outside: false, runWrote: false }),
    canUndo: true,
    canRedo: true,
  }));
  const { showNotice } = noticeChannel('editor');
  const player = createPlayer({ takesParked: true });
  const queue = createSaveQueue({
    onOpen(pause) {
      const savePaused = describeSaveQueuePause(pause);
      store.setState({ savePaused });
      return savePaused;
    },
  });
  const page = () => store.getState().scene?.path ?? FILM_PAGE;
  const picture = createFilmPicture({
    projectId: id,
    player,
    loadAnew: () => store.setState(({ version }) => ({ version: version + 1 })),
  });
  const blockReason = () => {
    const { locks, savePaused } = store.getState();
    return locks.refused ?? savePaused;
  };
  const edit = createEditRoad({
    save: (step, changes) => saveProjectFiles(id, step, changes),
    page,
    picture,
    queue,
    followCaptions: createCaptionsFollow({
      read: picture.read,
      ask: (html, files) => desktop.captions.follow(path, html, files),
    }),
    hold: player.hold,
    blockReason,
    tell: (sentence) => showNotice(sentence, 'error'),
  });
  picture.begin(FILM_PAGE);

  return {
    id,
    path,
    store,
    player,
    picture: { ...picture, follow: (paths: readonly ProjectPath[]) => queue.between(() => picture.follow(paths)) },
    ...createSceneStack({ store, player, picture }),
    ...createEditCallbacks({
      projectId: id,
      projectPath: path,
      edit,
      read: picture.read,
      pageKnown: picture.pageKnown,
      page,
      link: player.link,
      playhead: player.playhead.time,
      blockReason,
      tell: showNotice,
      player,
      picture,
      queue,
    }),
    /** When the film on the screen shows all edits so far: only then is what it tells of a thing true of its file. */
    async caughtUp() {
      await queue.settle({ onlyCurrent: true });
      await picture.whenCurrent();
    },
    /** For whoever shows a change before it is saved, or needs the files as they are on disk. */
    saves: queue,
    history: createHistorySteps({ path, page, picture, queue, store, tell: showNotice }),
    /** The person tries again: the film shows what is on disk. */
    resumeSaves() {
      queue.reset();
      store.setState({ savePaused: null });
      picture.reload();
    },
  };
}

export type Film = ReturnType<typeof createFilm>;
