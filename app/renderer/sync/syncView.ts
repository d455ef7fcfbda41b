/*
 * Reduces the detailed sync status to the smaller view that the badge and callers outside the
 * panel work with. It is a pure mapping: the same status and person give the same view, and
 * undefined means that no sync is offered.
 */
import type { SyncView } from '@vantora/studio-contracts/sync/projectSync.ts';
import type { SyncOff, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { percentOf } from './syncWords.ts';
import { senderOf } from './versionSender.ts';

/** What a sign-in or a fresh start sets right. */
const startsAnew: readonly SyncOff['reason'][] = ['signed-out', 'removed'];

/** Nothing where sync is not offered. */
export function syncViewOf(status: SyncStatus, me: string | undefined): SyncView | undefined {
  switch (status.at) {
    case 'hidden':
      return undefined;
    case 'off':
      // These reasons look the same as a project that was never synced.
      if (startsAnew.includes(status.reason)) return { at: 'not-synced' };
      return status.reason === 'other-workspace' || status.reason === 'made-elsewhere'
        ? { at: 'other', syncsTo: status.workspace.name }
        : { at: 'other' };
    case 'not-synced':
    case 'up-to-date':
    case 'failed':
      return { at: status.at };
    case 'changes-to-send':
      return { at: 'changes', toSend: status.changes.count };
    case 'offline':
      // Offline, the changes may be unknown (null), which counts as 0.
      return { at: 'offline', toSend: status.changes?.count ?? 0 };
    case 'update-available':
      return { at: 'update', sender: senderOf(status.latest, me), sentAt: status.latest.createdAt };
    case 'both-changed': {
      const { changes, latest } = status;
      // The cloud's version may be missing. Then the sender is just "someone" and the time is
      // null.
      const sender = latest ? senderOf(latest, me) : ({ at: 'someone' } as const);
      return { at: 'both', toSend: changes.count, sender, sentAt: latest?.createdAt ?? null };
    }
    case 'sending':
    case 'getting': {
      const percent = percentOf(status.progress);
      return { at: 'working', progress: { verb: status.at === 'sending' ? 'Sending' : 'Getting', percent } };
    }
    // Takes the steps without measured progress, such as checking and finishing. A new status also
    // lands here unless it gets its own case.
    default:
      return { at: 'working' };
  }
}
