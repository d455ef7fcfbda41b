import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ProjectSync } from '@vantora/studio-contracts/sync/projectSync.ts';
import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type { Share } from './createShare.ts';
import type { Updater, UpdaterState } from './createUpdater.ts';
import type { ShareState } from './shareRecords.ts';

interface Sharing {
  project: RecentProject;
  share: Share;
  updater: Updater;
  /** Null where the project is not offered sync. */
  sync: ProjectSync | null;
  /** Share pages can carry the project's files, for people who may edit. */
  sharesFiles: boolean;
  close: () => void;
}

/** What everything inside the share panel of a project works with. */
export const SharingContext = createContext<Sharing | null>(null);

export function useSharing(): Sharing {
  const sharing = useContext(SharingContext);
  if (!sharing) throw new Error('This stands in the share panel alone.');
  return sharing;
}

export function useShare<Slice>(pick: (state: ShareState) => Slice): Slice {
  return useStore(useSharing().share.store, pick);
}

export function useUpdater(): UpdaterState {
  return useStore(useSharing().updater.store);
}

/** Something of the share page is being changed: another press has to wait. */
export function useBusy(): boolean {
  const isChanging = useShare(({ running }) => running !== null);
  const isRunning = useUpdater().step !== null;
  return isChanging || isRunning;
}

/** The same for what brings the page up to date, which begins with a sync of its own. */
export function useUpdateBusy(): boolean {
  const isBusy = useBusy();
  return useSharing().sync?.view.at === 'working' || isBusy;
}
