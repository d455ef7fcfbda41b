import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { saveProjectFiles, type TextChange } from '../saves/projectFiles.ts';
import { StudioFileConflictError, StudioRequestError } from '../saves/saveErrors.ts';
import type { SaveQueue } from '../saves/saveQueue.ts';

/** An edit: what becomes of the text of each file, and how its step of the history is called. */
export interface Edit extends StepInfo {
  /** Each computes its result from the text alone, so that it can begin again from a newer one. */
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
  async function plan(files: Edit['files']): Promise<TextChange[]> {
    const changes = await Promise.all(
      [...files].map(async ([path, change]) => {
        const before = await picture.read(path);
        return { path, before, after: change(before) };
      }),
    );
    return changes.filter(({ before, after }) => after !== before);
  }

  async function write({ files, revert: _revert, shown, ...step }: Edit): Promise<void> {
    const changes = await plan(files);
    if (changes.length === 0) return;
    // The picture does not wait for the disk.
    const showing = shown ? undefined : picture.show(changes);
    if (shown) picture.note(changes);
    // What is posted to the film leaves as this task ends, so the request to write begins in the next one.
    else await new Promise((settle) => setTimeout(settle));
    try {
      await saveProjectFiles(projectId, step, changes);
    } catch (failure) {
      const back = changes.map(({ path, before, after }) => ({ path, before: after, after: before }));
      if (shown) picture.note(back);
      else if ((await showing) && !(await picture.show(back))) picture.reload();
      throw failure;
    }
    if ((await showing) === false) picture.reload();
  }

  async function save(change: Edit): Promise<void> {
    try {
      await write(change);
    } catch (failure) {
      if (!(failure instanceof StudioFileConflictError)) throw failure;
      // Somebody else wrote the file, and the page has not heard of it yet: the edit is made anew on their text.
      await picture.follow([...change.files.keys()]);
      await write({ ...change, shown: false });
    }
  }

  return async function edit(change: Edit): Saved {
    const reason = blockReason();
    try {
      if (reason !== null) throw new Refusal(reason);
      await queue.run(() => save(change));
      return { status: 'saved' };
    } catch (failure) {
      change.revert?.();
      // The hand has left something in the film that no file holds.
      if (change.shown) picture.reload();
      if (failure instanceof StudioFileConflictError) {
        onConflict(failure);
        return { status: 'refused', reason: failure.message };
      }
      const sentence = failure instanceof Error ? failure.message : String(failure);
      const isTold = failure instanceof Refusal || failure instanceof StudioRequestError;
      const told = isTold ? sentence : `Could not save it: ${sentence}`;
      tell(told);
      return { status: failure instanceof Refusal ? 'refused' : 'failed', reason: told };
    }
  };
}

export type EditRoad = ReturnType<typeof createEditRoad>;
