import { AsyncLocalStorage } from 'node:async_hooks';

import { realPathKey } from '../paths/pathKey.ts';

export interface QueueOptions {
  /** What kind of work this is, for those who wait behind it. */
  kind?: string;
  /** Called right before the work starts. `waitedMs` is 0 when nothing was ahead. */
  onWait?: (waitedMs: number, kindsAhead: string[], countAhead: number) => void;
}

interface Queue {
  last: Promise<unknown>;
  waiting: string[];
}

interface Turn {
  key: string;
  over: boolean;
  outer?: Turn;
}

const queues = new Map<string, Queue>();
const turns = new AsyncLocalStorage<Turn>();

/**
 * Runs work on a path after all that was queued for it before, whatever spelling named it. Work that takes the same
 * path again inside its own turn runs at once. For other processes see `withLockFile`.
 *
 * Who needs several takes them in this order: the projects home, the list of recent projects, a project, its files.
 */
export async function withFileLock<Result>(
  path: string,
  work: () => Result | Promise<Result>,
  { kind = 'other', onWait }: QueueOptions = {},
): Promise<Result> {
  const key = realPathKey(path);
  const outer = turns.getStore();
  if (holds(outer, key)) return work();

  const queue = queues.get(key) ?? { last: Promise.resolve(), waiting: [] };
  queues.set(key, queue);
  const ahead = [...queue.waiting];
  queue.waiting.push(kind);
  const asked = performance.now();
  const run = async () => {
    const turn: Turn = { key, over: false, outer };
    try {
      onWait?.(ahead.length ? Math.round(performance.now() - asked) : 0, [...new Set(ahead)], ahead.length);
      return await turns.run(turn, work);
    } finally {
      turn.over = true; // what the work left running no longer owns the path
      queue.waiting.splice(queue.waiting.indexOf(kind), 1);
      if (!queue.waiting.length) queues.delete(key);
    }
  };
  const done = queue.last.then(run);
  queue.last = done.catch(() => {});
  return done;
}

/** Whether the code that asks runs inside a turn on this path. */
export function holdsFileLock(path: string): boolean {
  return holds(turns.getStore(), realPathKey(path));
}

function holds(turn: Turn | undefined, key: string): boolean {
  return turn !== undefined && ((turn.key === key && !turn.over) || holds(turn.outer, key));
}
