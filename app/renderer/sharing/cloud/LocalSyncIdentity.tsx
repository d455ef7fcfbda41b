import type { Folder } from '@vantora/studio-contracts/units.ts';
import { syncIdentity, useCloud } from './cloudStore.ts';

/** Beside a project's name: which one in the cloud it syncs with, where that does not go without saying. */
export function LocalSyncIdentity({ name, path }: { path: Folder; name: string }) {
  const list = useCloud((cloud) => cloud.list);
  const identity = syncIdentity(list, path);
  if (!identity || (identity.title === name && !identity.isTwin)) return null;
  const { isTwin, title, workspace } = identity;
  const words = [title !== name && `Cloud: ${title}`, workspace, isTwin && 'one of several with this name'];
  return (
    <span
      data-local-sync-identity
      title={`Syncs with “${title}” in ${workspace}`}
      className="max-w-1/2 flex-none truncate text-micro text-ink-3"
    >
      {words.filter(Boolean).join(' · ')}
    </span>
  );
}
