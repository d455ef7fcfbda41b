import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { create } from 'zustand';

/** What moved the page; "navigate": a link that names the project. */
export type SwitchReason = 'navigate' | 'send' | 'zibbo' | 'rename' | 'home' | 'other';

export interface ProjectSwitch {
  from: RecentProject | null;
  to: RecentProject | null;
  reason: SwitchReason;
}

interface Session {
  project: RecentProject | null;
  switches: number;
  /** Of the latest switch. */
  reason?: SwitchReason;
}

const useSession = create<Session>(() => ({ project: null, switches: 0 }));
const listeners = new Set<(change: ProjectSwitch) => void>();

export function currentProject(): RecentProject | null {
  return useSession.getState().project;
}

/** Whoever has just sent the first words of a project goes on writing there. */
export const hasComeBySending = (): boolean => useSession.getState().reason === 'send';

export function useProject(): RecentProject | null {
  return useSession(({ project }) => project);
}

/** Raised at each switch to another project or to Home: slow work compares it to see whether it came too late. */
export function projectSwitches(): number {
  return useSession.getState().switches;
}

/** Shows the project's screen, or Home for none. The same path again only replaces the record. */
export function setProject(to: RecentProject | null, reason: SwitchReason = to ? 'other' : 'home'): void {
  const { project: from, switches } = useSession.getState();
  const moved = from?.path !== to?.path;
  useSession.setState({ project: to, ...(moved && { switches: switches + 1, reason }) });
  if (!moved) return;
  showProjectInUrl(to?.id);
  for (const listener of [...listeners]) listener({ from, to, reason });
}

export function onProjectSwitch(listener: (change: ProjectSwitch) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** So that a reload and a shared link come back to it. */
export function showProjectInUrl(id: string | undefined): void {
  const address = new URL(location.href);
  if (id) address.searchParams.set('project', id);
  else address.searchParams.delete('project');
  history.replaceState(history.state, '', address);
}
