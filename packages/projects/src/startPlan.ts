import type { JobFacts, JobPlan } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import { admitWhile, heldAs } from './projectHolds.ts';

type Started = NonNullable<JobPlan['started']>;
type PlanEntry = JobPlan['projects'][number];

export interface PlanParts<Job> {
  /** Refuses when no run could begin now. */
  checkStart: (job: Job) => Promise<void>;
  /** Writes the job down and tells the pages. */
  keep: (job: Job) => void;
  /** Makes a project, as a copy of the job's own or a new one. Answers its folder. */
  make: (job: Job, entry: PlanEntry, copy: boolean) => Promise<string>;
  /** Whether a project that was made is still in the list. */
  isListed: (project: string) => Promise<boolean>;
  /** Starts an agent like that of `job`, with its model and effort. Answers the new job's id. */
  run: (job: Job, project: string, brief: string) => Promise<string>;
}

/**
 * An agent's answer can propose projects. Starting makes those that the person ticked, and sets an agent to work in
 * each.
 */
export function createPlanStarter<Job extends JobFacts>({ checkStart, keep, make, isListed, run }: PlanParts<Job>) {
  /** Projects that were made and whose run did not begin: the next start takes them, instead of making them again. */
  const unused = new WeakMap<PlanEntry, string>();

  async function startEach(job: Job, entries: PlanEntry[], started: Started) {
    await checkStart(job);
    keep(job);
    for (const entry of entries) {
      const made = unused.get(entry);
      const projectPath = made && (await isListed(made)) ? made : await make(job, entry, Boolean(job.plan?.copy));
      unused.set(entry, projectPath);
      started.push({ name: entry.name, projectPath, jobId: await run(job, projectPath, entry.brief) });
      keep(job);
    }
  }

  return async (job: Job | undefined, names?: readonly string[]): Promise<Started> => {
    const plan = job?.plan;
    if (!job || !plan) throw new Refusal('That plan is not here any more.');
    if (plan.started) throw new Refusal('That plan has already started.');
    const entries = plan.projects.filter(({ name }) => names?.includes(name) ?? true);
    if (!entries.length) throw new Refusal('Tick at least one project to start.');
    if (isLive(job)) throw new Refusal('The plan can start once the answer is finished.');
    const what = heldAs(job.projectPath);
    if (what) throw new Refusal(`This project is being ${what}. Start the plan when that is done.`);

    const started: Started = (plan.started = []); // no await since the check
    try {
      await admitWhile(job.projectPath, () => startEach(job, entries, started));
      return started;
    } catch (failure) {
      if (!started.length) delete plan.started;
      keep(job);
      throw failure;
    }
  };
}
