import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import { track } from '@vantora/system/reports/track.ts';
import { randomUUID } from 'node:crypto';
import type { JobRecord } from './jobRecord.ts';
import type { JobTable } from './jobTable.ts';

/** An agent that asks so often does not take the answer. */
const mostRefusals = 30;

interface Wanted {
  /** "picture", "video", for the words of the card. */
  makes?: string;
  prompt?: string;
}

/**
 * Cards in the threads of runs that wanted something which nobody pays for. A project shows each need once, until something
 * has changed about who pays. That may have been while the app was closed, so a card of an earlier launch counts no more.
 */
export function createKeyCards(table: Pick<JobTable, 'all' | 'cancel' | 'find' | 'keep' | 'publish'>) {
  let generation = randomUUID();
  const refusals = new WeakMap<JobRecord, number>();

  return {
    /** Who pays has changed: what lacks now is told anew. */
    forget() {
      generation = randomUUID();
    },
    /** Answers whether there is a new card. */
    show(jobId: string | undefined, need: PayNeed, wanted: Wanted = {}): boolean {
      const job = jobId === undefined ? undefined : table.find(jobId);
      if (!job) return false;
      const count = 1 + (refusals.get(job) ?? 0);
      refusals.set(job, count);
      const stopped = count >= mostRefusals;
      const isTold = table
        .all()
        .filter(({ projectPath }) => projectPath === job.projectPath)
        .some(({ log }) =>
          log.some((entry) => entry.kind === 'zentrikKey' && entry.need === need && entry.key === generation),
        );
      if (!isTold) {
        job.log.push({ kind: 'zentrikKey', at: Date.now(), need, key: generation, stopped, ...wanted });
        table.keep(job);
        table.publish(job);
        track('desktop_zentrik_key_card_shown', { need });
      }
      if (stopped) {
        const message = 'Stopped: it kept asking for something that nobody pays for yet.';
        table.cancel(job.id, { by: 'app', failure: { kind: 'no-credit', engine: job.engine, message } });
      }
      return !isTold;
    },
  };
}

export type KeyCards = Pick<ReturnType<typeof createKeyCards>, 'show'>;
