import type { NoticeChannel } from '@vantora/studio-contracts/notices.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { StoreApi } from 'zustand/vanilla';
import { failureSentence } from '../frame/reports.ts';
import type { FilmState } from './filmState.ts';
import type { FilmPicture } from './preview/filmPicture.ts';
import type { SaveQueue } from './saves/saveQueue.ts';

interface HistoryParts {
  path: Folder;
  picture: FilmPicture;
  queue: SaveQueue;
  store: StoreApi<FilmState>;
  tell: NoticeChannel['showNotice'];
}

/** Presses beyond these, while a step is under way, are the key's repetition rather than a wish. */
const MOST_WAITING = 2;

/** Undo and redo of the project's history. */
export function createHistorySteps({ path, picture, queue, store, tell }: HistoryParts) {
  let last: Promise<void> = Promise.resolve();
  let waiting = 0;
  let renamed = false;
  let toldOff: string | undefined;

  async function refresh() {
    const can = await desktop.agent.canStep(path).catch(() => null);
    store.setState({ canUndo: can?.undo ?? false, canRedo: can?.redo ?? false });
    if (can?.off !== undefined && can.off !== toldOff) tell(can.off, 'error');
    if (can) toldOff = can.off;
  }

  async function go(direction: 'undo' | 'redo') {
    // A field that is being typed in gives its value when it loses the focus.
    if (document.activeElement?.matches('input, textarea')) (document.activeElement as HTMLElement).blur();
    await queue.settle();
    // The person means that edit; without this an older one would go.
    if (queue.takeFailure()) return tell(`Your last edit did not save, so nothing was ${direction}ne.`);
    if (renamed) return;
    await queue.between(() => restore(direction));
    return refresh();
  }

  async function restore(direction: 'undo' | 'redo') {
    const answer = await desktop.agent.stepHistory(path, direction);
    if (!answer.ok) return tell(answer.refusal ?? answer.reason);
    // The project is opened again under its new name; what was pressed meanwhile spoke of the old one.
    renamed = answer.renamed !== undefined;
    if (renamed) return;
    const texts = Object.entries(answer.texts ?? {});
    const changes = texts.map(([file, { previous, restored }]) => ({ path: file, before: previous, after: restored }));
    const whole = changes.length > 0 && changes.length === (answer.files?.length ?? changes.length);
    if (!whole || picture.isLoading() || !(await picture.show(changes))) picture.reload(changes);
  }

  return {
    refresh,
    /** One step after another; answers when this one is done. */
    step(direction: 'undo' | 'redo'): Promise<void> {
      if (waiting >= MOST_WAITING) return last;
      waiting += 1;
      last = last
        .then(() => go(direction))
        .catch((failure: unknown) => tell(failureSentence(failure), 'error'))
        .finally(() => {
          waiting -= 1;
          renamed &&= waiting > 0;
        });
      return last;
    },
  };
}
