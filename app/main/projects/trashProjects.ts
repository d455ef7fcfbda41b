/*
 * Moves listed projects to the trash after a question in a system dialog, which a single recently
 * made project skips. One function handles a single folder and then clears what the app remembers
 * of it; the other checks the request, asks, and runs it for each project in turn. Projects that
 * the trash cannot take may be offered for deletion in a second question and a second pass. One
 * project's failure does not stop the others: it is kept by path and returned with its reason.
 */
import { madeRecently } from '@vantora/projects/madeRecently.ts';
import { holdProjects } from '@vantora/projects/projectHolds.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { createFolderHolders } from '@vantora/projects/trash/folderHolders.ts';
import { TrashFailed, causeOf } from '@vantora/projects/trash/trashFailure.ts';
import { trashFolder } from '@vantora/projects/trash/trashFolder.ts';
import { platformWords } from '@vantora/studio-contracts/platformWords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { helperProgram } from '@vantora/system/process/helperPrograms.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { lstat, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Host } from '../host.ts';
import type { ProjectService } from './projectService.ts';

const { trashName } = platformWords(process.platform);

/**
 * The part of a project's record that the questions and the loop need.
 */
interface Listed {
  path: Folder;
  name: string;
}

/** Moves a project's folder to the trash, and all that the app knows of it away. Whoever calls it has asked the person. */
export function createThrowAway(projects: ProjectService, host: Pick<Host, 'shell' | 'paths'>) {
  const { moves, notes, open, recents, stills } = projects;
  const { shell, paths } = host;
  const endHolders = createFolderHolders({ reader: helperProgram(paths.resources, 'folder-read') });

  /** Answers how many programs were ended for it. */
  return async (path: Folder, forGood = false): Promise<number> => {
    if (projects.isBusy(path)) throw new Refusal('An agent is working in this project. Stop it first.');
    // True only for a direct child of one of the app's project folders, not for a project nested
    // deeper.
    const isOwn = projects.ownFolders().includes(dirname(path));
    const remove = async (lies: (at: undefined) => void) => {
      // `lstat` looks at the entry itself, so a link whose target is gone still counts as present.
      // A missing folder is refused before anything the app remembers is touched.
      if (!(await unlessMissing(lstat(path)))) {
        throw new Refusal("This project's folder is missing. Find it, or remove the project from Home.");
      }
      // Deleting for good ends no programs and therefore answers 0; only the way through the trash
      // reports a count.
      const ended = forGood
        ? await rm(path, { recursive: true, maxRetries: 3 }).then(() => 0)
        : await trashFolder(path, { trash: shell.desktop.trash, notes, endHolders, isOwn });
      // Reached only once the folder is gone. If the step above throws, the project stays in the
      // list and keeps its stills, so it can be tried again.
      lies(undefined);
      await recents.remove(path);
      open.forget(path);
      await stills.remove(projectIdOf(path));
      return ended;
    };
    // The removal runs inside both the hold on the project and `whileFree`, so the records are
    // cleared before either is released.
    return holdProjects([path], 'moved to the trash', () => moves.whileFree(path, remove));
  };
}

