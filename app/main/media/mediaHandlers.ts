/*
 * Answers the page's questions about media: what a project and the library hold, whether a file
 * can take the place of another, and where lost files have gone. Handlers that name a project
 * check its folder first and work with what the check returns. Checks end in one of four words
 * instead of an error, so the page can show the reason. A relink is stored first and then written
 * into the film by `nameNewPlace`.
 */
import type { MediaLibrary } from '@vantora/media/mediaLibrary.ts';
import { planMovedFiles } from '@vantora/exports/nameMovedFiles.ts';
import { goneCandidates, setRelink } from '@vantora/exports/relinks.ts';
import type { mediaBridge } from '@vantora/studio-contracts/bridge/areas/media.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { listPaths } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { createMediaFolder, listMediaFolders } from '@vantora/media/mediaFolders.ts';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { ProjectService } from '../projects/projectService.ts';
import { checkHandedPaths } from './checkHandedPaths.ts';
import { readImportOptions } from './importHandlers.ts';
import type { MediaService } from './mediaService.ts';

type MediaHandlers = Pick<
  Handlers<typeof mediaBridge>,
  | 'media:list'
  | 'media:folders'
  | 'media:createFolder'
  | 'media:check'
  | 'media:library'
  | 'media:libraryImport'
  | 'media:gone'
  | 'media:relink'
>;

export interface MediaHandlerParts {
  projects: Pick<ProjectService, 'open' | 'recents' | 'folder'>;
  media: MediaService;
  library: MediaLibrary;
  writes: ProjectWrites;
  assertProjectWritable: (project: Folder) => void;
}

/**
 * `gone` means that nothing can be read there. `not-a-file` also covers a file of the wrong kind,
 * and `outside` also a path that was not handed over or a request of unknown form.
 */
type CheckAnswer = 'ready' | 'gone' | 'not-a-file' | 'outside';

async function checkFile(file: string, kind: MediaKind | undefined): Promise<CheckAnswer> {
  // Any failure of `stat` counts as gone, a denied folder too.
  const facts = await stat(file).catch(() => undefined);
  if (!facts) return 'gone';
  // Without a kind, any plain file will do. The kind is judged by the path, not by the content.
  return facts.isFile() && (kind === undefined || kindOf(file) === kind) ? 'ready' : 'not-a-file';
}

export function buildMediaHandlers(parts: MediaHandlerParts): MediaHandlers {
  const { projects, media, library, writes, assertProjectWritable } = parts;

  /** A file elsewhere on the disk, to take the place of one in the film. */
  async function checkHanded(event: CallEvent, path: unknown, kind: MediaKind | undefined): Promise<CheckAnswer> {
    try {
      const [handed] = await checkHandedPaths(projects, [path], event, 'external');
      return await checkFile(handed!, kind);
    } catch (failure) {
      // A refusal is an ordinary answer here; other failures stay failures.
      if (failure instanceof Refusal) return 'outside';
      throw failure;
    }
  }

  return {
    'media:list': async (_event, folder, options) =>
      media.list(await projects.open.check(folder), {
        pages: options?.pages === true,
        allFiles: options?.allFiles === true,
      }),
    'media:folders': async (_event, folder) => listMediaFolders(await projects.open.check(folder)),
    async 'media:createFolder'(_event, folder, path) {
      const project = await projects.open.check(folder);
      // The check is passed along as a function for `createMediaFolder` to call.
      await createMediaFolder(project, path, () => assertProjectWritable(project));
    },
    async 'media:check'(event, folder, what, kind) {
      const project = await projects.open.check(folder);
      // Only pictures and clips are replaced.
      if (kind !== undefined && kind !== 'image' && kind !== 'video') return 'not-a-file';
      // What is to be checked comes in three forms: a string is a path in this project, `project`
      // a file elsewhere on the disk, `library` a hash. Each is resolved by its own means before
      // `checkFile` looks at it.
      if (typeof what === 'string') {
        const file = await insideProject(project, what).catch(() => undefined);
        return file === undefined ? 'outside' : checkFile(file, kind);
      }
      if (what?.kind === 'project') return checkHanded(event, what.path, kind);
      if (what?.kind !== 'library') return 'outside';
      const file = await library.pathOf(what.sha);
      return file ? checkFile(file.path, kind) : 'gone';
    },
    'media:library': async () => (await library.read()).ranked,
    async 'media:libraryImport'(event, folder, sha, options) {
      const project = await projects.open.check(folder);
      const file = await library.pathOf(sha);
      if (!file) throw new Refusal('This file is no longer in the library.');
      // Not marked as movable, so the import copies the file and the library keeps its own. The
      // name goes along separately, as the one the file gets in the project.
      const files = [{ file: file.path, name: file.name }];
      return media.importFor(event, project, files, await readImportOptions(project, options));
    },

    'media:gone': async (_event, folder, path) => goneCandidates(await projects.open.check(folder), path),
    async 'media:relink'(_event, folder, from, to) {
      const project = await projects.open.check(folder);
      await setRelink(project, from, to);
      // `null` sets no new place, so there is nothing to write into the film.
      if (to !== null) await nameNewPlace(project, `Found ${basename(to)}`);
    },
  };

  /** The film itself names the new place, in one step: it plays at once, also for whoever opens it elsewhere. */
  async function nameNewPlace(project: Folder, label: string): Promise<void> {
    // Every try lists the files and plans anew, because a plan made before someone else's write no
    // longer fits. Up to three tries; a plan with nothing to change ends at once and leaves no
    // step in the history.
    for (let tries = 3; tries > 0; tries--) {
      const files = await listPaths(project);
      const moved = await planMovedFiles(project, files);
      if (!moved.length || (await writes.write(project, { label }, moved)).ok) return;
    }
    // By now `setRelink` has been carried out and is not taken back; only the film does not name
    // the new place yet.
    throw new Refusal('The film kept changing. Try again when the agent has finished.');
  }
}
