/*
 * Answers the page's calls about disk space, the folder for new projects and moving earlier
 * projects into it. Usage and moves are each handled by one object built here, which reads the
 * current folders through functions and so follows a later choice. Changing the folder takes two
 * calls: one opens the dialog and remembers the pick, the next accepts only that pick. A running
 * move blocks the change and also holds back quitting.
 */
import { createProjectsMove } from '@vantora/projects/moving/moveProjects.ts';
import { measureFolder } from '@vantora/projects/list/projectFacts.ts';
import { projectsIn } from '@vantora/projects/moving/projectMover.ts';
import { type StorageKind, createStorageUsage } from '@vantora/projects/list/storageUsage.ts';
import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { appFolders } from '@vantora/projects/storageFolders.data.ts';
import { readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Host } from '../host.ts';
import type { ProjectService } from './projectService.ts';

type StorageHandlers = Pick<
  Handlers<typeof projectsBridge>,
  | 'projects:sizes'
  | 'projects:folder'
  | 'projects:chooseSaveFolder'
  | 'projects:setSaveFolder'
  | 'projects:storageUsage'
  | 'projects:clearStorage'
  | 'projects:moveStart'
  | 'projects:movePause'
  | 'projects:moveStatus'
>;

/** Where projects lie and how much room everything takes. */
export function buildStorageHandlers(
  projects: ProjectService,
  { emit, joints, paths, quit, shell }: Pick<Host, 'emit' | 'joints' | 'paths' | 'quit' | 'shell'>,
): StorageHandlers {
  const { folder, mover, open, recents } = projects;
  /** Only the folder that was picked last can become the one for new projects. */
  let picked: string | undefined;

  // Sorts the folders into projects, the named kinds of app data, and everything else in the data
  // folder. The data folder is read anew on each call, so entries that appeared since are counted.
  const kinds = (): StorageKind[] => {
    const own = projects.ownFolders();
    const named = appFolders.map(({ names, ...kind }) => ({
      ...kind,
      paths: names.map((name) => join(paths.data, name)),
    }));
    // Entries already counted under another kind are left out of the rest by full path. With `a`
    // and `b` in the data folder and `a` named by a kind, the rest is `b` alone.
    const told = new Set([...own, ...named.flatMap((kind) => kind.paths)]);
    const rest = readdirSync(paths.data).flatMap((name) =>
      told.has(join(paths.data, name)) ? [] : [join(paths.data, name)],
    );
    return [{ id: 'projects', yours: true, paths: own }, ...named, { id: 'app', yours: false, paths: rest }];
  };
  // The first piece of work that a listener reports, or undefined when none has something to say.
  const atWork = () => joints.listeners('work').flatMap((work) => work() ?? [])[0];
  const usage = createStorageUsage(kinds, atWork);
  const move = createProjectsMove({
    mover,
    // A function and not a value, because `folder.path` changes when another folder is chosen.
    projectsRoot: () => folder.path,
    previousFolders: folder.previous,
    space: folder.state,
    publish: (status) => emit('projects:moveProgress', status),
  });
  quit.hold({
    name: 'moving projects',
    holds: move.isRunning,
    question: 'Projects are being moved. Quit and leave the rest where they are?',
    keep: 'Keep moving',
    stop: move.pause,
  });

  // Gives a list of one or none, so that the caller can flatten the results. An earlier folder
  // that cannot be read counts as holding no projects and does not fail the whole answer.
  async function leftIn(path: string) {
    const { length } = await answerFrom('earlier projects folder', () => projectsIn(path), 2000).catch(() => []);
    return length ? [{ path, count: length }] : [];
  }
  // Measures the real path but answers under the path that was asked for, so the page can match
  // the size to its project. `capped` is present only when it is true.
  async function sizeOf(path: string) {
    const { bytes, capped } = await measureFolder((await projects.describe(await open.check(path))).realPath);
    return [path, { bytes, ...(capped && { capped }) }] as const;
  }

  return {
    'projects:sizes': async (_event, listed) => Object.fromEntries(await Promise.all(listed.map(sizeOf))),
    'projects:storageUsage': (_event, again) => usage.read(again === true),
    async 'projects:clearStorage'(_event, id) {
      const answer = await usage.clear(id);
      emit('projects:changed', null); // posters are among the caches
      return answer;
    },

    // Only projects directly inside the folder are counted: with `/p` as the folder, `/p/Film`
    // counts and `/p/old/Film` does not. `freeBytes` is left out when it is unknown.
    async 'projects:folder'() {
      const [{ state, freeBytes }, records, left] = await Promise.all([
        folder.state(),
        recents.read(),
        Promise.all(folder.previous().map(leftIn)),
      ]);
      return {
        path: folder.path,
        state,
        count: records.filter(({ path }) => dirname(path) === folder.path).length,
        left: left.flat(),
        ...(freeBytes !== null && { freeBytes }),
        ...(folder.fixed && { overridden: true }),
      };
    },
    // Cancelling answers null and also forgets an earlier pick.
    async 'projects:chooseSaveFolder'() {
      const [chosen] = await inDialog(() => shell.dialogs.open({ folder: true, at: folder.path }));
      picked = chosen && normalize(chosen);
      return picked ?? null;
    },
    async 'projects:setSaveFolder'(_event, chosen) {
      // Without the first check, a call without a path would equal a pick that was never made. The
      // page has to send back the normalized path it was given.
      if (picked === undefined || chosen !== picked) {
        throw markFailure(new Refusal('Choose the folder once more.'), { reason: 'path-not-handed' });
      }
      if (move.isRunning()) throw new Refusal('Projects are already moving. Pause this move first.');
      // The pick is cleared only after the choice has succeeded, so a refused folder can be tried
      // again without a new dialog.
      await folder.choose(chosen);
      picked = undefined;
    },

    'projects:moveStart': (_event, sources) => move.start(sources),
    'projects:movePause': () => void move.pause(),
    'projects:moveStatus': () => move.status(),
  };
}
