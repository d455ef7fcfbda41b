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

/** Settles when the list, or that it cannot be read, has been shown. */
export function recentsShown(): Promise<void> {
  const read = new Promise<void>((settle) => {
    const look = () => useRecents.getState().at !== 'loading' && (stop(), settle());
    const stop = useRecents.subscribe(look);
    look();
  });
  // The first frame draws it, and a message comes after what the frame has to do.
  return read.then(() => new Promise((shown) => requestAnimationFrame(() => setTimeout(shown))));
}

async function read() {
  try {
    useRecents.setState({ at: 'ready', projects: await desktop.projects.list() }, true);
  } catch (failure) {
    useRecents.setState({ at: 'failed', message: failureSentence(failure) });
  }
}
