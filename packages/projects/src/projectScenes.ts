/*
 * Copies a whole other project into this one as a folder below `compositions`, and takes such a
 * folder out again. `add` checks the dropped folder, copies it to a staging folder beneath the
 * side folder, strips and rewrites that copy, and renames it into place within one
 * `writes.change`. `remove` looks the scene up in `placed`, which `add` fills, so both must come
 * from the same `createProjectScenes` call and get the same project path.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { appendMediaRecords, readMediaRecords } from '@vantora/media/mediaManifest.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { moveReferences } from '@vantora/core/references/moveReferences.ts';
import { holdsAddresses } from '@vantora/core/references/places.ts';
import { filesAndFolders } from '@vantora/core/references/projectPaths.ts';
import { renameCompositionId } from '@vantora/core/source/renameCompositionId.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { listPaths, sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { mkdirInside, readInside, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { retryWhileBusy } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { isUtf8 } from 'node:buffer';
import { randomUUID } from 'node:crypto';
import { realpath, rename, rm } from 'node:fs/promises';
import { basename, join, posix } from 'node:path';
import { copyProjectFolder } from './copyProject.ts';
import { isVantoraProject, namesIn, PROJECT_MARKER_FILES } from './projectFolder.ts';

const scenesFolder = 'compositions';
/** What makes a folder a project of its own, and what was written for its agents. */
const leftBehind = [...PROJECT_MARKER_FILES, 'package.json', 'package-lock.json', 'AGENTS.md', 'CLAUDE.md'];

/**
 * A page that can't be read counts as empty text, so a host without one still takes a scene and
 * adds no ids to the taken names.
 */
const readPage = (folder: Folder, path = FILM_PAGE) => readInside(folder, path).then(String, () => '');

async function checkSceneSource(project: Folder, dropped: Folder) {
  // Both paths are resolved first, so a link to this project is recognised as the project itself.
  // A dropped path that can't be resolved becomes undefined and gets the refusal for a folder that
  // is no project.
  const [dir, source] = await Promise.all([realpath(project), realpath(dropped).catch(() => undefined)]);
  if (source === dir) throw new Refusal('That is this project. Drop another project to add it as a scene.');
  if (source && isWithin(dir, source))
    throw new Refusal("That folder is already inside this project, so it can't be added as a scene.");
  if (!source || !isVantoraProject(await namesIn(source)))
    throw new Refusal("That folder is not a Vantora project, so it can't be added as a scene.");
  // With the target inside the source, the copy would take in the very folder it is being written
  // to.
  if (isWithin(source, dir)) throw new Refusal("This project lies inside that one, so it can't be added as a scene.");
  const facts = compositionFactsOf(await readPage(source));
  if (!facts) throw new Refusal("That project has no video yet, so it can't be added as a scene.");
  return { source, size: { width: facts.width, height: facts.height }, hostHtml: await readPage(dir) };
}

/**
 * A file name that is free. It is the scene's id too, so it has only letters that scripts and selectors need not
 * escape.
 */
function freeSceneName(wanted: string, taken: readonly string[]): string {
  // Accents are split off and dropped, and other signs between words become one hyphen: `Été
  // 2024!` gives `ete-2024`. The 48 characters are counted before a prefix or number is added, so
  // the finished name can be longer.
  const letters = wanted.normalize('NFKD').replaceAll(/\p{M}/gu, '').toLowerCase();
  const slug = (letters.match(/[a-z\d]+/g) ?? []).join('-').slice(0, 48);
  // `2024 trip` becomes `scene-2024-trip`, and a name with no usable letters becomes plain
  // `scene`.
  const base = /^[a-z]/.test(slug) ? slug : ['scene', slug].filter(Boolean).join('-');
  const used = new Set(taken.map((name) => name.toLowerCase()));
  let name = base;
  for (let number = 2; used.has(name); number++) name = `${base}-${number}`;
  return name;
}

/** What the copy's pages name from their project's folder would lead into the project that takes them in. */
async function makeAtHome(copy: Folder, name: string, files: readonly ProjectPath[]): Promise<void> {
  const has = filesAndFolders(files);
  const placeOf = (path: ProjectPath) => `${scenesFolder}/${name}/${path}`;
  for (const path of files.filter(holdsAddresses)) {
    const bytes = await readInside(copy, path);
    if (!isUtf8(bytes)) continue; // written back, it would lose its letters
    const text = bytes.toString('utf8');
    const moved = moveReferences(text, { from: path, to: placeOf(path), placeOf, has });
    const after = path === FILM_PAGE ? renameCompositionId(moved, name) : moved;
    if (after !== text) await writeInside(copy, path, after);
  }
}

