import type { JobRecord } from '@vantora/agent-runtime/runs/jobRecord.ts';
import type { JobTable } from '@vantora/agent-runtime/runs/jobTable.ts';
import type { StepInfo, WriteAnswer } from '@vantora/studio-contracts/history/write.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';

/** Changes that follow each other within this time belong to one piece of work. */
const pauseMs = 5 * 60_000;

/**
 * What another program changes in a film stands in its chat like the work of the app's own agents, to be looked at and
 * taken back. Nobody knows when such a program is done, so its card is never at work: it only grows.
 */
export function createOutsideRuns(table: Pick<JobTable, 'add' | 'find' | 'publish'>, now = Date.now) {
  const last = new Map<string, string>();

  const newRun = (project: Folder, caller: string, label: string): JobRecord => ({
    ...{
      id: randomUUID(),
      kind: 'mcp',
      status: 'done',
      projectPath: project,
      from: caller,
      engine: `custom:${caller}`,
    },
    ...{ ask: label, instruction: label, target: null, lane: `mcp:${caller}`, startedAt: now() },
    ...{ activity: '', log: [], steps: [], _stop: new AbortController() },
  });

  return {
    /** Makes a change a part of the program's work in the film: one card, one step to take back. */
    async change(
      project: Folder,
      caller: string,
      label: string,
      write: (info: StepInfo) => Promise<WriteAnswer>,
    ): Promise<WriteAnswer> {
      const key = `outside ${caller}`;
      const written = await write({ label, coalesceKey: key, coalesceMs: pauseMs });
      if (!written.ok || written.entryId === null) return written;
      const known = table.find(last.get(`${key}\n${project}`) ?? '');
      // Whoever else wrote in between has ended the step.
      const run = known?.historyEntryId === written.entryId ? known : newRun(project, caller, label);
      last.set(`${key}\n${project}`, run.id);
      const files = written.files.filter(({ changed }) => changed).map(({ path }) => path);
      // Its changes are counted anew.
      delete run.lineCounts;
      run.historyEntryId = written.entryId;
      run.changedFiles = [...new Set([...(run.changedFiles ?? []), ...files])];
      run.endedAt = now();
      table.add(run);
      table.publish(run);
      return written;
    },
  };
}

export type OutsideRuns = ReturnType<typeof createOutsideRuns>;
