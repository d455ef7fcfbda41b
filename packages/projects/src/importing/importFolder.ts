/*
 * Adds project folders to the list in Home without moving them, and takes such additions back. A
 * folder is scanned, the found projects are planned against the current records, and those that
 * are new are added one after another within a home turn. Along the way a project's bindings are
 * set aside, guarded by a note that is written before anything changes and settled at launch if a
 * crash cut the work short. Two collections in memory, `added` and `staying`, remember what this
 * run did, and undoing relies on them; after a restart earlier imports can no longer be taken back
 * here.
 */
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ImportResult } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { isWithin, unreadable } from '@vantora/system/files/unreadable.ts';
import { randomUUID } from 'node:crypto';
import { readdir, realpath, stat } from 'node:fs/promises';
import { basename } from 'node:path';

import { mediaInFolder } from './mediaInFolder.ts';
import type { MoveNotes } from '../moving/moveNotes.ts';
import { PROJECT_MARKER_FILES, isVantoraProject } from '../projectFolder.ts';
import { type FoundProject, type SourceScan, scanProjectSource } from './scanSource.ts';
import { bringBackBindings, placeForBindings, setAsideBindings } from './setAsideBindings.ts';
import type { FolderReads } from '../list/folderReads.ts';
import { inHomeTurn } from '../list/homeTurn.ts';
import { type PlannedProject, importRefusal, planImport } from './importPlan.ts';
import type { Recents } from '../list/recents.ts';

export interface ImportParts {
  recents: Recents;
  reads: Pick<FolderReads, 'read'>;
  notes: Pick<MoveNotes, 'note' | 'settleBindings'>;
  /** The folders in which the app itself keeps projects. */
  ownFolders: () => string[];
  /** Runs a change of where the list has a project, while nobody writes there. `at`: where it has it afterwards. */
  whileFree: (path: string, at: string | undefined, change: () => Promise<unknown>) => Promise<void>;
  /** A project that was missing has been found elsewhere. */
  onMoved: (from: string, to: string) => Promise<void>;
}

type ImportPreview = Omit<SourceScan, 'projects'> &
  Pick<ImportResult, 'media'> & { projects: PlannedProject[]; isDirectory: boolean };

const whatMakesOne = `a project folder holds index.html and one of ${PROJECT_MARKER_FILES.join(', ')}`;

