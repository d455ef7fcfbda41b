import { markEnded } from '@vantora/runs/foldEvent.ts';
import { type JobRecord, newOwn } from '@vantora/runs/jobRecord.ts';
import type { JobTable } from '@vantora/runs/jobTable.ts';
import type { StepInfo, WriteAnswer } from '@vantora/studio-contracts/history/write.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';

interface OutsideRun {
  job: JobRecord;
  idle: NodeJS.Timeout;
}

/** Longer than any run lasts without a pause: its changes are one step. */
const oneStepMs = 60 * 60_000;

const keyOf = (project: Folder, caller: string) => `${caller}\n${project}`;

/**
 * What another program changes in a film stands in its chat like the work of the app's own agents, to be looked at and
 * taken back. Such a program never says that it is done: it is when it has been quiet for `idleMs`.
 */
export function createOutsideRuns(table: Pick<JobTable, 'add' | 'publish'>, idleMs = 15_000) {
  const runs = new Map<string, OutsideRun>();
  /** Calls that have not been answered yet, by program and film. */
  const calls = new Map<string, number>();

  function end(key: string) {
    const run = runs.get(key);
    runs.delete(key);
    clearTimeout(run?.idle);
    if (!run || !isLive(run.job)) return;
    run.job.status = 'done';
    markEnded(run.job, Date.now());
    table.publish(run.job);
  }

  function endIfQuiet(key: string) {
    if (!calls.has(key)) end(key);
  }

  const newJob = (id: string, project: Folder, caller: string, label: string): JobRecord => ({
    id,
    kind: 'mcp',
    status: 'running',
    projectPath: project,
    from: caller,
    engine: `custom:${caller}`,
    ask: label,
    instruction: label,
    target: null,
    lane: `mcp:${caller}`,
    startedAt: Date.now(),
    ranAt: Date.now(),
    activity: '',
    log: [],
    steps: [],
    own: newOwn(),
  });

  return {
    /** A program that waits for a picture of the film is not quiet: its next change belongs to the same work. */
    async during<Answer>(project: Folder, caller: string, call: () => Promise<Answer>): Promise<Answer> {
      const key = keyOf(project, caller);
      calls.set(key, (calls.get(key) ?? 0) + 1);
      try {
        return await call();
      } finally {
        if (calls.get(key) === 1) calls.delete(key);
        else calls.set(key, calls.get(key)! - 1);
        runs.get(key)?.idle.refresh();
      }
    },
    /** Makes a change a part of the program's work in the film: one card, one step to take back. */
    async change(
      project: Folder,
      caller: string,
      label: string,
      write: (info: StepInfo) => Promise<WriteAnswer>,
    ): Promise<WriteAnswer> {
      const key = keyOf(project, caller);
      const known = runs.get(key);
      const going = known && isLive(known.job) ? known : undefined;
      const written = await write({ label, coalesceKey: `outside ${caller}`, coalesceMs: going ? oneStepMs : 0 });
      if (!written.ok || written.entryId === null) return written;
      // Whoever else wrote in between has ended the step.
      if (!going || runs.get(key)?.job.historyEntryId !== written.entryId) {
        end(key);
        runs.set(key, {
          job: newJob(randomUUID(), project, caller, label),
          idle: setTimeout(endIfQuiet, idleMs, key).unref(),
        });
      }
      const { job } = runs.get(key)!;
      const files = written.files.filter(({ changed }) => changed).map(({ path }) => path);
      // Its changes are counted anew.
      delete job.lineCounts;
      Object.assign(job, { historyEntryId: written.entryId, activity: label });
      job.changedFiles = [...new Set([...(job.changedFiles ?? []), ...files])];
      table.add(job);
      table.publish(job);
      return written;
    },
    endAll: () => [...runs.keys()].forEach(end),
  };
}

export type OutsideRuns = ReturnType<typeof createOutsideRuns>;