/** Throws projects away, once the person has said so in a window of the system: a page alone cannot. */
export function createTrash(projects: ProjectService, host: Pick<Host, 'shell' | 'mainWindow' | 'paths'>) {
  const { recents } = projects;
  const { shell, mainWindow } = host;
  const throwAway = createThrowAway(projects, host);

  /** The first button is the one that Enter presses. */
  async function agrees(question: { message: string; detail: string }, yes: string) {
    // The main window can be absent; the question is then shown without belonging to one.
    const window = mainWindow.current;
    const options = { kind: 'warning' as const, ...question, buttons: ['Cancel', yes], cancel: 0 };
    return (await inDialog(() => shell.dialogs.message({ ...options, ...(window && { window }) }))).button === 1;
  }

  return async (asked: Folder[]) => {
    // Repeated paths are asked about once, and one unknown path refuses the whole request. For
    // `[a, a, b]` with `b` unlisted there are two records but one listed project, so `a` stays
    // too.
    const records = await Promise.all([...new Set(asked)].map((path) => recents.find(path)));
    const listed = records.filter((record) => record !== undefined);
    if (!listed.length || listed.length < records.length) {
      throw new Refusal('Only projects of your list can be moved to the trash.');
    }
    // Applies to a single project only: two new ones together are still asked about.
    const isNew = listed.length === 1 && (await madeRecently(listed[0]!.path));
    if (!isNew && !(await agrees(trashQuestion(listed), `Move to ${trashName}`))) return { trashed: [], failed: [] };

    // Holds the failures that still stand. A project that fails in the first pass and succeeds in
    // the second is taken out again.
    const failures = new Map<Folder, unknown>();
    const counts = { holders_ended: 0, for_good: 0 };
    async function throwAll(all: Listed[], forGood: boolean) {
      // One after the other, each with its own catch, so a failure leaves the remaining projects
      // their turn.
      for (const { path } of all) {
        try {
          counts.holders_ended += await throwAway(path, forGood);
          counts.for_good += Number(forGood);
          failures.delete(path);
        } catch (failure) {
          noteError(failure, 'trashProject');
          failures.set(path, failure);
        }
      }
    }
    await throwAll(listed, false);
    // Only for paths that have a failure; for others there is no message to read.
    const reasonOf = ({ path }: Pick<Listed, 'path'>) => (failures.get(path) as Error).message;
    // Only failures marked `forGood` lead to the second question. An ordinary refusal, such as an
    // agent at work, never offers deletion.
    const stuck = listed.filter(({ path }) =>
      [failures.get(path)].some((one) => one instanceof TrashFailed && one.forGood),
    );
    if (stuck.length && (await agrees(deleteQuestion(stuck, reasonOf(stuck[0]!)), 'Delete')))
      await throwAll(stuck, true);

    // Includes projects deleted for good. Those whose deletion was declined still have their
    // failure and are answered as failed.
    const trashed = listed.map(({ path }) => path).filter((path) => !failures.has(path));
    if (trashed.length) track('desktop_projects_trashed', { trashed: trashed.length, ...counts });
    if (failures.size) {
      // The report carries the cause of the first failure only, while the answer below gives a
      // reason for each.
      const [first] = failures.values();
      track('desktop_projects_trash_failed', { failed: failures.size, trashed: trashed.length, ...causeOf(first) });
    }
    return { trashed, failed: [...failures.keys()].map((path) => ({ path, reason: reasonOf({ path }) })) };
  };
}

function trashQuestion(all: Listed[]) {
  const { subject, what } = wordsFor(all);
  return {
    message: `Move ${subject} to the ${trashName}?`,
    detail: `Vantora asked to move ${what} to the ${trashName}.\n\nMove ${all.length === 1 ? 'it' : 'them'} only if you just chose this yourself.`,
  };
}

/**
 * The reason shown is that of the first stuck project, also when several are listed.
 */
function deleteQuestion(all: Listed[], reason: string) {
  const { subject, what } = wordsFor(all);
  return { message: `Delete ${subject} for good?`, detail: `${reason}\n\nNobody can bring back ${what}.` };
}

/**
 * Names at most three projects. Five give `5 projects: “A”, “B”, “C”, and 2 more`; three are all
 * named, without a rest.
 */
function wordsFor(all: Listed[]) {
  const quoted = all.map(({ name }) => `“${name}”`);
  if (all.length === 1) return { subject: quoted[0]!, what: quoted[0]! };
  const more = all.length > 3 ? `, and ${all.length - 3} more` : '';
  return { subject: `${all.length} projects`, what: `${all.length} projects: ${quoted.slice(0, 3).join(', ')}${more}` };
}
