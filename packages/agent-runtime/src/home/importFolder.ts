import type { ImportResult } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { readdir, realpath } from 'node:fs/promises';
import { basename } from 'node:path';

import { PROJECT_MARKER_FILES, isVantoraProject } from '../projects/projectFolder.ts';
import { type FoundProject, type SourceScan, scanProjectSource } from '../projects/scanSource.ts';
import { setAsideBindings } from '../projects/setAsideBindings.ts';
import { isWithin, unreadable } from '../projects/unreadable.ts';
import type { FolderReads } from './folderReads.ts';
import { inHomeTurn } from './homeTurn.ts';
import { type PlannedProject, importRefusal, planImport } from './importPlan.ts';
import type { Recents } from './recents.ts';

export interface ImportParts {
  recents: Recents;
  reads: Pick<FolderReads, 'read'>;
  /** The folders in which the app itself keeps projects. */
  ownFolders: () => string[];
  /** Runs a change of where the list has a project, while nobody writes there. `at`: where it has it afterwards. */
  whileFree: (path: string, at: string | undefined, change: () => Promise<unknown>) => Promise<void>;
  /** A project that was missing has been found elsewhere. */
  onMoved: (from: string, to: string) => Promise<void>;
}

const whatMakesOne = `a project folder holds index.html and one of ${PROJECT_MARKER_FILES.join(', ')}`;

/** Adds projects to the list that lie anywhere on this computer. They stay where they are: the record is all that is made. */
export function createImports({ recents, reads, ownFolders, whileFree, onMoved }: ImportParts) {
  /** What this run has added, by import: only that can be taken back. */
  const added = new Map<string, { path: string; putBack: () => Promise<void> }>();
  /** Imports that only found a listed project again. */
  const staying = new Set<string>();

  const plan = async (projects: readonly FoundProject[]) => planImport(projects, await recents.read(), reads);

  async function add({ sourcePath, name, replaces, movedBack, folder }: PlannedProject & { at: 'new' }) {
    const putBack = movedBack ? async () => {} : await setAsideBindings(sourcePath);
    const openedAt = new Date().toISOString();
    // What the person made in the app stays the person's own work, wherever it is moved.
    const isOwn = movedBack ? !replaces?.importedFrom : ownFolders().some((own) => isWithin(own, sourcePath));
    const facts = { name, openedAt, ...folder, ...(!isOwn && { importedFrom: sourcePath }) };
    const record = () => recents.merge(({ path }) => path === replaces?.path, sourcePath, facts);
    try {
      await (replaces ? whileFree(replaces.path, sourcePath, record) : record());
    } catch (failure) {
      await putBack();
      throw failure;
    }
    const importId = randomUUID();
    if (replaces) {
      staying.add(importId);
      await onMoved(replaces.path, sourcePath);
    } else added.set(importId, { path: sourcePath, putBack });
    return { path: sourcePath, name, openedAt, importedFrom: sourcePath, importId };
  }

  function importScan({ projects, truncated, passedOver }: SourceScan, only?: readonly string[]) {
    const chosen = only && new Set(only.map(pathKey));
    return inHomeTurn('import', async () => {
      const result: ImportResult = { imported: [], skipped: [], truncated, passedOver, media: null };
      for (const project of await plan(projects.filter(({ sourcePath }) => chosen?.has(pathKey(sourcePath)) ?? true))) {
        const { sourcePath, name } = project;
        if (project.at !== 'new') {
          const reason = importRefusal(project)!;
          result.skipped.push({ sourcePath, name, reason, ...(project.at === 'listed' && { path: project.path }) });
          continue;
        }
        try {
          result.imported.push(await add(project));
        } catch (failure) {
          noteError(failure, 'importProject');
          result.skipped.push({ sourcePath, name, reason: (unreadable(sourcePath, failure) as Error).message });
        }
      }
      return result;
    });
  }

  /** Answers the folder's real path, or says in a sentence what it is instead of one project. */
  async function singleProjectFolder(folder: string): Promise<string> {
    const refuse = (failure: unknown): never => {
      throw unreadable(folder, failure);
    };
    const real = await realpath(folder).catch(refuse);
    if (ownFolders().some((own) => [pathKey(real), pathKey(folder)].includes(pathKey(own)))) {
      const advice = "Open a project's own folder, or add the projects in it with Import in Home.";
      throw new Refusal(`${folder} is not a project folder: ${whatMakesOne}. ${advice}`);
    }
    if (isVantoraProject(await readdir(real).catch(refuse))) return real;
    const { length } = (await scanSource(real)).projects;
    if (!length) throw new Refusal(`No Vantora project at ${folder}: ${whatMakesOne}.`);
    const advice = "Open a project's own folder, or add them all with Import in Home.";
    throw new Refusal(`${folder} holds ${length} ${length === 1 ? 'project' : 'projects'}, not one. ${advice}`);
  }

  return {
    plan,

    async importFolder(folder: string, only?: readonly string[]): Promise<ImportResult> {
      return importScan(await scanSource(folder), only);
    },

    /** What an import of the folder would do. */
    async preview(folder: string): Promise<Omit<SourceScan, 'projects'> & { projects: PlannedProject[] }> {
      const scan = await scanSource(folder);
      return { ...scan, projects: await plan(scan.projects) };
    },

    /** The one project at a folder as the list has it; it is imported when the list has it not. */
    async homePathOf(folder: string): Promise<string> {
      const known = await recents.find(folder);
      if (known) return known.path;
      const real = await singleProjectFolder(folder).catch((failure: unknown) => {
        throw markFailure(failure, { stage: 'source' });
      });
      const scan = await scanSource(real);
      if (scan.projects[0]?.sourcePath !== real) {
        throw new Refusal(`${folder} changed while Vantora was reading it. Try again.`);
      }
      const { imported, skipped } = await importScan(scan);
      const path = imported[0]?.path ?? skipped[0]?.path;
      if (path === undefined) throw new Refusal(skipped[0]?.reason ?? `${folder} could not be added to Home.`);
      return path;
    },

    /** Takes imports of this run off the list again; their folders are as they were. */
    async undoImport(importIds: unknown): Promise<{ removed: string[]; stayed: number }> {
      if (!Array.isArray(importIds)) throw new Refusal('Choose imported projects to take back.');
      const ids = [...new Set(importIds as string[])];
      const removed: string[] = [];
      await inHomeTurn('undo', async () => {
        for (const id of ids) {
          const note = added.get(id);
          if (!note || !(await recents.find(note.path))) continue;
          await whileFree(note.path, undefined, () => recents.remove(note.path));
          added.delete(id);
          removed.push(note.path);
          await note.putBack().catch((failure: unknown) => noteError(failure, 'undoImport'));
        }
      });
      return { removed, stayed: ids.filter((id) => staying.has(id)).length };
    },
  };
}

async function scanSource(folder: string): Promise<SourceScan> {
  try {
    return await scanProjectSource(folder);
  } catch (failure) {
    if (codeOf(failure) !== 'ENOENT') throw markFailure(unreadable(folder, failure), { stage: 'source' });
    const sentence = `The folder "${basename(folder)}" is no longer there. It was moved, renamed or deleted; choose it again.`;
    throw markFailure(new Refusal(sentence, { cause: failure }), { stage: 'source', reason: 'folder-gone' });
  }
}
