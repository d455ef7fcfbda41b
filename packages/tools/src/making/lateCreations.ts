import type { Creations } from '@vantora/making/creations.ts';
import type { createNotices } from '@vantora/runs/requests/notices.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

interface LateParts {
  creations: Pick<Creations, 'settled'>;
  notices: Pick<ReturnType<typeof createNotices>, 'paidResult'>;
}

interface Order {
  job: string;
  project: Folder;
}

/** What agents have ordered and did not wait for: their conversation goes on when it is there. */
export function createLateCreations({ creations, notices }: LateParts) {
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

    /** Hears of every change of a request. */
    follow(job: AgentJob): void {
      if (isActive(job)) return;
      for (const [id, order] of orders) {
        if (order.job !== job.id) continue;
        orders.delete(id);
        // Who has stopped it does not want it to go on by itself; an outside program has no conversation here.
        if (job.status === 'cancelled' || job.kind === 'mcp' || !job.sessionId) continue;
        tell(id, order).catch((failure: unknown) => noteError(failure, 'lateCreation'));
      }
    },
  };
}

export type LateCreations = ReturnType<typeof createLateCreations>;
