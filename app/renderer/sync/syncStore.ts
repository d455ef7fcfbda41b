import type { ConflictChoice } from '@vantora/studio-contracts/sync/projectSync.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useStore } from 'zustand';
import { sameAccount } from '../account/sameAccount.ts';
import { storedByPath } from '../composer/draft/storedByPath.ts';
import type { PathKeyed } from '../frame/project/renames.ts';

/** Both versions are being made one by the project's agent, or are one that waits to be sent. */
export interface Combining {
  /** "undone": the person has taken it back, and may yet do it again. */
  at: 'working' | 'waiting' | 'undone';
  /** None until the agent has the request. */
  jobId?: string;
  /** The versions that the combined one takes the place of. */
  conflicts: string[];
  latest: string | null;
}

/** What this page knows of a project's sync. */
interface SyncState {
  /** None until the main process has told one. */
  status?: SyncStatus | undefined;
  /** Why the last action of the person came to nothing. */
  failure: string | null;
  /** An action is under way. */
  acting: boolean;
  choice: ConflictChoice | null;
  combining: Combining | null;
}

const syncs = storedByPath<SyncState>('vna-sync', {
  read: ({ choice = null, combining = null }) => ({
    ...{ failure: null, acting: false, choice },
    // A request that had not reached the agent went with the page.
    combining: combining?.at === 'working' && !combining.jobId ? null : combining,
  }),
  write: ({ choice, combining }) => (choice || combining ? { choice, combining } : undefined),
});

export const syncByPath: PathKeyed = { move: (from, { path }) => syncs.move(from, path), free: syncs.forget };

export const syncOf = (project: Folder): SyncState => syncs.storeOf(project).getState();

export function useSync<Part>(project: Folder, pick: (sync: SyncState) => Part): Part {
  return useStore(syncs.storeOf(project), pick);
}

export const changeSync = (project: Folder, change: Partial<SyncState>): void =>
  syncs.storeOf(project).setState((now) => {
    const isOver = now.combining?.at === 'waiting' && change.status && hasNothingToSend(change.status);
    return isOver ? { combining: null, ...change } : change;
  });

/** No combined version waits any more, whichever way it was sent or given up. */
const hasNothingToSend = ({ at }: SyncStatus) =>
  at === 'up-to-date' || at === 'update-available' || at === 'not-synced';

/** No action may begin: another one is under way, or an agent puts both versions together. */
export const isHeld = ({ acting, combining }: SyncState): boolean => acting || combining?.at === 'working';

/**
 * Runs one action of the person, and keeps the state that it answers. Nothing happens, and undefined is answered, while
 * the project's sync is held.
 */
export async function actOnSync<Answer extends SyncStatus>(
  project: Folder,
  act: () => Promise<Answer>,
): Promise<Answer | undefined> {
  if (isHeld(syncOf(project))) return undefined;
  const store = syncs.storeOf(project);
  const isSame = sameAccount();
  store.setState({ acting: true, failure: null });
  try {
    const status = await act();
    if (isSame()) changeSync(project, { status });
    return status;
  } finally {
    store.setState({ acting: false });
  }
}
