import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

import { agentName, type JobRecord } from './jobRecord.ts';
import type { JobTable } from './jobTable.ts';
import type { WaitParts } from './launchWaits.ts';
import { changeableFilms, holds, runFolders } from './runFolders.ts';
import { type RunHistory, createRunWindows } from './runWindows.ts';

export interface PlaceParts extends Pick<WaitParts, 'holderOf'> {
  history: RunHistory;
  /** Puts what is written in the project into the job's log, until the answer is called. */
  hearWrites?: (job: JobRecord) => () => Promise<void>;
}

/** Where runs work. From before its agent starts to after it has ended, all that a run changes there is kept and heard. */
export function createRunPlaces({ hearWrites, history, holderOf }: PlaceParts, transfer: JobTable['transfer']) {
  const windows = createRunWindows(history, agentName);

  /** Answers the way out, which answers the jobs whose files are known then. */
  return async function enter(job: JobRecord, access: 'auto' | 'full'): Promise<() => Promise<JobRecord[]>> {
    const steps = await windows.join(job, changeableFilms(job.projectPath, job.attachments, access));
    const { readOnlyDirs } = runFolders(job.projectPath, job.attachments, access);
    let endHearing = hearWrites?.(job);
    const stopHearing = async () => endHearing?.().catch((failure: unknown) => noteError(failure, 'runWrites'));

    function assertCanMove(project: Folder) {
      if (!isAtWork(job) || job.own.agent.isDone) throw new Refusal('This request has ended.');
      if (job.kind !== 'run' || job.own.request.apart) throw new Refusal('This request stays with its own project.');
      if (readOnlyDirs.some((folder) => holds(folder, project)))
        throw new Refusal('This request may only read it; the person can ask for changes in its own chat.');
    }

    // The step of the project that it leaves stays open, since the agent's shell still stands there.
    job.own.moveTo = async (project, chatStart) => {
      assertCanMove(project);
      const holder = await holderOf?.(project);
      if (holder) throw new Refusal(`It is open in ${holder.name} too, so this request cannot change it.`);
      assertCanMove(project);
      await transfer(job, project, chatStart, async () => {
        await steps.add(project);
        assertCanMove(project);
      });
      void stopHearing();
      endHearing = hearWrites?.(job);
    };

    return async () => {
      job.own.moveTo = undefined;
      await stopHearing();
      return steps.leave();
    };
  };
}
