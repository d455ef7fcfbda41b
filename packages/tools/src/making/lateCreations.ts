import type { Creations } from '@vantora/making/creations.ts';
import type { createJobControls } from '@vantora/runs/jobControls.ts';
import { stepResultWords } from '@vantora/runs/lateAnswers.ts';
import type { createNotices } from '@vantora/runs/requests/notices.ts';
import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import type { AgentJob, JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

interface LateParts {
  creations: Pick<Creations, 'settled'>;
  /** To an agent that still works, and to whoever is next in its chat. */
  controls: Pick<ReturnType<typeof createJobControls>, 'tell' | 'tellChat'>;
  notices: Pick<ReturnType<typeof createNotices>, 'paidResult'>;
  jobOf: (project: Folder, id: string) => Promise<JobFacts | undefined>;
}

interface Order {
  job: string;
  project: Folder;
}

/** Who has stopped it does not want it to go on by itself; an outside program has no conversation here. */
const goesOn = ({ kind, sessionId, status }: JobFacts) =>
  status !== 'cancelled' && kind !== 'mcp' && Boolean(sessionId);

export const madeNouns = { image: 'picture', video: 'clip', music: 'music', voice: 'voice', avatar: 'video' };

function newsOf({ files, input, message }: CreationRow): string {
  const what = `the ${madeNouns[input.kind]} that you ordered`;
  if (files.length > 1) return stepResultWords(what, { items: files.map(({ path, seconds }) => ({ path, seconds })) });
  return stepResultWords(what, { ...files[0], ...(message && { answer: message }) });
}

/** What agents have ordered and did not wait for: they hear of it while they work, or go on when it is there. */
export function createLateCreations({ controls, creations, jobOf, notices }: LateParts) {
  /** By the id of what was ordered. */
  const orders = new Map<string, Order>();

  /** Nothing for what is still not there: the next launch finds it. */
  async function ended(id: string, project: Folder): Promise<CreationRow | undefined> {
    const row = await creations.settled(project, id);
    return row?.state === 'done' || row?.state === 'failed' ? row : undefined;
  }

  async function tellAtWork(id: string, order: Order): Promise<void> {
    const row = await ended(id, order.project);
    if (row && orders.get(id) === order && controls.tell(order.job, newsOf(row))) orders.delete(id);
  }

  async function tell(id: string, { job, project }: Order): Promise<void> {
    const row = await ended(id, project);
    if (!row) return;
    const { files, input, message } = row;
    const order = { runId: job, providerId: id, noun: madeNouns[input.kind] };
    notices.paidResult(project, { ...order, files, ...(message && { message }) }, () => true);
  }

  async function tellNext(id: string, job: JobFacts): Promise<void> {
    const row = await ended(id, job.projectPath);
    if (row) controls.tellChat(job, newsOf(row));
  }

  const noted = (telling: Promise<void>) =>
    void telling.catch((failure: unknown) => noteError(failure, 'lateCreation'));

  return {
    /** The agent was told that it may come again. */
    expect(id: string, order: Order): void {
      orders.set(id, order);
      noted(tellAtWork(id, order));
    },
    /** It has come again: this call tells it how it ends. */
    isAsked(id: string): void {
      const order = orders.get(id);
      if (order) orders.set(id, { ...order });
    },
    /** It knows how it ended. */
    isKnown: (id: string) => void orders.delete(id),

    /** It was ordered before the app was closed. An agent that goes on with that request may ask for it itself. */
    async resumed(project: Folder, { id, job }: CreationRow): Promise<void> {
      const from = job === undefined || orders.has(id) ? undefined : await jobOf(project, job);
      if (!from || !goesOn(from)) return;
      const order = { job: from.id, project };
      orders.set(id, order);
      await creations.settled(project, id);
      if (orders.get(id) !== order) return;
      orders.delete(id);
      await tell(id, order);
    },

    /** Hears of every change of a request. */
    follow(job: AgentJob): void {
      if (isActive(job)) return;
      for (const [id, order] of orders) {
        if (order.job !== job.id) continue;
        orders.delete(id);
        if (goesOn(job)) noted(tell(id, order));
        else if (job.kind !== 'mcp') noted(tellNext(id, job));
      }
    },
  };
}

export type LateCreations = ReturnType<typeof createLateCreations>;
