import type { FoundProjects } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useMemo } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';
import { type FoundProject, useFound } from './foundStore.ts';
import { importFolders } from './importQueue.ts';

const { showNotice } = noticeChannel('sessions');

/** A browser tab can hand over no folders. */
export const canImport = (): boolean => 'confirmFound' in desktop.projects;

/** Looks for projects on this computer that are not in the list, and hears of what is found later. */
export function followFound(): () => void {
  const stops = [desktop.projects.onFound(hear), desktop.projects.onFreed(({ path }) => forget(path))];
  void look(desktop.projects.search({}));
  return () => stops.forEach((stop) => stop());
}

/** Asks the system for the folders that it guards. */
export function searchPersonalFolders(): Promise<void> {
  return look(desktop.projects.searchPersonal());
}

async function look(answer: Promise<FoundProjects>) {
  try {
    hear(await answer);
  } catch (failure) {
    useFound.setState({ failed: true });
    console.warn('[found projects]', failure);
  }
}

function hear(search: FoundProjects) {
  useFound.setState(({ seen }) => ({
    search,
    failed: false,
    seen: new Map([...seen, ...search.projects.map((found) => [found.sourcePath, found] as const)]),
  }));
}

/** A project that was thrown away is no longer there to be found. */
function forget(folder: Folder) {
  useFound.setState(({ search, seen }) => ({
    search: search && { ...search, projects: search.projects.filter(({ sourcePath }) => sourcePath !== folder) },
    seen: new Map([...seen].filter(([path]) => path !== folder)),
  }));
}

/** The list's own record of a folder that was found. */
export const importedAs = (projects: readonly RecentProject[], source: Folder): RecentProject | undefined =>
  projects.find(({ importedFrom, path }) => importedFrom === source || path === source);

/** Those that are neither in the list nor on their way there, by name. */
export function useNotImported(): FoundProject[] {
  const { projects } = useRecentProjects();
  const search = useFound((found) => found.search);
  const landing = useFound((found) => found.landing);
  return useMemo(() => {
    const known = new Set([...landing, ...projects.flatMap(({ importedFrom, path }) => [importedFrom, path])]);
    return (search?.projects ?? []).filter(({ sourcePath }) => !known.has(sourcePath));
  }, [landing, projects, search]);
}

/** For folders that the search has found: the system asks the person first. */
export async function importFound(folders: Folder[]): Promise<void> {
  try {
    await importFolders(await desktop.projects.confirmFound(folders));
  } catch (failure) {
    showNotice(failureSentence(failure), 'error');
  }
}

/** For folders that the person has dropped onto the list. */
export async function importDropped(files: File[]): Promise<void> {
  try {
    const paths = await Promise.all(files.map((file) => desktop.assets.pathOf(file)));
    await importFolders(paths.filter(Boolean));
  } catch (failure) {
    showNotice(failureSentence(failure), 'error');
  }
}