export interface ProjectSceneParts {
  writes: Pick<ProjectWrites, 'change'>;
  /** What came to that project from elsewhere has come to this one from elsewhere. */
  carryReceived: (from: Folder, to: Folder, folder: ProjectPath) => Promise<void>;
}

/** Whole projects as scenes of others. */
export function createProjectScenes({ writes, carryReceived }: ProjectSceneParts) {
  /** Only what was copied in since the launch can be taken out again. */
  const placed = new Map<string, StepInfo>();

  async function carryRecords(source: Folder, project: Folder, folder: ProjectPath, files: readonly ProjectPath[]) {
    await carryReceived(source, project, folder);
    // Records whose file is not in the copy are left out. The others lose their old `id` and get
    // their path in this project: `assets/a.mp4` is recorded as `compositions/boat/assets/a.mp4`.
    const records = (await readMediaRecords(source)).filter(({ path }) => files.includes(path));
    const carried = records.map(({ id: _, ...record }) => ({ ...record, path: `${folder}/${record.path}` }));
    if (carried.length) await appendMediaRecords(project, async () => carried);
  }

  return {
    async add(project: Folder, dropped: Folder, step: Partial<StepInfo>, signal?: AbortSignal) {
      const { source, size, hostHtml } = await checkSceneSource(project, dropped);
      // The random name keeps two scenes added at once out of each other's staging folder.
      const copy = join(await mkdirInside(project, `${sideFolder}/incoming`), randomUUID());
      const info = { label: `Added ${basename(source)} as a scene`, ...step };
      try {
        await copyProjectFolder(source, copy, { skipHidden: true, ...(signal && { signal }) });
        for (const name of leftBehind) await removeInside(copy, name);
        // Listed once the marker and agent files are gone. The paths are relative to the copy, so
        // they still hold after the rename.
        const files = await listPaths(copy);

        // The scene's name is chosen inside the change, so its paths aren't known beforehand: the
        // list given is empty and the callback answers them.
        const { result: folder } = await writes.change(project, info, [], async () => {
          const scenes = await mkdirInside(project, scenesFolder);
          // Ids in the host page count as taken beside the folder names, because the chosen name
          // becomes the scene's composition id as well.
          const ids = [...hostHtml.matchAll(/data-composition-id\s*=\s*["']?([^"'\s>]+)/g)].map(([, id]) => id!);
          const name = freeSceneName(basename(source), [...(await namesIn(scenes)), ...ids]);
          await makeAtHome(copy, name, files);
          await retryWhileBusy(() => rename(copy, join(scenes, name)));
          return { result: `${scenesFolder}/${name}`, paths: files.map((path) => `${scenesFolder}/${name}/${path}`) };
        });
        const sourcePath = `${folder}/${FILM_PAGE}`;
        placed.set(join(project, sourcePath), info);
        // The scene is in place by now, so a failure to carry its records is noted and `add` still
        // succeeds.
        await carryRecords(source, project, folder, files).catch((failure: unknown) => noteError(failure, 'scene'));
        return { path: join(project, folder), sourcePath, copiedPaths: files.map((path) => `${folder}/${path}`), size };
      } finally {
        // After a failure this clears the unfinished copy. After success the rename has taken it
        // away, and `force` lets the missing path pass.
        await rm(copy, { recursive: true, force: true });
      }
    },

    async remove(project: Folder, sourcePath: ProjectPath): Promise<void> {
      const info = placed.get(join(project, sourcePath));
      if (!info) throw new Refusal('Only a scene that was just added can be taken out this way.');
      const folder = posix.dirname(sourcePath);
      const paths = (await listPaths(join(project, folder))).map((path) => `${folder}/${path}`);
      await writes.change(project, info, paths, async () => ({ result: await removeInside(project, folder) }));
      // Forgotten only after the change succeeds, so a failed removal can be tried again, while a
      // second removal of the same scene is refused.
      placed.delete(join(project, sourcePath));
    },
  };
}
