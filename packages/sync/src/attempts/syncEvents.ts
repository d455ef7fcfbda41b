import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import type { SyncTally } from '../engine/syncTally.ts';
import type { SyncBinding } from '../records.ts';
import { failureOf } from '../status/failureOf.ts';

/** How an operation ended: with a status, called off, or with a failure that nobody foresaw. */
export type SyncEnd = SyncStatus | 'cancelled' | 'error';

export type AttemptOutcome =
  | 'published'
  | 'conflict_saved'
  | 'installed'
  | 'no_op'
  | 'blocked'
  | 'offline'
  | 'failed'
  | 'cancelled'
  | 'pending'
  | 'unknown';

const countBuckets: [number, string][] = [
  ...([
    [0, '0'],
    [1, '1'],
    [10, '2_10'],
    [100, '11_100'],
    [1000, '101_1000'],
  ] as [number, string][]),
  [Infinity, 'over_1000'],
];
const sizeBuckets: [number, string][] = [
  [2 ** 20, 'under_1mb'],
  [100 * 2 ** 20, '1mb_100mb'],
  [2 ** 30, '100mb_1gb'],
  [Infinity, 'over_1gb'],
];
const bucketOf = (value: number, buckets: [number, string][]) => buckets.find(([most]) => value <= most)![1];

/** Sizes tell nothing of whose project it is. */
export const amountOf = ({ bytes, files }: Pick<SyncTally, 'bytes' | 'files'>) => ({
  files: bucketOf(files, countBuckets),
  size: bucketOf(bytes, sizeBuckets),
});

/** Only a service's own word for a refusal, never its sentence. */
export function failureFields(end: SyncEnd): { reason?: string; code?: string } {
  if (end === 'error') return { reason: 'error' };
  if (end === 'cancelled') return {};
  const { code, reason } = failureOf(end) ?? {};
  return { ...(reason && { reason }), ...(code && /^[a-z][a-z\d_]{0,63}$/.test(code) && { code }) };
}

/** Whether the person works on somebody else's project. */
export const asEditorOf = ({ sharedFrom }: Pick<SyncBinding, 'sharedFrom'>): 'yes' | 'no' =>
  sharedFrom ? 'yes' : 'no';

interface Ended {
  step: 'send' | 'get';
  tally: SyncTally;
  end: SyncEnd;
  durationMs: number;
  binding?: SyncBinding | undefined;
}

/** What the reports on usage hear of a send or a get that is over; nothing where there is nothing to say. */
export function syncEndEvent({ binding, end, step, tally, ...time }: Ended): [string, ReportFields] | undefined {
  const duration = { duration_ms: Math.max(0, Math.round(time.durationMs)) };
  const at = { ...(tally.stage && { stage: tally.stage }), ...duration };
  if (end === 'cancelled') return ['desktop_sync_cancelled', at];
  if (end === 'error') return ['desktop_sync_failed', { step, reason: 'error', ...at }];
  if (step === 'send' && tally.published) {
    const { published, resolving, resumed } = tally;
    const outcome = published === 'published' ? 'published' : 'conflict';
    const editor = binding && { as_editor: asEditorOf(binding) };
    return ['desktop_sync_sent', { outcome, resolving, resumed, ...editor, ...amountOf(tally), ...duration }];
  }
  if (step === 'get' && tally.received) return ['desktop_sync_received', { ...amountOf(tally), ...duration }];
  const why = failureFields(end);
  return why.reason ? ['desktop_sync_failed', { step, ...why, ...at }] : undefined;
}

const isBlocking = (reason: string) => ['capture', 'too-big', 'limit-reached'].includes(reason);

/** `isOpen`: the service has not said yet what became of it. */
export function attemptOutcome(end: SyncEnd, isOpen = false): AttemptOutcome {
  if (end === 'cancelled') return 'cancelled';
  if (end === 'error') return 'failed';
  switch (end.at) {
    case 'offline':
      return 'offline';
    case 'off':
    case 'hidden':
    case 'both-changed':
      return 'blocked';
    case 'failed':
      return isBlocking(end.failure.reason) ? 'blocked' : 'failed';
    case 'finishing':
    case 'confirming':
      return 'pending';
    default:
      return isOpen ? 'pending' : 'unknown';
  }
}
