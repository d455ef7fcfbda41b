/*
 * Follows one sync run and tells the usage reports about it. `measureRun` joins the attempt to its
 * operation, sends the start event, then replaces `run.report` and `run.stage` with wrappers that
 * measure waits and stages and still pass everything on. What the run achieved is read from
 * `run.tally`, at the moment an event is sent. The caller closes the attempt with the returned
 * `end`, which finishes an open wait before it sends the closing events.
 */
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { track } from '@vantora/system/reports/track.ts';
import { randomUUID } from 'node:crypto';
import type { SyncRun } from '../engine/syncRun.ts';
import type { SyncBinding } from '../records.ts';
import { type AttemptOutcome, attemptOutcome, failureFields, type SyncEnd, syncEndEvent } from './syncEvents.ts';
import { operationKey, type SyncOperations } from './syncOperations.ts';

export interface Measured {
  step: 'send' | 'get';
  /** Where the person began it. */
  entry: 'project' | 'open_cloud' | 'duplicate_cloud' | 'share_link';
}

export interface Attempt extends ReportFields {
  sync_attempt_id: string;
  entry: Measured['entry'];
}

const waits: SyncStatus['at'][] = ['waiting-for-zibbo', 'finishing', 'confirming'];
const isSettled: SyncStatus['at'][] = ['up-to-date', 'changes-to-send'];

/** Whose version it is about. */
function sourceOf({ seen, sharedFrom }: SyncBinding, step: Measured['step'], me: string | undefined) {
  // A shared project counts as such even when the latest version is the person's own. On a send
  // `by` is false, so the answer is `self`; on a get with `createdBy` 'bo' and `me` 'ada' it is
  // `teammate`, and so it is when `me` is not given.
  if (sharedFrom) return 'share_link';
  const by = step === 'get' && seen?.latest?.createdBy;
  return by && by !== me ? 'teammate' : 'self';
}

/**
 * Tells the reports on usage how an operation goes: its stages, what it waits for, and its end. Tries of one thing can be
 * told from new ones; nothing says whose project it is, or what is in it.
 */
export function measureRun(run: SyncRun, { entry, step }: Measured, operations: SyncOperations, me?: string) {
  const key = operationKey(run.key, step);
  const begunAt = performance.now();
  const attempt: Attempt = {
    ...{ sync_contract_version: 'attempts_v1', sync_attempt_id: randomUUID(), step, entry },
    ...operations.join(key, Date.now()),
    source: sourceOf(run.binding, step, me),
  };
  const since = (ms: number) => ({ duration_ms: Math.round(performance.now() - ms) });
  // A function, so that an upload id which enters the tally during the run still reaches the
  // events after it.
  const upload = () => run.tally.uploadOperationId && { sync_upload_operation_id: run.tally.uploadOperationId };
  track('desktop_sync_attempt_started', attempt);

  let waiting: { state: string; at: number } | undefined;
  function noteWait(now: SyncStatus['at'] | undefined) {
    // The same state told again keeps its first clock: `finishing` at 0 s and 2 s, then
    // `confirming` at 5 s, gives one finished wait of 5000 ms and begins another.
    if (waiting?.state === now) return;
    if (waiting) track('desktop_sync_wait_finished', { ...attempt, state: waiting.state, ...since(waiting.at) });
    waiting = now && waits.includes(now) ? { state: now, at: performance.now() } : undefined;
  }

  // Both are taken out before they are replaced, or the wrappers would call themselves. They are
  // called without `run` as their `this`.
  const { report, stage } = run;
  run.report = (status) => {
    noteWait(status.at);
    report(status);
  };
  run.stage = async (name, work) => {
    const at = performance.now();
    const tell = (outcome: string) =>
      track('desktop_sync_stage_finished', { ...attempt, ...upload(), stage: name, outcome, ...since(at) });
    try {
      const result = await stage(name, work);
      tell('returned');
      return result;
    } catch (failure) {
      // An abort decides the word, whatever was thrown. The failure goes on to the caller
      // unchanged.
      tell(run.signal.aborted ? 'cancelled' : 'threw');
      throw failure;
    }
  };

  function outcomeOf(end: SyncEnd): AttemptOutcome {
    const { published, received } = run.tally;
    // What was done outweighs how the run ended: a version that was published stays `published`
    // even if a later step failed.
    if (published || received) return published ?? 'installed';
    const outcome = attemptOutcome(end, run.binding.inflight !== null);
    // `up-to-date` with nothing in flight comes back as `unknown` and becomes `no_op`; with
    // something in flight it is `pending` and stays so.
    return outcome === 'unknown' && typeof end !== 'string' && isSettled.includes(end.at) ? 'no_op' : outcome;
  }

  /** Whether all that was promised has come, and found its place. */
  function tellIntegrity(end: SyncEnd) {
    const { files, received, skipped, stage: last } = run.tally;
    // Without a received version there is something to tell only if the run stopped in its
    // download.
    if (!received && last !== 'download') return;
    const isCorrupt = failureFields(end).code === 'download_corrupt';
    const outcome = received ? (skipped ? 'partial' : 'pass') : isCorrupt ? 'fail' : 'unknown';
    const check = { check: 'integrity', outcome, checked: received ? files : 0, skipped };
    track('desktop_sync_snapshot_checked', { ...attempt, ...check });
  }

  return {
    /** For what is told of this attempt later. */
    attempt,
    end(end: SyncEnd): void {
      noteWait(undefined);
      tellIntegrity(end);
      const outcome = outcomeOf(end);
      operations.end(key, outcome, Date.now());
      const { resolving, resumed, stage: last } = run.tally;
      track('desktop_sync_attempt_finished', {
        ...{ ...attempt, ...upload(), outcome, ...since(begunAt), ...(last && { stage: last }) },
        ...{ ...failureFields(end), resumed, resolving },
      });
      const told = syncEndEvent({
        ...{ step, end, tally: run.tally, binding: run.binding, durationMs: performance.now() - begunAt },
      });
      // Attempts begun elsewhere than in the project send only the attempt events.
      if (told && entry === 'project') track(...told);
    },
  };
}
