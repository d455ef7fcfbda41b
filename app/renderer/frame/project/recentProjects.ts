import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { create } from 'zustand';
import { failureSentence } from '../reports.ts';

export type RecentProjects =
  | { at: 'loading'; projects: RecentProject[] }
  | { at: 'ready'; projects: RecentProject[] }
  | { at: 'failed'; projects: RecentProject[]; message: string };

const useRecents = create<RecentProjects>(() => ({ at: 'loading', projects: [] }));
let reading: Promise<void> | undefined;
let next: Promise<void> | undefined;

/** The person's projects, newest first, as the main process lists them. */
export function useRecentProjects(): RecentProjects {
  return useRecents();
}

export function recentProjects(): RecentProject[] {
  return useRecents.getState().projects;
}

/** Done when the list has been read as it stands now; calls during a reading share the next one. */
export function refreshProjects(): Promise<void> {
  if (!reading) return (reading = read().finally(() => (reading = undefined)));
  return (next ??= reading.then(() => {
    next = undefined;
    return refreshProjects();
  }));
}

export function startRecentProjects(): () => void {
  void refreshProjects();
  return desktop.projects.onChanged(() => void refreshProjects());
}

async function read() {
  try {
    useRecents.setState({ at: 'ready', projects: await desktop.projects.list() }, true);
  } catch (failure) {
    useRecents.setState({ at: 'failed', message: failureSentence(failure) });
  }
}
