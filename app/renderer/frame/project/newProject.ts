import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { failureSentence } from '../reports.ts';
import { setProject } from './projectSession.ts';
import { refreshProjects } from './recentProjects.ts';

let busy = false;

/** A new, empty project, opened at once. While one is being made, another start does nothing. */
export async function startEmptyProject(onError: (sentence: string) => void): Promise<void> {
  if (busy) return;
  busy = true;
  try {
    const { path } = (await desktop.projects.create('Untitled')) as { path: string };
    setProject((await desktop.projects.open(path)) as unknown as RecentProject);
    await refreshProjects();
  } catch (failure) {
    onError(failureSentence(failure));
  } finally {
    busy = false;
  }
}

/** Asks for a folder, adds it to the projects and opens it. */
export async function importFolder(onError: (sentence: string) => void): Promise<void> {
  try {
    const folder = await desktop.projects.chooseFolder();
    if (typeof folder !== 'string' || !folder) return;
    const imported = (await desktop.projects.importFolder(folder)) as { path?: string } | null;
    setProject((await desktop.projects.open(imported?.path ?? folder)) as unknown as RecentProject);
    await refreshProjects();
  } catch (failure) {
    onError(failureSentence(failure));
  }
}
