/*
 * Answers the page's calls for bringing media into a project, whether as chosen paths, dropped
 * paths or plain bytes, and for scenes taken from other projects. Handlers that name a project
 * have its folder checked by `projects.open.check` before anything else. Paths then pass
 * `checkHandedPaths` and go through `importPaths`; bytes are first written to a temporary file.
 * Both ends meet in `media.importFor`, with options that `readImportOptions` has checked.
 */
import { inspectHandover, readHandover } from '@vantora/media/readHandover.ts';
import { admitWhile } from '@vantora/projects/projectHolds.ts';
import type { assetsBridge } from '@vantora/studio-contracts/bridge/areas/assets.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { ImportOptions } from '@vantora/studio-contracts/media/importRecords.ts';
import { leftOutNote } from '@vantora/studio-contracts/media/leftOutNote.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { isProtected } from '@vantora/studio-server/files/projectFiles.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { z } from 'zod';
import { readHandedPaths } from '@vantora/projects/handedPaths.ts';
import type { ProjectService } from '../projects/projectService.ts';
import { checkHandedPaths, type HandedMode } from './checkHandedPaths.ts';
import { stepOf, type MediaService } from './mediaService.ts';

type ImportHandlers = Pick<
  Handlers<typeof assetsBridge>,
  | 'assets:import'
  | 'assets:importDropped'
  | 'assets:importBytes'
  | 'assets:stopImport'
  | 'assets:inspectDrop'
  | 'assets:placeProjectScene'
  | 'assets:removeProjectScene'
>;

/**
 * `undo` is left open here because `stepOf` checks it later: one in a wrong form is ignored there
 * and does not make the import fail.
 */
const optionsShape = z.object({
  id: z.string().max(200).optional(),
  folder: z.string().max(1000).optional(),
  undo: z.unknown().optional(),
});

/** What a page names is checked: the folder lies inside the project, and is the person's own. */
export async function readImportOptions(project: Folder, value: unknown): Promise<ImportOptions> {
  const { folder, ...options } = optionsShape.parse(value ?? {});
  // Without a folder the import falls back to its own default, so the key is left out.
  if (folder === undefined) return options as ImportOptions;
  // Rejects when the folder leads out of the project. It sees the folder as the page wrote it,
  // before the parts are joined anew.
  await insideProject(project, folder);
  // Brings the folder into one form, so that the check for protected places and the import see the
  // same path: `./assets\music/` becomes `assets/music`.
  const path = folder
    .split(/[/\\]/)
    .filter((name) => name !== '' && name !== '.')
    .join('/');
  if (isProtected(path)) throw new Refusal('Choose another folder of this project.');
  return { ...(options as ImportOptions), folder: path };
}

/** Brings in what lies at these paths, and tells what of their folders stays behind. */
export async function importPaths(
  media: MediaService,
  event: CallEvent,
  project: Folder,
  paths: readonly string[],
  options: unknown,
) {
  const handover = await readHandover(paths);
  const answer = await media.importFor(event, project, handover.files, await readImportOptions(project, options));
  // Added to the import's own notes in a new object; the answer itself is not changed.
  const note = leftOutNote(handover);
  return note === undefined ? answer : { ...answer, notes: [...answer.notes, note] };
}

/** The last part of a name, whichever system wrote it. */
function plainName(name: string): ProjectPath {
  // Splits at both slashes on any system, so `C:\pics\a.png` gives `a.png`. NFC makes an accented
  // letter one character, however the sender wrote it. A name that ends in a slash has an empty
  // last part and is refused below.
  const last = name.split(/[/\\]/).at(-1)!.normalize('NFC');
  if (['', '.', '..'].includes(last) || last.includes('\0'))
    throw markFailure(new Refusal('attachment name must name a file'), { stage: 'validate' });
  return last;
}

export function buildImportHandlers({
  projects,
  media,
}: {
  projects: Pick<ProjectService, 'open' | 'recents' | 'folder'>;
  media: MediaService;
}): ImportHandlers {
  // The shared way for paths. `mode` tells `checkHandedPaths` where they come from, and so what it
  // may accept; the import only sees the paths which that check returns.
  async function importHanded(mode: HandedMode, event: CallEvent, folder: Folder, paths: string[], options: unknown) {
    const project = await projects.open.check(folder);
    return importPaths(media, event, project, await checkHandedPaths(projects, paths, event, mode), options);
  }

  // Chosen files are checked as "external". Dropped ones are checked as "project", unless the page
  // sets `replacement` to exactly `true`.
  return {
    'assets:import': (event, folder, paths, options) => importHanded('external', event, folder, paths, options),
    'assets:importDropped': (event, folder, paths, options) =>
      importHanded(options?.replacement === true ? 'replacement' : 'project', event, folder, paths, options),
    async 'assets:importBytes'(event, folder, { name, bytes }, options) {
      const project = await projects.open.check(folder);
      // The import works on files, so the bytes need a place on the disk first. A new folder for
      // each call lets two attachments with the same name arrive together.
      const room = await mkdtemp(join(tmpdir(), 'vantora-bytes-'));
      try {
        // Inside the `try`, so that a refused name also has the temporary folder removed.
        const file = join(room, plainName(name));
        await writeFile(file, bytes);
        // The file is not marked as movable, so the import copies it. The `await` keeps the folder
        // in place until that is done.
        return await media.importFor(
          event,
          project,
          [{ file, name: plainName(name) }],
          await readImportOptions(project, options),
        );
      } finally {
        await rm(room, { recursive: true, force: true });
      }
    },
    async 'assets:placeProjectScene'(event, folder, from, undo) {
      const project = await projects.open.check(folder);
      // One of the person's own projects needs no handing over; a link for one project reaches no other.
      const { sender } = event;
      // Either the app's own window, or a sender that is not bound to a project.
      const reachesAll = sender.kind === 'window' || !sender.projectPath;
      // `recents` is asked only for a sender that reaches all projects. For any other, `from` must
      // be a path that was handed over, even if it is a recent project.
      const isOwn = reachesAll && (await projects.recents.find(from)) !== undefined;
      const [source] = isOwn ? [from] : readHandedPaths([from], event);
      // The project is held while the scene is added, as it is for imports.
      return admitWhile(project, () => media.scenes.add(project, source!, stepOf(undo), event.signal));
    },
    'assets:removeProjectScene': async (_event, folder, path) =>
      media.scenes.remove(await projects.open.check(folder), path),
    'assets:stopImport': async (_event, folder, id) => media.stop(await projects.open.check(folder), id),
    'assets:inspectDrop': async (event, paths) => inspectHandover(readHandedPaths(paths, event)),
  };
}
