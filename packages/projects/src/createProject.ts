import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { COMPLETE_MARKER } from '@vantora/system/packs/unpackSafely.ts';
import { markFailure, marksOf } from '@vantora/system/reports/markFailure.ts';
import { track } from '@vantora/system/reports/track.ts';
import { sourceRefusal } from '@vantora/system/files/unreadable.ts';
import { readdir, realpath, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import type { Recents } from './list/recents.ts';
import { writeBlankProject } from './blankProject.ts';
import { copyProjectFolder } from './copyProject.ts';
import { copySideFiles } from './copySideFiles.ts';
import { filmDigest } from './filmDigest.ts';
import { readFolderManifest, type ProjectManifest } from './manifest.ts';
import { copyMediaInto, filmOfMedia } from './mediaFilm.ts';
import { noteMade } from './madeRecently.ts';
import { folderRefusal, placeProject } from './placeProject.ts';
import { folderNameFrom, typedProjectName } from './projectNames.ts';

export interface ProjectMakerParts {
  recents: Pick<Recents, 'read' | 'touch' | 'find'>;
  /** Where new projects go, and what marks them as belonging there. Refuses while nothing can be saved. */
  /** `workspace`: the one whose folder it is. */
  placeForNew: (
    owner?: string,
  ) => Promise<{ folder: string; workspace?: string; mark?: (project: string) => Promise<unknown> }>;
  /** The films that ship with the app, a folder for each. */
  filmsFolder: string;
  /** What a copy takes along that lies outside the project: its history. Gets both folders. */
  copyRecords?: (source: string, copy: string) => Promise<void>;
  /** Puts the guides for agents into a new folder, and answers a digest of each. */
  copySkills?: (project: string, converted: boolean) => Promise<Record<string, string>>;
  /** Fills an empty folder at once with a project that has its guides already, if one is ready. */
  takeWarm?: (project: string) => Promise<Record<string, string> | undefined>;
}

export interface CreateRequest {
  name: string;
  /** Files to begin with. */
  media?: readonly string[];
  /** Writes what it begins as into its empty folder. */
  fill?: (folder: string) => Promise<unknown>;
  /** A film that ships, by its folder's name. */
  film?: string;
  /** Where the film lies when it does not ship, and the digest of its archive. */
  downloaded?: { folder: string; archive: string } | undefined;
  /** A Remotion project whose source comes along, for an agent to convert. */
  convertFrom?: string;
  /** Where the wish came from, for usage figures. */
  source: string;
  inspirations?: readonly string[];
}

export interface DuplicateRequest {
  /** Without one it is made from the source's. */
  name?: string;
  /** A taken name gets a number instead of a refusal. */
  pickFreeName?: boolean;
  /** It goes where new projects go, not beside its source. */
  here?: boolean;
  /** Folders whose files the copy has too, without second ones on the disk. Nobody writes to the project meanwhile. */
  shares?: readonly ProjectPath[];
  source?: string;
}

export interface MadeProject {
  path: string;
  name: string;
  manifest: ProjectManifest;
}

/** Makes projects. Each is whole when it appears, and in the person's list. */
export function createProjectMaker(parts: ProjectMakerParts) {
  const { recents, placeForNew, filmsFolder, copyRecords, copySkills, takeWarm } = parts;
  const namesInHome = (root: string) => async () =>
    (await recents.read()).filter(({ path }) => dirname(path) === root).map(({ name }) => name);

  async function buildFilm(folder: string, name: string, request: CreateRequest) {
    const { media, film, fill, downloaded, convertFrom } = request;
    if (fill) return fill(folder);
    if (downloaded) return copyProjectFolder(downloaded.folder, folder).then(() => rm(join(folder, COMPLETE_MARKER)));
    if (film !== undefined) return copyProjectFolder(await shippedFilm(filmsFolder, film), folder);
    const clips = media?.length ? await copyMediaInto(folder, media).catch(refuseMedia) : [];
    await writeBlankProject(folder, { name, ...filmOfMedia(clips) });
    if (convertFrom === undefined) return;
    await copyProjectFolder(convertFrom, join(folder, 'remotion-src'), { skipHidden: true }).catch(async (failure) => {
      throw markFailure(await sourceRefusal(convertFrom, failure), { stage: 'copy' });
    });
  }

  /** Answers what the manifest says of the build. */
  async function build(folder: string, name: string, request: CreateRequest) {
    const { media, film, fill, downloaded, convertFrom } = request;
    const isBlank = !media?.length && (film ?? fill ?? downloaded ?? convertFrom) === undefined;
    const warm = isBlank ? await takeWarm?.(folder) : undefined;
    await buildFilm(folder, name, request);
    const shipped = film && { film, channel: CHANNEL.id, filmDigest: await filmDigest(folder) };
    const skillVersions = warm ?? (await copySkills?.(folder, convertFrom !== undefined).catch(refuseSkills));
    return { ...shipped, ...(skillVersions && { skillVersions }) };
  }

  return {
    async create(request: CreateRequest): Promise<MadeProject> {
      const createdAt = new Date().toISOString();
      const { film, downloaded, source, convertFrom, inspirations } = request;
      const { folder: root, mark } = await placeForNew();
      try {
        const { name, path, stamped } = await placeProject({
          root,
          name: typedProjectName(request.name),
          pickFreeName: true,
          namesInHome: namesInHome(root),
          build: (folder, name) => build(folder, name, request),
          stamp: async (folder, name, built) => {
            const manifest: ProjectManifest = {
              name,
              createdAt,
              createdBy: 'Vantora',
              ...(downloaded && { archive: downloaded.archive }),
              ...(convertFrom && { convertedFrom: convertFrom }),
              ...built,
            };
            await mark?.(folder);
            await writeJson(join(folder, 'project.json'), manifest);
            return manifest;
          },
          list: (path, name) => recents.touch({ path, name, openedAt: createdAt, made: true, ...(film && { film }) }),
        });
        await noteMade(path);
        track('desktop_project_created', { source, ...(inspirations && { inspirations }) });
        return { path, name, manifest: stamped };
      } catch (failure) {
        throw folderRefusal('create', failure);
      }
    },

    async duplicate(path: string, request: DuplicateRequest = {}): Promise<MadeProject> {
      const { name: typed, pickFreeName = false, here = false, shares, source = 'duplicate' } = request;
      const record = await recents.find(path);
      if (!record) throw new Refusal('This project is no longer in your list.');
      const createdAt = new Date().toISOString();
      const { made, sharedCopy, received, importedFrom } = record;
      const { film: _film, filmDigest: _digest, archive: _archive, ...kept } = await readFolderManifest(record.path);
      const { folder: root, mark } = here ? await placeForNew() : { folder: dirname(record.path), mark: undefined };
      try {
        const { name, path, stamped } = await placeProject({
          root,
          name: typed?.trim() ? typedProjectName(typed) : folderNameFrom(record.name) || 'Copy',
          pickFreeName: pickFreeName || !typed?.trim(),
          namesInHome: namesInHome(root),
          build: async (folder) => {
            const copy = async () => {
              await copyProjectFolder(await realpath(record.path), folder, {
                keepLinks: true,
                ...(shares && { shares }),
              });
              await copySideFiles(record.path, folder, { withChoices: true });
              await copyRecords?.(record.path, folder);
            };
            await (shares ? withFileLock(record.path, copy) : copy());
            await mark?.(folder);
          },
          stamp: async (folder, name) => {
            const manifest: ProjectManifest = { ...kept, name, createdAt };
            await rm(join(folder, 'project.json'), { force: true }); // it may be a link that leads out of the copy
            await writeJson(join(folder, 'project.json'), manifest);
            return manifest;
          },
          list: (path, name) =>
            recents.touch({
              path,
              name,
              openedAt: createdAt,
              // A copy of somebody else's work is no more the person's own than that.
              ...(made && { made }),
              ...(sharedCopy && { sharedCopy }),
              ...(received && { received }),
              ...(importedFrom && { importedFrom }),
            }),
        });
        await noteMade(path);
        track('desktop_project_created', { source });
        return { path, name, manifest: stamped };
      } catch (failure) {
        throw folderRefusal('copy', failure);
      }
    },
  };
}

function refuseMedia(failure: unknown): never {
  if (!(failure instanceof Refusal)) throw failure;
  const refusal = new Refusal(`Could not create the project: ${failure.message}`, { cause: failure });
  throw markFailure(refusal, marksOf(failure));
}

function refuseSkills(cause: unknown): never {
  if (codeOf(cause) !== 'ENOENT') throw cause;
  const sentence = 'Could not create the project: files of Vantora are missing. Install Vantora again.';
  throw markFailure(new Refusal(sentence, { cause }), { stage: 'validate' });
}

/** Compared with the folder's own names, so that no slug leads out of it. */
async function shippedFilm(filmsFolder: string, slug: string): Promise<string> {
  if ((await readdir(filmsFolder)).includes(slug)) return join(filmsFolder, slug);
  throw markFailure(new Refusal('This film does not come with this version of Vantora.'), { stage: 'validate' });
}
