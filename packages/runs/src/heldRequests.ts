import type { JobRecord } from './jobRecord.ts';
import type { JobTable } from './jobTable.ts';

/** The clocks of this computer and of the agent's maker differ a little. */
const slackMs = 15_000;
/** Timers do not count the time that the computer sleeps, so the clock is looked at. */
const lookMs = 30_000;

/** Requests that ran into a usage limit go again when it ends, unless the person has gone on otherwise meanwhile. */
export function createHeldRequests(
  table: Pick<JobTable, 'all' | 'find' | 'keep' | 'publish'>,
  again: (job: JobRecord) => void,
) {
  let timer: NodeJS.Timeout | undefined;

  function release(job: JobRecord | undefined): boolean {
    if (job?.heldUntil === undefined) return false;
    delete job.heldUntil;
    table.keep(job);
    table.publish(job);
    return true;
  }

  const isLast = (job: JobRecord) =>
    table
      .all()
      .findLast((other) => other.projectPath === job.projectPath && !other.from && !other.own.request.hidden) === job;

  /** After anything that may have changed who waits. */
  function look(): void {
    clearTimeout(timer);
    let waitMs = Infinity;
    for (const job of table.all().filter(({ heldUntil }) => heldUntil !== undefined)) {
      const leftMs = job.heldUntil! + slackMs - Date.now();
      if (!isLast(job)) release(job);
      else if (leftMs > 0) waitMs = Math.min(waitMs, leftMs, lookMs);
      else if (release(job)) again(job);
    }
    if (waitMs < Infinity) timer = setTimeout(look, waitMs).unref();
  }

  return {
    look,
    /** Before the job's end is told. */
    hold(job: JobRecord) {
      const { kind, resetsAt = 0 } = job.failure ?? {};
      if (kind !== 'usage-limit' || resetsAt <= Date.now() || job.kind !== 'run' || job.trigger || !isLast(job)) return;
      job.heldUntil = resetsAt;
      look();
    },
    cancel: (id: string) => release(table.find(id)),
    stop: () => clearTimeout(timer),
  };
}
