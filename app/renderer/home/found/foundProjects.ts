import type { FoundProjects, ImportProgress } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useMemo } from 'react';
import { create } from 'zustand';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { refreshProjects, useRecentProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';

export type FoundProject = FoundProjects['projects'][number];

interface Found {
  /** Null: nobody has looked yet. */
  search: FoundProjects | null;
  failed: boolean;
  /** All that this page has heard of, also what was imported since. */
  seen: ReadonlyMap<Folder, FoundProject>;
  /** On their way into the list. */
  landing: readonly Folder[];
  /** Why a folder could not be imported. */
  refused: Readonly<Record<Folder, string>>;
  /** The dialog that lists them. */
  isOpen: boolean;
}

export const useFound = create<Found>(() => ({
  search: null,
  failed: false,
  seen: new Map(),
  landing: [],
  refused: {},
  isOpen: false,
}));

const { showNotice } = noticeChannel('sessions');

/** A browser tab can hand over no folders. */
export const canImport = (): boolean => 'confirmFound' in desktop.projects;

/** Looks for projects on this computer that are not in the list, and hears of what is found later. */
export function followFound(): () => void {
  const stop = desktop.projects.onFound(hear);
  void look(desktop.projects.search({}));
  return stop;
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

async function importFolders(folders: Folder[]) {
  if (folders.length === 0) return;
  useFound.setState(({ landing, refused }) => ({
    landing: [...landing, ...folders],
    refused: Object.fromEntries(Object.entries(refused).filter(([path]) => !folders.includes(path))),
  }));
  try {
    tellEnd(await desktop.projects.importFolders(folders));
    await refreshProjects();
  } finally {
    useFound.setState(({ landing }) => ({ landing: landing.filter((path) => !folders.includes(path)) }));
  }
}

function tellEnd(ended: ImportProgress[]) {
  const imported = ended.flatMap(({ result }) => result?.imported ?? []);
  const failures = ended.flatMap(({ error, result, sourcePath }) => {
    const reason = error ?? (result?.imported.length ? undefined : (result?.skipped[0]?.reason ?? noProject));
    return reason ? [[sourcePath, reason] as const] : [];
  });
  useFound.setState(({ refused }) => ({ refused: { ...refused, ...Object.fromEntries(failures) } }));
  for (const reason of new Set(failures.map(([, why]) => why))) showNotice(reason, 'error');
  if (imported.length === 0) return;
  const undo = async (dismiss: () => void) => {
    dismiss();
    try {
      await desktop.projects.undoImport(imported.map(({ importId }) => importId));
    } catch (failure) {
      showNotice(failureSentence(failure), 'error');
    }
  };
  const what = imported.length === 1 ? imported[0]!.name : `${imported.length} projects`;
  showNotice(`Imported ${what}`, 'info', { label: 'Undo', run: undo });
}

const noProject = 'No project was found in that folder.';
