import { inspectHandover, leftOutNote, readHandover } from '@vantora/agent-runtime/media/readHandover.ts';
import { admitWhile } from '@vantora/agent-runtime/projects/projectHolds.ts';
import type { assetsBridge } from '@vantora/studio-contracts/bridge/areas/assets.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { ImportOptions } from '@vantora/studio-contracts/media/importRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { isProtected } from '@vantora/studio-server/files/projectFiles.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { mkdtemp, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { z } from 'zod';
import { readHandedPaths } from '../projects/handedPaths.ts';
import type { ProjectService } from '../projects/projectService.ts';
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

const optionsShape = z.object({
  id: z.string().max(200).optional(),
  folder: z.string().max(1000).optional(),
  undo: z.unknown().optional(),
});

/** What a page names is checked: the folder lies inside the project, and is the person's own. */
export async function readImportOptions(project: Folder, value: unknown): Promise<ImportOptions> {
  const { folder, ...options } = optionsShape.parse(value ?? {});
  if (folder === undefined) return options as ImportOptions;
  await insideProject(project, folder);
  const path = folder
    .split(/[/\\]/)
    .filter((name) => name !== '' && name !== '.')
    .join('/');
  if (isProtected(path)) throw new Refusal('Choose another folder of this project.');
  return { ...(options as ImportOptions), folder: path };
}

/** The last part of a name, whichever system wrote it. */
function plainName(name: string): ProjectPath {
  const last = name.split(/[/\\]/).at(-1)!.normalize('NFC');
  if (['', '.', '..'].includes(last) || last.includes('\0'))
    throw markFailure(new Refusal('attachment name must name a file'), { stage: 'validate' });
  return last;
}

/** What takes the place of a picture or a clip is one file, never all that a folder holds. */
async function refuseUnlessFile(path: string): Promise<void> {
  const facts = await stat(path).catch(() => undefined);
  if (facts && !facts.isFile()) throw new Refusal('Choose a file to take its place.');
}

export function buildImportHandlers({
  projects,
  media,
}: {
  projects: Pick<ProjectService, 'open' | 'recents'>;
  media: MediaService;
}): ImportHandlers {
  async function importHanded(event: CallEvent, folder: Folder, paths: string[], options?: ImportOptions) {
    const project = await projects.open.check(folder);
    const handed = readHandedPaths(paths, event);
    if (options?.replacement === true) await Promise.all(handed.map(refuseUnlessFile));
    const handover = await readHandover(handed);
    const answer = await media.importFor(event, project, handover.files, await readImportOptions(project, options));
    const note = leftOutNote(handover);
    return note === undefined ? answer : { ...answer, notes: [...answer.notes, note] };
  }

  return {
    'assets:import': importHanded,
    'assets:importDropped': importHanded,
    async 'assets:importBytes'(event, folder, { name, bytes }, options) {
      const project = await projects.open.check(folder);
      const room = await mkdtemp(join(tmpdir(), 'vantora-bytes-'));
      try {
        const file = join(room, plainName(name));
        await writeFile(file, bytes);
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
      const isOwn = event.sender.kind === 'window' && (await projects.recents.find(from)) !== undefined;
      const [source] = isOwn ? [from] : readHandedPaths([from], event);
      return admitWhile(project, () => media.scenes.add(project, source!, stepOf(undo), event.signal));
    },
    'assets:removeProjectScene': async (_event, folder, path) =>
      media.scenes.remove(await projects.open.check(folder), path),
    'assets:stopImport': async (_event, folder, id) => media.stop(await projects.open.check(folder), id),
    'assets:inspectDrop': async (event, paths) => inspectHandover(readHandedPaths(paths, event)),
  };
}
