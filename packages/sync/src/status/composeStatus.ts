import type {
  ChangeSummary,
  NamedSpace,
  SnapshotSummary,
  SyncStatus,
} from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { SyncRefusal } from '../api/syncApiError.ts';
import type { Capture, SyncBinding, SyncedFile } from '../records.ts';

/** What the service said of a project when it was last asked. */
export type RemoteState =
  | { at: 'known'; latest: SnapshotSummary | null; openConflictIds: string[] }
  | { at: 'offline' }
  | RemoteRefusal;

export interface RemoteRefusal {
  at: 'refused';
  kind: SyncRefusal;
  code: string | null;
  retryAfterMs: number | null;
}

/** Workspaces for which the service has said that it does not sync. */
type SpaceRefusal = 'not-enabled' | 'byok';

/** Where a project belongs, where that is not the workspace that the person is signed in to. */
export type Placement =
  | { at: 'other-workspace'; workspace: NamedSpace; signedIn: NamedSpace }
  /** The person is no longer in the project's workspace. */
  | { at: 'gone' };

export interface StatusInputs {
  refusal: SpaceRefusal | null;
  /** What a send or get that runs has told last. */
  activity: SyncStatus | null;
  placement: Placement | null;
  local: Capture;
  binding: Pick<SyncBinding, 'base' | 'owner' | 'sharedFrom'>;
  remote: RemoteState;
  /** All files of the last send are up, and the service looks at them. */
  isBeingSaved: boolean;
}

/** How a bound project of somebody who is signed in stands. */
export function composeStatus(inputs: StatusInputs): SyncStatus {
  const { activity, binding, isBeingSaved, local, placement, refusal, remote } = inputs;
  if (refusal === 'not-enabled') return { at: 'hidden' };
  if (activity) return activity;
  const changes = local.at === 'captured' ? changesSince(binding.base?.manifest.files ?? [], local) : null;
  if (placement?.at === 'gone') return noAccess(binding, changes);
  if (placement) return { ...placement, at: 'off', reason: placement.at, changes };
  if (refusal === 'byok') return { at: 'off', reason: 'byok' };
  const refused = remote.at === 'refused' ? refusedStatus(remote, binding, changes) : null;
  if (refused && refused.at !== 'failed') return refused;
  if (local.at === 'problems') return { at: 'failed', failure: { reason: 'capture', problems: local.problems } };
  if (local.at === 'too-big') return { at: 'off', reason: 'too-big', tooBig: local.over };
  if (refused) return refused;
  if (isBeingSaved) return { at: 'finishing' };
  if (remote.at !== 'known') return { at: 'offline', changes };
  return knownStatus(binding.base?.snapshotId ?? null, changes!, remote);
}

function knownStatus(
  base: string | null,
  changes: ChangeSummary,
  { latest, openConflictIds }: RemoteState & { at: 'known' },
): SyncStatus {
  const hasMoved = (latest?.id ?? null) !== base;
  if (openConflictIds.length || (hasMoved && changes.count)) {
    return { at: 'both-changed', changes, latest: hasMoved ? latest : null, conflictSnapshotIds: openConflictIds };
  }
  if (hasMoved && latest) return { at: 'update-available', latest };
  if (changes.count || base === null) return { at: 'changes-to-send', changes };
  return { at: 'up-to-date', snapshotId: base };
}

type Whose = Pick<SyncBinding, 'owner' | 'sharedFrom'>;

const noAccess = ({ owner, sharedFrom }: Whose, changes: ChangeSummary | null): SyncStatus => ({
  ...{ at: 'off', reason: 'no-access', workspace: owner?.name ?? null, changes },
  ...(sharedFrom?.owner && { sharedBy: sharedFrom.owner }),
});

const lostAccess: SyncRefusal[] = ['composition-not-found', 'not-found', 'forbidden', 'no-write-role'];

/** The person may no longer do here what they could; what is known of their workspaces may be out of date. */
export const isAccessChanged = (kind: SyncRefusal) => lostAccess.includes(kind);

export function refusedStatus(
  { code, kind, retryAfterMs }: Omit<RemoteRefusal, 'at'>,
  binding: Whose,
  changes: ChangeSummary | null,
): SyncStatus {
  if (binding.sharedFrom && isAccessChanged(kind)) return noAccess(binding, changes);
  switch (kind) {
    case 'not-enabled':
      return { at: 'hidden' };
    case 'byok':
    case 'no-write-role':
    case 'signed-out':
    case 'limit-reached':
      return { at: 'off', reason: kind };
    case 'composition-not-found':
      return { at: 'off', reason: 'removed' };
    case 'not-found':
    case 'forbidden':
      return noAccess(binding, changes);
    case 'offline':
      return { at: kind, changes };
    case 'rate-limited':
      return { at: 'failed', failure: { reason: kind, retryAfterMs } };
    default:
      return { at: 'failed', failure: { reason: 'server', code } };
  }
}

/** How a folder differs from the last state that both sides hold. */
function changesSince(base: readonly SyncedFile[], { manifest }: Capture & { at: 'captured' }): ChangeSummary {
  const before = new Map(base.map(({ path, sha256 }) => [path, sha256]));
  let [added, changed] = [0, 0];
  for (const { path, sha256 } of manifest.document.files) {
    const known = before.get(path);
    if (known === undefined) added++;
    else if (known !== sha256) changed++;
    before.delete(path);
  }
  return { count: added + changed + before.size, added, removed: before.size };
}
