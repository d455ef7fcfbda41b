import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

import { cleanLine } from './cleanWords.ts';
import type { JobRecord } from './jobRecord.ts';

/** The history of a project, as far as runs need it. */
export interface RunHistory {
  /**
   * Notes how the project stands. What changes from here to `end`, and was not written as a step of its own, becomes
   * one step. Fails when the state cannot be kept: then no agent may touch the project.
   */
  begin(project: Folder): Promise<{
    /** Nothing when no file has changed. */
    end(by: { who: HistoryStep['who']; label: string }): Promise<HistoryStep | null>;
  }>;
}

interface Window {
  opened: ReturnType<RunHistory['begin']>;
  live: Set<JobRecord>;
  runs: JobRecord[];
}

/** Runs that work in a project at the same time share one step: nobody could tell their changes apart. */
export function createRunWindows(history: RunHistory, nameOf: (engine: string) => string) {
  const windows = new Map<Folder, Window>();

  return {
    /** Answers how to leave the window; that answers the jobs whose files are known now. */
    async join(job: JobRecord): Promise<() => Promise<JobRecord[]>> {
      const { projectPath } = job;
      const window = windows.get(projectPath) ?? { opened: history.begin(projectPath), live: new Set(), runs: [] };
      windows.set(projectPath, window);
      window.live.add(job);
      window.runs.push(job);
      const forget = () => {
        window.live.delete(job);
        if (!window.live.size && windows.get(projectPath) === window) windows.delete(projectPath);
        return window.live.size === 0;
      };
      const opened = await window.opened.catch((failure: unknown) => {
        forget();
        throw failure;
      });
      return async () => {
        if (!forget()) return [];
        const label = cleanLine(job.ask || job.instruction) || 'Request';
        const step = await opened.end({ who: { kind: 'agent', name: nameOf(job.engine) }, label });
        return step ? noteStep(window.runs, step) : [];
      };
    },
  };
}

function noteStep(runs: JobRecord[], { id, files }: HistoryStep): JobRecord[] {
  const paths = files.map(({ path }) => path);
  for (const job of runs) {
    const peers = runs.filter((other) => other !== job).map((other) => other.id);
    Object.assign(job, { historyEntryId: id, historyFiles: paths, changedFiles: paths });
    if (peers.length) job.historyPeers = peers;
  }
  return runs;
}
