import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { createStore } from 'zustand/vanilla';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { createPlayer } from '../player/player.ts';
import { FILM_PAGE } from './clipKey.ts';
import { createDropEdits } from './edits/dropEdits.ts';
import { createEditRoad } from './edits/editRoad.ts';
import { createStageEdits } from './edits/stageEdits.ts';
import { createTimelineEdits } from './edits/timelineEdits.ts';
import type { FilmState } from './filmState.ts';
import { createHistorySteps } from './history.ts';
import { createFilmPicture } from './preview/filmPicture.ts';
import { runLockState } from './runLocks.ts';
import { createSaveQueue } from './saves/saveQueue.ts';

const conflictSentence = 'Resolve the external file conflict before editing the timeline.';

/** The open film: its player, the ways to edit it, and what stands in their way. One for each open project. */
export function createFilm({ id, path }: Pick<RecentProject, 'id' | 'path'>) {
  const store = createStore<FilmState>(() => ({
    version: 0,
    conflict: null,
    gone: null,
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

  return {
    id,
    path,
    store,
    player,
    picture,
    edits: {
      timelineBlockReason: blockReason,
      onNotice: showNotice,
      onSeekToTime: player.seek,
      ...createTimelineEdits(edit),
      ...createStageEdits(edit),
      ...createDropEdits({ projectId: id, edit, blockReason, playhead: player.playhead.time, tell: showNotice }),
    },
    history: createHistorySteps({ path, picture, queue, store, tell: showNotice }),
    /** The person has seen what changed outside: the film shows what is on disk. */
    settleConflict() {
      store.setState({ conflict: null });
      picture.reload();
    },
  };
}

export type Film = ReturnType<typeof createFilm>;
