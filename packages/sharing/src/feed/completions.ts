import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed } from '../client/reviewFailed.ts';

/** What the reconciler reads and writes of a job. */
export type ReviewedJob = Pick<
  AgentJob,
  'id' | 'projectPath' | 'reviewCompletion' | 'reviewCompletions' | 'reviewResults'
>;

interface CompletionParts<Job extends ReviewedJob> {
  client: Pick<ReviewClient, 'setStatus'>;
  isOn: () => Promise<boolean>;
  projectFor: (project: Folder) => Promise<string | null>;
  jobsOf: (project: Folder) => Job[];
  /** Keeps the job as it is now, and tells the pages. */
  persist: (job: Job) => void;
  refresh: (project: Folder) => Promise<void>;
  /** Work on the project has answered a reviewer. */
  onAnswered: (project: Folder) => Promise<void>;
}

/** Comments of a job that its agent has done, and that the service does not know of yet. */
function due({ reviewCompletion, reviewCompletions = {}, reviewResults = {} }: ReviewedJob): string[] {
  return Object.keys(reviewCompletion?.comments ?? {}).filter(
    (id) => reviewResults[id]?.at === 'done' && !(id in reviewCompletions),
  );
}

/** Resolves on the review page what agents have done. What somebody else has touched meanwhile is left alone. */
export function createCompletions<Job extends ReviewedJob>(parts: CompletionParts<Job>) {
  const { client, isOn, jobsOf, onAnswered, persist, projectFor, refresh } = parts;
  /** By project; true: once more afterwards. */
  const running = new Map<string, boolean>();

  async function complete(project: Folder, projectId: string, job: Job, id: string): Promise<void> {
    const isStill = (await isOn()) && (await projectFor(project)) === projectId;
    const held = job.reviewCompletion?.comments[id];
    if (!isStill || !held || !jobsOf(project).includes(job) || !due(job).includes(id)) return;
    const body = {
      action: 'resolve' as const,
      expected_status_revision: held.statusRevision,
      expected_revision: held.revision,
    };
    const outcome = await client.setStatus(projectId, id, body).then(
      () => 'resolved' as const,
      (failure: unknown) => {
        if (failure instanceof ReviewFailed && [403, 404, 409].includes(failure.status)) return 'superseded' as const;
        noteError(failure, 'reviewCompletionRetry');
        return undefined;
      },
    );
    if (!outcome) return;
    job.reviewCompletions = { ...job.reviewCompletions, [id]: outcome };
    persist(job);
    await refresh(project);
    if (outcome === 'resolved') await onAnswered(project);
  }

  async function run(project: Folder): Promise<void> {
    const projectId = (await isOn()) ? await projectFor(project) : null;
    if (projectId === null) return;
    for (const job of jobsOf(project)) {
      if (job.reviewCompletion?.projectId !== projectId) continue;
      for (const id of due(job)) await complete(project, projectId, job, id);
    }
  }

  return async function reconcile(project: Folder): Promise<void> {
    const key = pathKey(project);
    if (running.has(key)) return void running.set(key, true);
    do {
      running.set(key, false);
      await run(project).catch((failure: unknown) => noteError(failure, 'reviewCompletionReconcile'));
    } while (running.get(key));
    running.delete(key);
  };
}
