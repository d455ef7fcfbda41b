import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { create } from 'zustand';
import { failureSentence } from '../reports.ts';

export type RecentProjects =
  | { at: 'loading'; projects: RecentProject[] }
  | { at: 'ready'; projects: RecentProject[] }
  | { at: 'failed'; projects: RecentProject[]; message: string };

const useRecents = create<RecentProjects>(() => ({ at: 'loading', projects: [] }));
let reading: Promise<void> | undefined;
let readAgain = false;

/** The person's projects, newest first, as the main process lists them. */
export function useRecentProjects(): RecentProjects {
  return useRecents();
}

export function recentProjects(): RecentProject[] {
  return useRecents.getState().projects;
}

/** Reads the list; calls during a reading share one more. */
export function refreshProjects(): Promise<void> {
  if (reading) readAgain = true;
  return (reading ??= read().finally(() => (reading = undefined)));
}

export function startRecentProjects(): () => void {
  void refreshProjects();
  return desktop.projects.onChanged(() => void refreshProjects());
}

async function read() {
  do {
    readAgain = false;
    try {
      useRecents.setState({ at: 'ready', projects: await desktop.projects.list() }, true);
    } catch (failure) {
      useRecents.setState({ at: 'failed', message: failureSentence(failure) });
    }
  } while (readAgain);
}
