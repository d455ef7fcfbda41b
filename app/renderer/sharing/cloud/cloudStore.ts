import type { SharedCard, SharedList } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { CloudOpening, CloudProjects } from '@vantora/studio-contracts/sync/cloudProjects.ts';
import type { TransferProgress } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { accountNow, useAccount } from '../../account/accountStore.ts';
import { onOtherAccount, sameAccount } from '../../account/sameAccount.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';

/** A cloud project on its way to this computer. */
type Getting =
  | { at: 'getting'; progress: TransferProgress | null }
  | { at: 'got'; projectPath: Folder }
  | { at: 'failed'; message: string };
type Copying = { at: 'copying'; progress: TransferProgress | null } | { at: 'failed'; message: string; name: string };

interface Cloud {
  /** Null until the first reading; the last one that succeeded. */
  list: CloudProjects | null;
  shared: SharedList | { at: 'failed' } | null;
  isReading: boolean;
  /** The shared project that is being opened. */
  opening: string | null;
  /** By workspace and composition. */
  gets: Record<string, Getting>;
  copies: Record<string, Copying>;
}

const nothing: Cloud = { list: null, shared: null, isReading: false, opening: null, gets: {}, copies: {} };

/** Projects that lie in the cloud, and those that others share with the person. */
export const useCloud = create<Cloud>(() => nothing);
const { getState: now, setState: set } = useCloud;

export const cloudKey = (workspaceId: string, compositionId: string): string => `${workspaceId} ${compositionId}`;

let reading: Promise<void> | undefined;

/** Whoever asks during a reading waits for the same one. */
export function readCloud(): Promise<void> {
  if (accountNow()?.state !== 'signed-in') return Promise.resolve();
  return (reading ??= read());
}

async function read() {
  const isSame = sameAccount();
  set({ isReading: true });
  const [list, shared] = await Promise.all([
    desktop.sync.cloudProjects().catch((failure: unknown) => {
      console.warn('[sync cloud]', failure);
      return null;
    }),
    desktop.review.sharedWithMe().catch(() => ({ at: 'failed' as const })),
  ]);
  if (!isSame()) return;
  reading = undefined;
  set(({ gets, list: last }) => ({
    isReading: false,
    shared,
    list: list ?? last,
    // What has come is among the person's projects now.
    gets: list?.at === 'listed' ? Object.fromEntries(Object.entries(gets).filter(([, { at }]) => at !== 'got')) : gets,
  }));
}

/** Keeps the lists true while the page lives; they are read when somebody first looks at them. */
export function followCloud(): () => void {
  const stops = [
    desktop.sync.onStatus(({ opening, status }) => {
      if (opening && status.at === 'getting') hearProgress(opening, status.progress);
    }),
    onOtherAccount(() => {
      const wasRead = now().list !== null || reading !== undefined;
      reading = undefined;
      set(nothing);
      if (wasRead) void readCloud();
    }),
    desktop.shareOpen.onLinked(() => void refreshProjects()),
  ];
  return () => stops.forEach((stop) => stop());
}

function hearProgress({ compositionId, duplicate, ownerSpaceId }: CloudOpening, progress: TransferProgress) {
  const key = cloudKey(ownerSpaceId, compositionId);
  const { copies, gets } = now();
  if (duplicate && copies[key]?.at === 'copying') set({ copies: { ...copies, [key]: { at: 'copying', progress } } });
  if (!duplicate && gets[key]?.at === 'getting') set({ gets: { ...gets, [key]: { at: 'getting', progress } } });
}

/** Answers where the project lies now; nothing when it did not come. */
export async function getFromCloud(workspaceId: string, compositionId: string): Promise<Folder | undefined> {
  const key = cloudKey(workspaceId, compositionId);
  const keep = (state: Getting) => set(({ gets }) => ({ gets: { ...gets, [key]: state } }));
  if (now().gets[key]?.at === 'getting') return undefined;
  const isSame = sameAccount();
  keep({ at: 'getting', progress: null });
  try {
    const { projectPath } = await desktop.sync.openFromCloud(compositionId);
    if (!isSame()) return undefined;
    keep({ at: 'got', projectPath });
    await refreshProjects();
    return projectPath;
  } catch (failure) {
    if (isSame()) keep({ at: 'failed', message: failureSentence(failure) });
    return undefined;
  }
}

/** Makes a project of the latest version that does not sync. */
export async function copyFromCloud(
  workspaceId: string,
  compositionId: string,
  name: string,
): Promise<Folder | undefined> {
  const key = cloudKey(workspaceId, compositionId);
  const keep = (state: Copying | null) =>
    set(({ copies: { [key]: _before, ...others } }) => ({ copies: state ? { ...others, [key]: state } : others }));
  if (now().copies[key]?.at === 'copying') return undefined;
  const isSame = sameAccount();
  keep({ at: 'copying', progress: null });
  try {
    const { projectPath } = await desktop.sync.duplicateFromCloud(compositionId, name);
    if (!isSame()) return undefined;
    keep(null);
    await refreshProjects();
    return projectPath;
  } catch (failure) {
    if (isSame()) keep({ at: 'failed', message: failureSentence(failure), name });
    return undefined;
  }
}

/** Its own dialog then tells how it goes on. */
export async function openShared(card: SharedCard): Promise<string | null> {
  if (now().opening) return null;
  set({ opening: card.projectId });
  try {
    await desktop.review.openShared(card);
    return null;
  } catch (failure) {
    return failureSentence(failure, 'Couldn’t open this shared project. Try again.');
  } finally {
    set({ opening: null });
  }
}

export interface SyncIdentity {
  workspace: string;
  title: string;
  /** Another project of the workspace has the same title. */
  isTwin: boolean;
}

/** Which project in the cloud a folder syncs with. */
export function syncIdentity(list: CloudProjects | null, project: Folder): SyncIdentity | undefined {
  if (list?.at !== 'listed') return undefined;
  const here = list.here.find(({ away, projectPath }) => projectPath === project && !away);
  const workspace = list.workspaces.find(({ id }) => id === here?.ownerSpaceId);
  const found = workspace?.projects.find(({ compositionId }) => compositionId === here?.compositionId);
  if (!workspace || !found) return undefined;
  const isTwin = workspace.projects.filter(({ title }) => title === found.title).length > 1;
  return { workspace: workspace.name, title: found.title, isTwin };
}

/** Projects may lie elsewhere than on this computer. */
export function useHasPlaces(): boolean {
  const hasCloud = useHasCloud();
  const hasAny = useCloud(
    ({ list, shared }) =>
      (list?.at === 'listed' && list.workspaces.length > 0) || (shared !== null && shared.at !== 'off'),
  );
  return hasCloud && hasAny;
}

/** Whether there is a cloud to look into. */
export const useHasCloud = (): boolean => {
  const isSignedIn = useAccount(({ account }) => account?.state === 'signed-in');
  const isHidden = useCloud(({ list }) => list?.at === 'hidden');
  return isSignedIn && !isHidden;
};
