import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { createStore } from 'zustand/vanilla';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { createPlayer } from '../player/player.ts';
import { FILM_PAGE } from './clipKey.ts';
import { createAnimationEdits } from './animation/animationEdits.ts';
import { createHandEdits } from './animation/handEdits.ts';
import { createLayerCallbacks } from './animation/layerCallbacks.ts';
import { createClipboardEdits } from './edits/clipboardEdits.ts';
import { createDropEdits } from './edits/dropEdits.ts';
import { createEditRoad } from './edits/editRoad.ts';
import { createFreezeEdit } from './edits/freezeEdit.ts';
import { createStageEdits } from './edits/stageEdits.ts';
import { createTimelineEdits } from './edits/timelineEdits.ts';
import type { EnteredScene, FilmState } from './filmState.ts';
import { createHistorySteps } from './history.ts';
import { createFilmPicture } from './preview/filmPicture.ts';
import { runLockState } from './runLocks.ts';
import { createSaveQueue } from './saves/saveQueue.ts';
import { resetStudio } from './store/studioStore.ts';

const conflictSentence = 'Resolve the external file conflict before editing the timeline.';

/** The open film: its player, the ways to edit it, and what stands in their way. One for each open project. */
export function createFilm({ id, path }: Pick<RecentProject, 'id' | 'path'>) {
  const store = createStore<FilmState>(() => ({
    scene: null,
    version: 0,
    conflict: null,
    gone: null,
    atWork: false,
    locks: runLockState({ outside: false, runWrote: false }),
    canUndo: false,
    canRedo: false,
  }));
  const { showNotice } = noticeChannel('editor');
  const player = createPlayer();
  const queue = createSaveQueue();
  const picture = createFilmPicture({
    projectId: id,
    player,
    loadAnew: () => store.setState(({ version }) => ({ version: version + 1 })),
  });
  const blockReason = () => {
    const { locks, conflict } = store.getState();
    return locks.refused ?? (conflict && conflictSentence);
  };
  const edit = createEditRoad({
    projectId: id,
    picture,
    queue,
    blockReason,
    onConflict: (conflict) => store.setState({ conflict }),
    tell: (sentence) => showNotice(sentence, 'error'),
  });
  picture.begin(FILM_PAGE);

  let filmTime = 0;
  /** Shows one scene alone, at the same moment, or the film again where it was left. */
  function show(scene: EnteredScene | null) {
    const { scene: before } = store.getState();
    if (scene?.path === before?.path) return;
    if (!before) filmTime = player.playhead.time();
    player.pause();
    player.seek(scene ? Math.max(0, filmTime - scene.start) : filmTime);
    resetStudio();
    picture.begin(scene?.path ?? FILM_PAGE);
    store.setState({ scene });
  }

  const clipParts = {
    projectId: id,
    edit,
    playhead: player.playhead.time,
    page: () => store.getState().scene?.path ?? FILM_PAGE,
    tell: showNotice,
  };

  const animation = createAnimationEdits({ edit, player, picture });
  const hold = createHandEdits({ edit, picture, tell: showNotice });

  return {
    id,
    path,
    store,
    player,
    picture,
    show,
    edits: {
      timelineBlockReason: blockReason,
      onNotice: showNotice,
      onSeekToTime: player.seek,
      ...createTimelineEdits(edit),
      ...createStageEdits(edit),
      ...createLayerCallbacks({ animation, hold, player, tell: showNotice }),
      ...createDropEdits({ ...clipParts, blockReason }),
      ...createFreezeEdit({ projectId: id, queue, picture, blockReason, tell: showNotice }),
      ...createClipboardEdits({ ...clipParts, read: picture.read }),
    },
    animation,
    /** Takes hold of things of the picture, with their animations. */
    hold,
    history: createHistorySteps({ path, picture, queue, store, tell: showNotice }),
    /** The person has seen what changed outside: the film shows what is on disk. */
    settleConflict() {
      store.setState({ conflict: null });
      picture.reload();
    },
  };
}

export type Film = ReturnType<typeof createFilm>;
