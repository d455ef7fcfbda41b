import type { NoticeChannel } from '@vantora/studio-contracts/notices.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { StoreApi } from 'zustand/vanilla';
import { failureSentence } from '../frame/reports.ts';
import type { FilmState } from './filmState.ts';
import { leaveField } from './leaveField.ts';
import { clipsOfText } from './preview/clipsOfText.ts';
import type { FilmPicture } from './preview/filmPicture.ts';
import type { SaveQueue } from './saves/saveQueue.ts';
import { useStudio } from './store/studioStore.ts';

interface HistoryParts {
  path: Folder;
  /** The file whose clips are shown. */
  page: () => ProjectPath;
  picture: FilmPicture;
  queue: SaveQueue;
  store: StoreApi<FilmState>;
  tell: NoticeChannel['showNotice'];
}

/** A key that is held down asks for no more steps than these ahead. */
const MOST_WAITING = 2;

/** Undo and redo of the project's history. */
export function createHistorySteps({ path, page, picture, queue, store, tell }: HistoryParts) {
  let last: Promise<void> = Promise.resolve();
  let waiting = 0;
  let renamed = false;
  let toldOff: string | undefined;

  async function refresh() {
    const can = await desktop.agent.canStep(path).catch((failure: unknown) => {
      console.warn('[history] could not read whether Undo and Redo have a step:', failure);
      return null;
    });
    if (!can) return; // a press finds out
    store.setState({ canUndo: can.undo, canRedo: can.redo, undoLabel: can.undoLabel, redoLabel: can.redoLabel });
    if (can.off !== undefined && can.off !== toldOff) tell(can.off, 'error');
    toldOff = can.off;
  }

  async function go(direction: 'undo' | 'redo') {
    leaveField();
    const settling = queue.settle({ onlyCurrent: true });
    if (queue.isHeldBack()) await settling;
    // It has its place among the edits from the press on: what is done after it is not what it means.
    await queue.between(async () => {
      await settling;
      // The person means that edit; without this an older one would go.
      if (queue.takeFailure()) tell(`Your last edit did not save, so nothing was ${direction}ne.`);
      else if (!renamed) await restore(direction);
    });
    return refresh();
  }

  async function restore(direction: 'undo' | 'redo') {
    const answer = await desktop.agent.stepHistory(path, direction);
    if (!answer.ok) return tell(answer.reason);
    // The project is opened again under its new name; what was pressed meanwhile spoke of the old one.
    renamed = answer.renamed !== undefined;
    if (renamed) return;
    const texts = Object.entries(answer.texts ?? {});
    const changes = texts.map(([file, { previous, restored }]) => ({ path: file, before: previous, after: restored }));
    const whole = changes.length > 0 && changes.length === (answer.files?.length ?? changes.length);
    const shown = showClips(changes.find((change) => change.path === page())?.after);
    if (whole && !picture.isLoading() && (await picture.show(changes))) {
      shown?.reached();
      return shown?.kept();
    }
    picture.reload(changes);
    picture.onceCurrent(() => {
      shown?.reached();
      shown?.kept();
    });
  }

  /** The timeline goes back at once; the film may have to be loaded anew. */
  function showClips(html: string | undefined) {
    const { known, showAhead } = useStudio.getState();
    const clips = html === undefined ? [] : clipsOfText(html, known.values());
    return clips.length > 0 ? showAhead(() => clips) : undefined;
  }

  return {
    refresh,
    /** One step after another; answers when this one is done. */
    step(direction: 'undo' | 'redo', { isRepeated = false } = {}): Promise<void> {
      if (isRepeated && waiting >= MOST_WAITING) return last;
      waiting += 1;
      last = go(direction)
        .catch((failure: unknown) => tell(failureSentence(failure), 'error'))
        .finally(() => {
          waiting -= 1;
          renamed &&= waiting > 0;
        });
      return last;
    },
  };
}