/** Adds projects to the list that lie anywhere on this computer. They stay where they are: the record is all that is made. */
export function createImports({ recents, reads, notes, ownFolders, whileFree, onMoved }: ImportParts) {
  /** What this run has added, by import: only that can be taken back. */
  const added = new Map<string, { path: string; aside: string | undefined }>();
  /** Imports that only found a listed project again. */
  const staying = new Set<string>();

  // Reads the records anew at each call, so a plan made within the turn knows what earlier turns
  // have added.
  const plan = async (projects: readonly FoundProject[]) => planImport(projects, await recents.read(), reads);

  // Asks the list and not how the change went. That makes one rule serve three cases: a failed
  // import and a finished undo leave the project unlisted, so its bindings return; after a
  // finished import they stay aside.
  async function bringBackUnlessListed(project: string, aside: string) {
    if (!(await recents.find(project))) await bringBackBindings(aside);
  }

  /** Bindings lie aside only while their project is in the list, however `change` ends; after a crash the launch sees to it. */
  async function withBindings(project: string, aside: string | undefined, change: () => Promise<unknown>) {
    if (!aside) return change();
    // Must be written before `change` touches the bindings, or a crash in between would leave them
    // aside with nothing to tell the next launch.
    const strike = await notes.note({ kind: 'bindings', from: project, to: aside, identity: '' });
    try {
      return await change();
    } finally {
      // The note is struck only once the bindings are settled. If bringing them back fails, the
      // note stays for the next launch, and the failure is noted rather than thrown, so that it
      // does not hide the outcome of `change`.
      await bringBackUnlessListed(project, aside).then(strike, (failure: unknown) => noteError(failure, 'bindings'));
    }
  }

  async function add({ sourcePath, name, replaces, movedBack, folder }: PlannedProject & { at: 'new' }) {
    // A folder that has merely moved keeps its bindings where they are.
    const aside = movedBack ? undefined : await placeForBindings(sourcePath);
    const openedAt = new Date().toISOString();
    // What the person made in the app stays the person's own work, wherever it is moved.
    const isOwn = movedBack ? !replaces?.importedFrom : ownFolders().some((own) => isWithin(own, sourcePath));
    // `importedFrom` is left out for the person's own work, so its presence marks a project from
    // elsewhere.
    const facts = { name, openedAt, ...folder, ...(!isOwn && { importedFrom: sourcePath }) };
    // Picks the old record of a moved folder by its path. Without `replaces` the comparison is
    // with undefined, which fits no record.
    const record = () => recents.merge(({ path }) => path === replaces?.path, sourcePath, facts);
    await withBindings(sourcePath, aside, async () => {
      // Bindings go aside before the record is made. A crash between the two steps finds the
      // project unlisted, and the launch puts them back.
      if (aside) await setAsideBindings(sourcePath, aside);
      await (replaces ? whileFree(replaces.path, sourcePath, record) : record());
    });
    const importId = randomUUID();
    // A project that replaces a record was in the list before this import, so its id goes to
    // `staying` and undoing leaves it alone.
    if (replaces) {
      staying.add(importId);
      await onMoved(replaces.path, sourcePath);
    } else added.set(importId, { path: sourcePath, aside });
    return { path: sourcePath, name, openedAt, importedFrom: sourcePath, importId };
  }

  function importScan({ projects, truncated, passedOver }: SourceScan, only?: readonly string[]) {
    // Without `only` everything found is imported; an empty `only` imports nothing.
    const chosen = only && new Set(only.map(pathKey));
    return inHomeTurn('import', async () => {
      const result: ImportResult = { imported: [], skipped: [], truncated, passedOver, media: null };
      // All projects are planned in one call, since the plan hands out the names: two folders
      // called `Film` come back as `Film` and `Film 2`. Planning inside the turn keeps that answer
      // in step with the list.
      for (const project of await plan(projects.filter(({ sourcePath }) => chosen?.has(pathKey(sourcePath)) ?? true))) {
        const { sourcePath, name } = project;
        if (project.at !== 'new') {
          const reason = importRefusal(project)!;
          // A listed project also carries the path that the list has for it, which `homePathOf`
          // answers with.
          result.skipped.push({ sourcePath, name, reason, ...(project.at === 'listed' && { path: project.path }) });
          continue;
        }
        try {
          result.imported.push(await add(project));
        } catch (failure) {
          // One project that fails is reported as skipped, and the loop goes on with the rest.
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
    // Compares the path as given and the real one, so that an own folder is recognised through a
    // link as well.
    if (ownFolders().some((own) => [pathKey(real), pathKey(folder)].includes(pathKey(own)))) {
      const advice = "Open a project's own folder, or add the projects in it with Import in Home.";
      throw new Refusal(`${folder} is not a project folder: ${whatMakesOne}. ${advice}`);
    }
    // The names of its files are enough to accept a folder. The scan below merely counts what lies
    // deeper, to word the refusal.
    if (isVantoraProject(await readdir(real).catch(refuse))) return real;
    const { length } = (await scanSource(real)).projects;
    if (!length) throw new Refusal(`No Vantora project at ${folder}: ${whatMakesOne}.`);
    const advice = "Open a project's own folder, or add them all with Import in Home.";
    throw new Refusal(`${folder} holds ${length} ${length === 1 ? 'project' : 'projects'}, not one. ${advice}`);
  }

  return {
    plan,

    async importFolder(folder: string, only?: readonly string[]): Promise<ImportResult> {
      const scan = await scanSource(folder);
      return { ...(await importScan(scan, only)), media: await mediaInstead(scan) };
    },

    /** What an import of the folder would do. */
    async preview(folder: string): Promise<ImportPreview> {
      // A path that cannot be looked at counts as a folder, so that the scan fails and gives the
      // proper sentence. Only what is known to be no folder gets the empty scan.
      const isDirectory = (await stat(folder).catch(() => undefined))?.isDirectory() ?? true;
      const nothing = { sourcePath: folder, projects: [], remotion: [], truncated: false, passedOver: [] };
      const scan = isDirectory ? await scanSource(folder) : nothing;
      return { ...scan, projects: await plan(scan.projects), isDirectory, media: await mediaInstead(scan) };
    },

    /** At launch. */
    settle: () =>
      notes.settleBindings((project, aside) => inHomeTurn('undo', () => bringBackUnlessListed(project, aside))),

    /** The one project at a folder as the list has it; it is imported when the list has it not. */
    async homePathOf(folder: string): Promise<string> {
      const known = await recents.find(folder);
      if (known) return known.path;
      const real = await singleProjectFolder(folder).catch((failure: unknown) => {
        throw markFailure(failure, { stage: 'source' });
      });
      const scan = await scanSource(real);
      // A scan of a project folder finds that folder itself and goes no deeper. Any other first
      // result means that its files changed after the check above.
      if (scan.projects[0]?.sourcePath !== real) {
        throw new Refusal(`${folder} changed while Vantora was reading it. Try again.`);
      }
      const { imported, skipped } = await importScan(scan);
      // A project listed under another path, say through a link, comes back as skipped with that
      // path, and this is an answer too. A refused one has no path and ends in its reason.
      const path = imported[0]?.path ?? skipped[0]?.path;
      if (path === undefined) throw new Refusal(skipped[0]?.reason ?? `${folder} could not be added to Home.`);
      return path;
    },

    /** Takes imports of this run off the list again; their folders are as they were. */
    async undoImport(importIds: unknown): Promise<{ removed: string[]; stayed: number }> {
      if (!Array.isArray(importIds)) throw new Refusal('Choose imported projects to take back.');
      // An id given twice must not count twice in `stayed`.
      const ids = [...new Set(importIds as string[])];
      const removed: string[] = [];
      await inHomeTurn('undo', async () => {
        for (const id of ids) {
          const note = added.get(id);
          if (!note || !(await recents.find(note.path))) continue;
          const { path, aside } = note;
          // Once the record is gone, `withBindings` finds the project unlisted and brings its
          // bindings back.
          await withBindings(path, aside, () => whileFree(path, undefined, () => recents.remove(path)));
          // Forgotten after the removal, so that an undo that failed can be tried again.
          added.delete(id);
          removed.push(path);
        }
      });
      return { removed, stayed: ids.filter((id) => staying.has(id)).length };
    },
  };
}

/**
 * Counts media only where the scan found no project. Three files of the kinds video, video and
 * image give `{ video: 2, image: 1 }`; fonts and other files do not count, and with nothing
 * counted the answer is null.
 */
async function mediaInstead({ projects, sourcePath }: SourceScan): Promise<ImportResult['media']> {
  const kinds = projects.length ? [] : ((await mediaInFolder(sourcePath)) ?? []).map(kindOf);
  const counts: NonNullable<ImportResult['media']>['counts'] = {};
  for (const kind of kinds) if (kind !== 'font' && kind !== 'other') counts[kind] = (counts[kind] ?? 0) + 1;
  return Object.keys(counts).length ? { folder: sourcePath, counts } : null;
}

async function scanSource(folder: string): Promise<SourceScan> {
  try {
    return await scanProjectSource(folder);
  } catch (failure) {
    // Only a path that no longer exists gets the sentence below; every other failure is worded by
    // `unreadable`.
    if (codeOf(failure) !== 'ENOENT') throw markFailure(unreadable(folder, failure), { stage: 'source' });
    const sentence = `The folder "${basename(folder)}" is no longer there. It was moved, renamed or deleted; choose it again.`;
    throw markFailure(new Refusal(sentence, { cause: failure }), { stage: 'source', reason: 'folder-gone' });
  }
}
