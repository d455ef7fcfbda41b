import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { syncOf } from './syncStore.ts';

/** How the project's sync stands, or a form in its place. */
export type SyncPanelView = 'state' | 'copy' | 'stop';

/** The project whose sync panel is open. */
export const useSyncPanel = create<{ open: Folder | null; view: SyncPanelView }>(() => ({ open: null, view: 'state' }));

export const turnSyncPanel = (view: SyncPanelView): void => useSyncPanel.setState({ view });

export const closeSyncPanel = (): void => useSyncPanel.setState({ open: null });

/** Answers whether there is a panel to open. */
export function openSyncPanel(project: Folder): boolean {
  const { status } = syncOf(project);
  const hasPanel = status !== undefined && status.at !== 'hidden';
  if (hasPanel) useSyncPanel.setState({ open: project, view: 'state' });
  return hasPanel;
}
