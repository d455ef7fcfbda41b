/*
 * Works out the header badge of a project: label, icon, tone and spoken name. The status is first
 * reduced by `syncViewOf`, and the look is chosen from that view, with `syncStatusLine` adding the
 * hint for the spoken name. A combination of both versions can replace the look. No state is kept,
 * and a status without a view gives no badge.
 */
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { systemWords } from '../frame/platform.ts';
import type { Combining } from './syncStore.ts';
import { syncViewOf } from './syncView.ts';
import { digits, syncStatusLine, updateLabel } from './syncWords.ts';

/** The badge in a project's header. It is quiet until it needs the person. */
export interface SyncFace {
  label: string;
  /** For those who cannot see it. */
  name: string;
  icon: IconName | 'spinner';
  tone: 'plain' | 'ink' | 'amber' | 'danger';
  /** Of a transfer under way. */
  percent?: number;
}

/** Nothing where sync is not offered. */
export function syncFaceOf(
  status: SyncStatus,
  me: string | undefined,
  combining: Combining | null = null,
): SyncFace | undefined {
  // A combination counts only while both sides differ. `undone` has no entry in `combinedLooks`,
  // so the badge falls back to "Choose what to keep".
  const combined = status.at === 'both-changed' && combining && combinedLooks[combining.at];
  const look = combined || lookOf(status, me);
  // A combined look drops the hint, as that belongs to the plain status. Two edits give "Sync: 2
  // to upload, send 2 changes".
  const hint = combined ? undefined : syncStatusLine(status, me)?.hint;
  return look && { ...look, name: `Sync: ${look.label}${hint ? `, ${hint}` : ''}` };
}

const combinedLooks: { [At in Combining['at']]?: Omit<SyncFace, 'name'> } = {
  working: { label: 'Combining both…', icon: 'spinner', tone: 'plain' },
  waiting: { label: 'Send combined version', icon: 'cloudUp', tone: 'ink' },
};

function lookOf(status: SyncStatus, me: string | undefined): Omit<SyncFace, 'name'> | undefined {
  const view = syncViewOf(status, me);
  switch (view?.at) {
    case undefined:
      return undefined;
    case 'not-synced':
      return { label: `On this ${systemWords.computer}`, icon: 'laptop', tone: 'plain' };
    case 'up-to-date':
      return { label: 'Synced', icon: 'cloudCheck', tone: 'plain' };
    case 'changes':
      // A count of 0 can still arrive as changes to send, and then reads as synced.
      return view.toSend > 0
        ? { label: `${digits(view.toSend)} to upload`, icon: 'cloudUp', tone: 'plain' }
        : { label: 'Synced', icon: 'cloudCheck', tone: 'plain' };
    // This view comes only from `update-available`; the test on the status is there to narrow its
    // type.
    case 'update':
      return {
        label: status.at === 'update-available' ? updateLabel(status.latest, me) : '',
        icon: 'cloudDown',
        tone: 'ink',
      };
    case 'both':
      return { label: 'Choose what to keep', icon: 'compare', tone: 'amber' };
    case 'offline':
      return { label: 'Offline', icon: 'cloudOff', tone: 'plain' };
    case 'failed':
      return { label: 'Sync failed', icon: 'warn', tone: 'danger' };
    case 'working': {
      const { progress } = view;
      // Steps such as checking or preparing have no measured progress, so no percent is given.
      if (!progress) return { label: 'Syncing…', icon: 'spinner', tone: 'plain' };
      const words = progress.verb === 'Sending' ? 'Syncing to the cloud' : 'Getting';
      return { label: `${words} · ${progress.percent}%`, icon: 'spinner', tone: 'plain', percent: progress.percent };
    }
    case 'other': {
      // The view `other` comes only from an `off` status, for which `syncStatusLine` always has a
      // line, so the `!` holds.
      const { icon, label } = syncStatusLine(status, me)!;
      return { label, icon, tone: 'plain' };
    }
  }
}
