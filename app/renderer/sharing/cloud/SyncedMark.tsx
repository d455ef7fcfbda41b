import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useWorkspaces } from '../../account/workspaces.ts';
import { syncStatusLine } from '../../sync/syncWords.ts';
import { useSync } from '../../sync/syncStore.ts';
import { useCloud } from './cloudStore.ts';

/** A project that syncs with a workspace in which the person is not just now, or to which they have no way any more. */
interface Away {
  at: 'elsewhere' | 'no-access';
  workspace: string;
}

function useAway(project: Folder): Away | undefined {
  const binding = useCloud(({ list }) =>
    list?.at === 'listed' ? list.here.find(({ projectPath }) => projectPath === project) : undefined,
  );
  const { known, spaces } = useWorkspaces();
  if (!binding?.away) return undefined;
  const space = spaces.find(({ id }) => id === binding.ownerSpaceId);
  if (known && !space) return { at: 'no-access', workspace: 'another workspace' };
  return { at: 'elsewhere', workspace: space?.name ?? 'another workspace' };
}

const labelOf = ({ at, workspace }: Away) =>
  at === 'no-access' ? 'Syncs with a workspace that you no longer have access to' : `Synced to ${workspace}`;

/** Whether a project syncs, and where, in words; nothing for one that does not. */
export function useSyncedLabel(path: Folder): string | undefined {
  const isSynced = useCloud(
    ({ list }) => list?.at === 'listed' && list.here.some(({ projectPath }) => projectPath === path),
  );
  const away = useAway(path);
  return isSynced ? (away ? labelOf(away) : 'Synced') : undefined;
}

/** The same as a sign beside its name. `tagged`: its picture tells already where it belongs. */
export function SyncedMark({ path, tagged }: { path: Folder; tagged: boolean }) {
  const label = useSyncedLabel(path);
  const away = useAway(path);
  if (!label || (tagged && away)) return null;
  if (away?.at === 'no-access') {
    return (
      <span role="img" data-synced-mark="away" aria-label={label} title={label} className="flex-none">
        <Badge>
          <Icon name="lock" size={12} /> No access
        </Badge>
      </span>
    );
  }
  return <StatusMark path={path} label={label} />;
}

/** Of a project that syncs alone: each one's state costs a question to the main process. */
function StatusMark({ path, label }: { path: Folder; label: string }) {
  const status = useSync(path, (sync) => sync.status);
  const line = status && syncStatusLine(status, undefined);
  return (
    <span
      role="img"
      data-synced-mark="synced"
      aria-label={label}
      title={[line?.label ?? label, line?.hint].filter(Boolean).join(', ')}
      className="flex-none text-ink-3"
    >
      <Icon name="cloud" size={14} />
    </span>
  );
}

/** On a picture: the project belongs to another workspace. */
export function AwayTag({ path }: { path: Folder }) {
  const away = useAway(path);
  if (!away) return null;
  return (
    <span role="img" data-away-tag={away.at} aria-label={labelOf(away)} title={labelOf(away)} className="flex max-w-30">
      <Badge tone="picture" className="min-w-0 flex-[0_1_auto]!">
        <Icon name={away.at === 'no-access' ? 'lock' : 'cloud'} size={12} />
        <span className="truncate">{away.at === 'no-access' ? 'No access' : away.workspace}</span>
      </Badge>
    </span>
  );
}
