/*
 * Lets the app use the job table for its own ends. runUnderProject carries the app's own work as a
 * hidden job, and askEngineOnce puts one question to an agent and gives back its words. Both turn
 * the end of a job into the result or failure of a promise.
 */
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

import { markEnded } from './foldEvent.ts';
import type { JobTable } from './jobTable.ts';

// Work of the app itself. It stands in the job table, so that it keeps its project from moving and ends with it.

export function runUnderProject<Result>(
  table: Pick<JobTable, 'enqueue' | 'find'>,
  projectPath: Folder,
  work: (stillRunning: () => boolean, signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  return new Promise((settle, fail) => {
    const id = table.enqueue({
      ...{ projectPath, engine: 'app', instruction: '' },
      inner: {
        hidden: true,
        async work(job) {
          try {
            settle(await work(() => isLive(job), job.own.stopping.signal));
          } catch (failure) {
            fail(failure);
          }
          // A job that was cancelled meanwhile keeps its status. Work that failed ends as done all
          // the same, for its error has gone to the caller.
          if (isLive(job)) job.status = 'done';
          markEnded(job, Date.now());
        },
      },
    });
    // Work that is left in the queue is refused, so the caller does not wait on a table that is
    // closing.
    if (table.find(id)?.status === 'queued') fail(new Refusal('Vantora is closing.'));
  });
}

interface OneQuestion {
  engine: string;
  project: Folder;
  system?: string;
  effort?: string;
  timeoutMs: number;
  signal?: AbortSignal;
}

/** The words of any agent on one question, outside every conversation. */
export async function askEngineOnce(
  table: Pick<JobTable, 'cancel' | 'enqueue' | 'ended' | 'find'>,
  prompt: string,
  { effort, engine, project, signal, system, timeoutMs }: OneQuestion,
): Promise<string> {
  const stop = AbortSignal.any([timeLimit(timeoutMs), ...(signal ? [signal] : [])]);
  // A signal that has already aborted fires no event, so the listener below would miss it.
  stop.throwIfAborted();
  const instruction = [system, prompt].filter(Boolean).join('\n\n');
  const id = table.enqueue({
    projectPath: project,
    engine,
    effort,
    instruction,
    fresh: true,
    inner: { hidden: true, apart: true },
  });
  const job = table.find(id)!;
  const cancel = () => table.cancel(id, { by: 'app' });
  stop.addEventListener('abort', cancel);
  await table.ended(id);
  stop.removeEventListener('abort', cancel);
  if (job.status === 'done') return job.message ?? '';
  // A time limit or the caller's abort is thrown with its own reason; other ends become a Refusal.
  stop.throwIfAborted();
  throw new Refusal(job.failure?.message ?? 'Vantora is closing.');
}
