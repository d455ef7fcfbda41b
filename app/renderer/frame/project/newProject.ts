import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { failureSentence } from '../reports.ts';
import { setProject } from './projectSession.ts';
import { refreshProjects } from './recentProjects.ts';

/** A new project is being made. */
export const useStartingProject = create<{ busy: boolean }>(() => ({ busy: false }));

/**
 * A new project, opened at once: empty, or a copy of a film that ships. While one is being made, another start does
 * nothing. `onMade`: before it is opened.
 */
export async function startProject(
  onError: (sentence: string) => void,
  { film, name = 'Untitled', onMade }: { film?: string; name?: string; onMade?: (path: Folder) => unknown } = {},
): Promise<void> {
  if (useStartingProject.getState().busy) return;
  useStartingProject.setState({ busy: true });
  try {
    const { path } = await desktop.projects.create(name, film === undefined ? {} : { film });
    await onMade?.(path);
    setProject(await desktop.projects.open(path));
    await refreshProjects();
  } catch (failure) {
    onError(failureSentence(failure));
  } finally {
    useStartingProject.setState({ busy: false });
  }
}

/** Asks for a folder, adds it to the projects and opens it. */
export async function importFolder(onError: (sentence: string) => void): Promise<void> {
  if (!('chooseFolder' in desktop.projects)) return onError('Folders are opened in the app’s own window.');
  try {
    const folder = await desktop.projects.chooseFolder();
    if (!folder) return;
    const { imported, skipped } = await desktop.projects.importFolder(folder);
    const path = imported[0]?.path ?? skipped.find((one) => one.path)?.path;
    if (!path) return onError(skipped[0]?.reason ?? 'No project was found in that folder.');
    setProject(await desktop.projects.open(path));
    await refreshProjects();
  } catch (failure) {
    onError(failureSentence(failure));
  }
}
