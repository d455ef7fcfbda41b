import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

import { LaunchRefusal } from '@vantora/agents/launch/launch.ts';
import { cleanLine } from './cleanWords.ts';
import type { JobRecord } from './jobRecord.ts';

/** `unpinned`: those of its files that somebody else changed too while it was written. */
type RunStep = HistoryStep & { unpinned?: ProjectPath[] };

/** The history of a project, as far as runs need it. */
export interface RunHistory {
  /**
   * Notes how the project stands. What changes from here to `end`, and was not written as a step of its own, becomes
   * one step. Fails when the state cannot be kept: then no agent may touch the project.
   */
  begin(project: Folder): Promise<{
    /** The same in all steps that the agent writes until then. */
    turn?: string;
    /** Nothing when no file has changed. */
    end(by: { who: HistoryStep['who']; label: string }): Promise<RunStep | null>;
  }>;
}

interface Window {
  opened: ReturnType<RunHistory['begin']>;
  live: Set<JobRecord>;
  runs: JobRecord[];
}

/** Answers the jobs whose files are known now. */
type Leave = () => Promise<JobRecord[]>;

/** Runs that work in a folder at the same time share one step: nobody could tell their changes apart. */
export function createRunWindows(history: RunHistory, nameOf: (job: JobRecord) => string) {
  const windows = new Map<Folder, Window>();

  async function joinOne(job: JobRecord, folder: Folder): Promise<Leave> {
    const window = windows.get(folder) ?? { opened: history.begin(folder), live: new Set(), runs: [] };
    windows.set(folder, window);
    window.live.add(job);
    window.runs.push(job);
    const forget = () => {
      window.live.delete(job);
      if (!window.live.size && windows.get(folder) === window) windows.delete(folder);
      return window.live.size === 0;
    };
    const opened = await window.opened.catch((failure: unknown) => {
      forget();
      throw failure;
    });
    if (opened.turn !== undefined) job.own.turns.set(folder, opened.turn);
    return async () => {
      if (!forget()) return [];
      const label = cleanLine(job.ask || job.instruction) || 'Request';
      const step = await opened.end({ who: { kind: 'agent', name: nameOf(job) }, label });
      return step?.files.length ? noteStep(window.runs, folder, step) : [];
    };
  }

  return {
    /** `others`: films beside the project that the run may change. It works on where one of them keeps no history. */
    async join(job: JobRecord, others: readonly Folder[] = []) {
      const joined = new Map<Folder, Promise<Leave>>();
      /** Fails where the folder's state cannot be kept. */
      async function add(folder: Folder): Promise<void> {
        const joining = joined.get(folder) ?? joinOne(job, folder);
        joined.set(folder, joining);
        await joining.catch((cause: unknown) => {
          joined.delete(folder);
          throw new LaunchRefusal((cause as Error).message, { kind: 'no-restore-point' }, { cause });
        });
      }
      const warn = (folder: Folder) => (failure: Error) =>
        console.warn(`[history] ${folder}: this run is not kept in history:`, failure.cause);
      await add(job.projectPath);
      await Promise.all(others.map((folder) => add(folder).catch(warn(folder))));
      return {
        add,
        /** A folder whose step cannot be written does not cost the others theirs. */
        async leave(): ReturnType<Leave> {
          const noted = (failure: unknown) => (noteError(failure, 'runHistory'), []);
          const left = [...joined.values()].map((joining) => joining.then((leave) => leave()).catch(noted));
          return (await Promise.all(left)).flat();
        },
      };
    },
  };
}

function noteStep(runs: JobRecord[], folder: Folder, { id, files, unpinned }: RunStep): JobRecord[] {
  const paths = files.map(({ path }) => path);
  for (const job of runs) {
    if (job.projectPath !== folder) {
      job.referenceChanges = [...(job.referenceChanges ?? []), { dir: folder, entryId: id, files: paths }];
      continue;
    }
    const peers = runs.filter((other) => other !== job).map((other) => other.id);
    Object.assign(job, { historyEntryId: id, historyFiles: paths, changedFiles: paths });
    if (unpinned?.length) job.unpinned = unpinned;
    if (peers.length) job.historyPeers = peers;
  }
  return runs;
}
