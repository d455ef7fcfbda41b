import type { SendOptions } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { randomUUID } from 'node:crypto';
import type { SyncRun } from '../engine/syncRun.ts';
import type { CheckedManifest, SendSummary, SendUnderWay } from '../records.ts';

const mostConflicts = 20;

/** What a new version builds on, and which conflicts it ends. */
export interface SendPlan {
  baseSnapshotId: string | null;
  resolves: string[];
  summary: SendSummary | null;
}

export function planSend({ binding }: Pick<SyncRun, 'binding'>, options: SendOptions): SendPlan {
  const named = new Set(options.resolvesConflictSnapshotIds);
  if (named.size > mostConflicts) throw new Error(`One send can resolve at most ${mostConflicts} conflicts.`);
  const summary = options.summary ?? null;
  // Whoever ends conflicts has seen the latest version. One that has come since is not written over.
  const expected = named.size ? options.expectedLatestSnapshotId : undefined;
  const baseSnapshotId = expected ?? binding.base?.snapshotId ?? null;
  const resolves = [...named].filter((id) => id !== baseSnapshotId).sort();
  return { baseSnapshotId, resolves, summary };
}

/** A send that is about to begin. It is written down before the service hears of it. */
export function newSend({ baseSnapshotId, resolves, summary }: SendPlan, manifest: CheckedManifest): SendUnderWay {
  return {
    idempotencyKey: randomUUID(),
    baseSnapshotId,
    resolvesConflictSnapshotIds: resolves,
    summary,
    manifest: manifest.document,
    manifestSha256: manifest.sha256,
    uploadId: null,
    snapshotId: null,
    uploadDeadline: null,
    verificationDeadline: null,
    begunAt: Date.now(),
    sent: [],
    multipart: {},
  };
}

/** Whether a send that was begun earlier brings what this one would. One without words takes over those of the earlier. */
export function isSameSend(record: SendUnderWay, plan: SendPlan, manifest: CheckedManifest): boolean {
  return (
    record.manifestSha256 === manifest.sha256 &&
    record.baseSnapshotId === plan.baseSnapshotId &&
    record.resolvesConflictSnapshotIds.join() === plan.resolves.join() &&
    (plan.summary === null || plan.summary.text === record.summary?.text)
  );
}
