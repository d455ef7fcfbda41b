import { StudioFileConflictError } from './saveErrors.ts';

export type SaveOutcome =
  | { status: 'clean' }
  | { status: 'conflict'; error: StudioFileConflictError }
  | { status: 'failed'; error: unknown };

/**
 * Edits are written one after another, so that each finds the text that the last one left. Whoever must see the files as
 * they are on disk (undo, a render) settles first.
 */
export function createSaveQueue() {
  let last: Promise<unknown> = Promise.resolve();
  const pending = new Set<Promise<unknown>>();

  return {
    run<Result>(save: () => Promise<Result>): Promise<Result> {
      const own = last.then(save, save);
      last = own;
      pending.add(own);
      const leave = () => void pending.delete(own);
      own.then(leave, leave);
      return own;
    },

    async settle(): Promise<SaveOutcome> {
      // A field that is being typed in gives its value when it loses the focus.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
      await Promise.resolve();
      let conflict: StudioFileConflictError | undefined;
      let failed: PromiseRejectedResult | undefined;
      while (pending.size) {
        for (const result of await Promise.allSettled([...pending])) {
          if (result.status === 'fulfilled') continue;
          if (result.reason instanceof StudioFileConflictError) conflict ??= result.reason;
          failed ??= result;
        }
      }
      if (conflict) return { status: 'conflict', error: conflict };
      return failed ? { status: 'failed', error: failed.reason } : { status: 'clean' };
    },
  };
}

export type SaveQueue = ReturnType<typeof createSaveQueue>;
