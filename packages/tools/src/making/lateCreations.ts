import type { Creations } from '@vantora/making/creations.ts';
import type { createNotices } from '@vantora/runs/requests/notices.ts';
import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import type { AgentJob, JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

interface LateParts {
  creations: Pick<Creations, 'settled'>;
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

/** What agents have ordered and did not wait for: their conversation goes on when it is there. */
export function createLateCreations({ creations, jobOf, notices }: LateParts) {
  /** By the id of what was ordered. */
  const orders = new Map<string, Order>();

  async function tell(id: string, { job, project }: Order): Promise<void> {
    const row = await creations.settled(project, id);
    // What is still not there is found by the next launch.
    if (row?.state !== 'done' && row?.state !== 'failed') return;
    const { files, message } = row;
    notices.paidResult(project, { runId: job, providerId: id, files, ...(message && { message }) }, () => true);
  }

  return {
    /** The agent was told to come again. */
    expect: (id: string, order: Order) => void orders.set(id, order),
    /** It has come again, and knows how it ended. */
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
        if (!goesOn(job)) continue;
        tell(id, order).catch((failure: unknown) => noteError(failure, 'lateCreation'));
      }
    },
  };
}

export type LateCreations = ReturnType<typeof createLateCreations>;
