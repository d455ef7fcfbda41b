import { readReceived } from '@vantora/media/received/receivedFiles.ts';
import { moveOldProjects } from '@vantora/projects/list/oldProjects.ts';
import { recordMove } from '@vantora/projects/moving/projectMover.ts';
import type { FolderMove } from '@vantora/projects/moving/moveNotes.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { sweepStaleStaging } from '@vantora/projects/staging.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Host } from '../host.ts';
import type { ProjectService } from './projectService.ts';

/** A drive that is slow to wake must not keep Home empty; what it holds is told when it comes. */
const patienceMs = 1500;

/**
 * Ends what a crash left open, and brings projects to where they belong. Pages wait for `settled`, so that none sees a
 * project as missing that is only between two places.
 */
export function launchProjects(
  projects: ProjectService,
  { emit, joints, mainWindow }: Pick<Host, 'emit' | 'joints' | 'mainWindow'>,
) {
  const { folder, mover, notes, recents, renames, snoozes, watches, workspaces } = projects;
  let movedHere: FolderMove[] = [];

  const step = (work: () => Promise<unknown>) =>
    work().catch((failure: unknown) => noteError(failure, 'projectsLaunch'));

  async function adopt(path: Folder) {
    if (await recents.find(path)) return;
    const isReceived = (await readReceived(path))(FILM_PAGE);
    const openedAt = new Date().toISOString();
    await recents.touch({ path, name: basename(path), openedAt, ...(isReceived && { received: true }) });
    emit('projects:changed', { path });
  }

  async function settle() {
    await step(() =>
      notes.settle(async (move) => {
        await recordMove(recents, move);
        await projects.moved(move.from, move.to);
      }),
    );
    await step(projects.imports.settle);
    const old = folder.oldFolder();
    if (old) await step(async () => (movedHere = await moveOldProjects(old, folder.path, mover)));
    for (const { to } of movedHere) await step(() => adopt(to));
  }

  /** A copy is made beside its source, so any folder that holds a project may hold what is left of one. */
  async function sweep() {
    const beside = (await recents.read()).map(({ path }) => dirname(path));
    for (const place of new Set([folder.path, ...beside])) {
      const answers = await projects.reads.read(place, 'there', () => stat(place)).catch(() => null);
      if (answers) await step(() => sweepStaleStaging(place, adopt));
    }
  }

  /** The project that the window opens on stays under it. */
  async function place() {
    const shown = await mainWindow.shown.get();
    await workspaces.migrate((project) => projectIdOf(project) === shown || watches.isWatched(project));
  }

  const settling = settle();
  const steps = [sweep, snoozes.arm];
  const begun: Promise<unknown>[] = [settling.then(() => Promise.all(steps.map(step)))];
  // Concerns that are still to come keep something of a project by its folder, and know who owns it.
  joints.hear('complete', () => {
    begun.push(settling.then(() => step(renames.loadOwed)));
    // The keychain may first ask the person for a password, and the app's end must not wait for that.
    const signedIn = step(async () => joints.ask('account')?.signedIn());
    void signedIn.then((isSignedIn) => isSignedIn && begun.push(settling.then(() => step(place))));
  });
  return {
    settled: Promise.race([settling, wait(patienceMs, undefined, { ref: false })]),
    /** All that the launch has begun to do to folders. */
    done: () => Promise.all(begun),
    /** Told once. */
    takeMoved: () => (movedHere.length ? movedHere.splice(0) : null),
  };
}
