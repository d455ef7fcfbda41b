import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { StudioFileConflictError } from './saveErrors.ts';

export type SaveOutcome =
  | { status: 'clean' }
  | { status: 'conflict'; error: StudioFileConflictError }
  | { status: 'failed'; error: unknown };

export interface SavePause {
  consecutiveFailures: number;
  error: unknown;
}

interface SaveQueueOptions {
  /** So many failures in a row pause it. */
  failureThreshold?: number;
  /** Answers the sentence with which edits are refused from now on. */
  onOpen: (pause: SavePause) => string;
}

/**
 * Edits are written one after another, so that each finds the text that the last one left. When nothing gets through, it
 * takes no more until `reset`; an edit that clashes with another program's is refused alone. Whoever must see the files as
 * they are on disk (undo, a render) settles first.
 */
export function createSaveQueue({ failureThreshold = 3, onOpen }: SaveQueueOptions) {
  let last: Promise<unknown> = Promise.resolve();
  let failures = 0;
  let paused: string | null = null;
  /** Why the last edit was not saved, where it was not. */
  let lastFailure: unknown;
  const pending = new Set<Promise<unknown>>();
  const holders = new Set<() => unknown>();

  async function attempt<Result>(save: () => Promise<Result>): Promise<Result> {
    if (paused !== null) throw new Refusal(paused);
    try {
      const result = await save();
      failures = 0;
      lastFailure = undefined;
      return result;
    } catch (error) {
      if (error instanceof Refusal) throw error; // nothing was tried
      lastFailure = error;
      if (error instanceof StudioFileConflictError) throw error; // the disk has answered
      failures += 1;
      if (failures >= failureThreshold) paused = onOpen({ consecutiveFailures: failures, error });
      throw error;
    }
  }

  return {
    run<Result>(save: () => Promise<Result>): Promise<Result> {
      const own = last.then(() => attempt(save));
      const leave = () => void pending.delete(own);
      pending.add(own);
      last = own.then(leave, leave);
      return own;
    },

    /** Whether what is handed over now is written at once. */
    isFree: () => pending.size === 0 && paused === null,

    /** For work that is no save and must not overlap one: the picture is ahead of the disk for as long as a save lasts. */
    between<Result>(work: () => Promise<Result>): Promise<Result> {
      const own = last.then(work);
      last = own.catch(() => undefined);
      return own;
    },

    /** For whoever shows a change that is not on its way yet: `save` hands it over. Returns its stop. */
    beforeSettling(save: () => unknown): () => void {
      holders.add(save);
      return () => void holders.delete(save);
    },

    /** Work that will hand over an edit in the end: who settles waits for it. */
    expect<Result>(work: Promise<Result>): Promise<Result> {
      const wait = () => work;
      holders.add(wait);
      const forget = () => void holders.delete(wait);
      work.then(forget, forget);
      return work;
    },

    /** Whether somebody shows a change that only `settle` brings on its way. */
    isHeldBack: () => holders.size > 0,

    /** `onlyCurrent`: what begins meanwhile is not waited for. */
    async settle({ onlyCurrent = false } = {}): Promise<SaveOutcome> {
      const failed: unknown[] = [];
      let waiting: unknown[] = [...[...holders].map(async (save) => save()), ...pending];
      while (waiting.length > 0) {
        const results = await Promise.allSettled(waiting);
        const reasons = results.flatMap((result) => (result.status === 'rejected' ? [result.reason as unknown] : []));
        // An edit that was refused has left nothing unsaved.
        failed.push(...reasons.filter((reason) => paused !== null || !(reason instanceof Refusal)));
        waiting = onlyCurrent ? [] : [...pending];
      }
      const conflict = failed.find((error) => error instanceof StudioFileConflictError);
      if (conflict) return { status: 'conflict', error: conflict };
      return failed.length > 0 ? { status: 'failed', error: failed[0] } : { status: 'clean' };
    },

    /** Whether the last edit was not saved. Told once: who asks again knows it. */
    takeFailure(): boolean {
      const hasFailed = lastFailure !== undefined;
      lastFailure = undefined;
      return hasFailed;
    },

    reset() {
      failures = 0;
      lastFailure = undefined;
      paused = null;
    },
  };
}

export type SaveQueue = ReturnType<typeof createSaveQueue>;
