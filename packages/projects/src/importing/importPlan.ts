import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { realpath, stat } from 'node:fs/promises';

import { folderNameFrom, freeName, takenBy } from '../projectNames.ts';
import type { FoundProject } from './scanSource.ts';
import { folderMarkOf } from '../list/folderFacts.ts';
import type { FolderReads } from '../list/folderReads.ts';
import type { RecentRecord } from '../list/recents.ts';

/** What an import does with one project. */
export type PlannedProject = { sourcePath: string; name: string } & (
  | { at: 'refused'; reason: string }
  | { at: 'listed'; path: string }
  | {
      at: 'new';
      /** The record that it had before its folder was moved. */
      replaces?: RecentRecord;
      /** It is the very folder of that record, on the same drive: no copy, and nobody else's. */
      movedBack: boolean;
      folder?: Pick<RecentRecord, 'folderMark' | 'folderDevice'>;
    }
);

/** A listed folder on a drive that takes longer counts as what its path says. */
const patienceMs = 2000;

/** Why a project is skipped; null when it is not. */
export function importRefusal(project: PlannedProject): string | null {
  if (project.at === 'new') return null;
  return project.at === 'refused' ? project.reason : 'This project is already in Home.';
}

/** Decides for each project under which name it enters the list, and whether the list knows it, here or from before. */
export async function planImport(
  projects: readonly FoundProject[],
  records: readonly RecentRecord[],
  reads: Pick<FolderReads, 'read'>,
): Promise<PlannedProject[]> {
  if (!projects.length) return [];
  /** Undefined for a folder that is gone. */
  const keyOf = (path: string) =>
    answerFrom('folder', () => reads.read(path, 'real', () => realpath(path)), patienceMs).then(
      (real) => pathKey(real ?? path),
      (failure: Error) => (failure.name === 'NotAnswering' ? pathKey(path) : undefined),
    );
  const [listedKeys, keys, folders] = await Promise.all([
    Promise.all(records.map(({ path }) => keyOf(path))),
    Promise.all(projects.map(({ sourcePath }) => keyOf(sourcePath))),
    Promise.all(projects.map(({ sourcePath }) => stat(sourcePath).catch(() => undefined))),
  ]);
  const listed = new Map(records.map((record, at) => [listedKeys[at], record]));
  const gone = new Set(records.filter((_record, at) => listedKeys[at] === undefined));
  const names = new Set(records);
  const given: string[] = [];

  return projects.map((project, at): PlannedProject => {
    const { sourcePath } = project;
    const record = keys[at] === undefined ? undefined : listed.get(keys[at]);
    if (record) return { at: 'listed', sourcePath, name: record.name, path: record.path };
    if (!project.valid) return { at: 'refused', sourcePath, name: project.name, reason: project.reason };

    const facts = folders[at];
    const folder = facts && { folderMark: folderMarkOf(facts), folderDevice: facts.dev };
    const replaces = folder && [...gone].find(({ folderMark }) => folderMark === folder.folderMark);
    if (replaces) for (const others of [gone, names]) others.delete(replaces);
    const isTaken = takenBy([...[...names].map(({ name }) => name), ...given]);
    const name = freeName(folderNameFrom(project.name) || 'Untitled', isTaken);
    given.push(name);
    const movedBack = replaces !== undefined && replaces.folderDevice === folder?.folderDevice;
    return { at: 'new', sourcePath, name, movedBack, ...(replaces && { replaces }), ...(folder && { folder }) };
  });
}
