import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { readProjectFile, saveProjectFiles, type TextChange } from '../saves/projectFiles.ts';
import { StudioFileConflictError } from '../saves/saveErrors.ts';
import type { SaveQueue } from '../saves/saveQueue.ts';

/** An edit: what becomes of the text of each file, and how its step of the history is called. */
export interface Edit extends StepInfo {
  files: ReadonlyMap<ProjectPath, (text: string) => string>;
  /** Takes back what the page itself has shown already, when nothing was saved. */
  revert?: () => void;
  /** The running film shows the change already. */
  shown?: boolean;
}

interface EditRoadParts {
  projectId: string;
  picture: FilmPicture;
  queue: SaveQueue;
  /** A sentence while nothing may be edited. */
  blockReason: () => string | null;
  onConflict: (conflict: StudioFileConflictError) => void;
  tell: (sentence: string) => void;
}

/** The road of every edit by hand: shown at once, written as text, one step of the history, taken back when it fails. */
export function createEditRoad({ projectId, picture, queue, blockReason, onConflict, tell }: EditRoadParts) {
  async function takeBack(changes: readonly TextChange[]) {
    const back = changes.map(({ path, before, after }) => ({ path, before: after, after: before }));
    if (!(await picture.show(back))) picture.reload();
  }

  async function save({ files, revert, shown, ...step }: Edit): Promise<void> {
    const changes: TextChange[] = [];
    let showing: Promise<boolean> | undefined;
    try {
      const texts = await Promise.all([...files.keys()].map((path) => readProjectFile(projectId, path)));
      [...files].forEach(([path, change], at) => {
        const before = texts[at]!;
        const after = change(before);
        if (after !== before) changes.push({ path, before, after });
      });
      if (changes.length === 0) return;
      // The picture does not wait for the disk.
      if (shown) picture.note(changes);
      else showing = picture.show(changes);
      await saveProjectFiles(projectId, step, changes);
    } catch (failure) {
      revert?.();
      if (shown) picture.reload();
      else if (await showing) await takeBack(changes);
      throw failure;
    }
    if ((await showing) === false) picture.reload();
  }

  return async function edit(change: Edit): Saved {
    const reason = blockReason();
    if (reason !== null) {
      change.revert?.();
      tell(reason);
      return { status: 'refused', reason };
    }
    try {
      await queue.run(() => save(change));
      return { status: 'saved' };
    } catch (failure) {
      if (failure instanceof StudioFileConflictError) {
        onConflict(failure);
        return { status: 'refused', reason: failure.message };
      }
      const sentence = failure instanceof Error ? failure.message : String(failure);
      const told = failure instanceof Refusal ? sentence : `Could not save it: ${sentence}`;
      tell(told);
      return { status: failure instanceof Refusal ? 'refused' : 'failed', reason: told };
    }
  };
}

export type EditRoad = ReturnType<typeof createEditRoad>;
