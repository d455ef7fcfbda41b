/*
 * Puts sync statuses, counts and progress into short English words for the panel, the badge and
 * other views. The number helpers are the base: `digits` feeds `counted`, which feeds the
 * sentences about changes. For a status line, states that carry data are worded in a switch and
 * the others are looked up in a fixed table. Everything here is computed from the arguments, with
 * no state kept.
 */
import type {
  ChangeSummary,
  SnapshotSummary,
  SyncStatus,
  TransferProgress,
} from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { senderOf, senderWords } from './versionSender.ts';

/**
 * The locale is fixed, so 1234 reads "1,234" whatever the computer's own settings are.
 */
export const digits = (count: number): string => count.toLocaleString('en-US');

/** "1 file", "1,234 files". */
export const counted = (count: number, one: string, many = `${one}s`): string =>
  `${digits(count)} ${count === 1 ? one : many}`;

export const changeCount = ({ count }: Pick<ChangeSummary, 'count'>): string => counted(count, 'change');

/** "4 files changed, 1 of them new". */
export function describeChanges({ added, count, removed }: ChangeSummary): string {
  // Parts that are zero become false and are filtered out. With 4 changed, 1 added and 0 removed
  // the result is "4 files changed here: 1 new."
  const details = [added > 0 && `${digits(added)} new`, removed > 0 && `${digits(removed)} removed`].filter(Boolean);
  return `${counted(count, 'file')} changed here${details.length > 0 ? `: ${details.join(', ')}` : ''}.`;
}

/** Whole percents, never more than is there. */
export function percentOf({ bytesDone, bytesTotal, filesDone, filesTotal }: TransferProgress): number {
  // Bytes are preferred, files stand in when there is no byte total, and with neither the result
  // is 0, which avoids dividing by zero. No bytes and 1 of 3 files gives 33.
  const fraction = bytesTotal > 0 ? bytesDone / bytesTotal : filesTotal > 0 ? filesDone / filesTotal : 0;
  // Clamped first, so 1,005 of 1,000 bytes stays at 100. Rounding down keeps 999 of 1,000 at 99.
  return Math.floor(Math.min(1, Math.max(0, fraction)) * 100);
}

/** How a project's sync stands, in a few words. */
export interface SyncStatusLine {
  label: string;
  icon: IconName | 'spinner';
  tone: 'plain' | 'muted' | 'amber' | 'danger';
  /** What a press leads to. */
  hint?: string | undefined;
  badge?: { at: 'count'; text: string };
}

/**
 * `satisfies` checks the lines but keeps their exact keys, so a lookup such as `offLines.other` is
 * known to exist.
 */
const offLines = {
  'signed-out': { label: 'Sync', icon: 'cloud', tone: 'plain', hint: 'sign in' },
  removed: { label: 'Sync', icon: 'cloud', tone: 'plain', hint: 'not in the cloud any more' },
  other: { label: 'Sync off', icon: 'lock', tone: 'muted', hint: 'see why' },
} satisfies Record<string, SyncStatusLine>;

/**
 * A state missing from this table, such as `hidden`, yields undefined, and callers take that as no
 * sync on offer.
 */
const restLines: { [At in SyncStatus['at']]?: SyncStatusLine } = {
  'not-synced': { label: 'Sync', icon: 'cloud', tone: 'plain', hint: 'start syncing' },
  checking: { label: 'Checking', icon: 'spinner', tone: 'muted' },
  'up-to-date': { label: 'Synced', icon: 'cloudCheck', tone: 'plain' },
  'both-changed': { label: 'Both changed', icon: 'warn', tone: 'amber', hint: 'compare' },
  preparing: { label: 'Preparing', icon: 'spinner', tone: 'plain' },
  'waiting-for-zibbo': { label: 'After Zibbo', icon: 'clock', tone: 'muted', hint: 'waiting for Zibbo to finish' },
  finishing: { label: 'Saving', icon: 'spinner', tone: 'plain', hint: 'Zentrik is saving this version' },
  confirming: { label: 'Confirming', icon: 'spinner', tone: 'muted' },
  offline: { label: 'Offline', icon: 'cloudOff', tone: 'muted' },
  failed: { label: 'Sync failed', icon: 'warn', tone: 'danger', hint: 'see why' },
};

/** Nothing where sync is not offered. */
export function syncStatusLine(status: SyncStatus, me: string | undefined): SyncStatusLine | undefined {
  switch (status.at) {
    case 'changes-to-send':
      return {
        ...{ label: 'Sync', icon: 'cloudUp', tone: 'plain', hint: `send ${changeCount(status.changes)}` },
        badge: { at: 'count', text: digits(status.changes.count) },
      };
    case 'update-available':
      return { label: updateLabel(status.latest, me), icon: 'cloudDown', tone: 'plain', hint: 'see what came' };
    case 'sending':
    case 'getting': {
      const verb = status.at === 'sending' ? 'Sending' : 'Getting';
      return { label: `${verb} ${percentOf(status.progress)}%`, icon: 'spinner', tone: 'plain' };
    }
    case 'off':
      // Only this reason names the workspace in its line.
      if (status.reason === 'other-workspace') {
        const { name } = status.workspace;
        return {
          label: `Synced to ${name}`,
          icon: 'cloud',
          tone: 'plain',
          hint: `sign in to ${name} to send or get changes`,
        };
      }
      // Any reason without a line of its own, such as `byok`, reads "Sync off".
      return status.reason === 'signed-out' || status.reason === 'removed' ? offLines[status.reason] : offLines.other;
    default:
      return restLines[status.at];
  }
}

export const updateLabel = (latest: SnapshotSummary, me: string | undefined): string => {
  const sender = senderOf(latest, me);
  // Only a sender with a known name is spoken of, as in "Get Ingrid Holt’s version"; anyone else
  // gets the general words.
  return sender.at === 'named' ? `Get ${senderWords(sender).version}` : 'Get the new version';
};
