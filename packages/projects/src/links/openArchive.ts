/*
 * Downloads a packed project into a temporary folder, then has `placeProject` make it a project
 * under the person's root through three callbacks: one fills the folder, one writes its
 * `project.json`, one enters it in the recents. Whatever happens, the temporary folder is removed.
 * Failures leave as the abort's own reason or as a `Refusal` that can be shown.
 */
import { filesUnder } from '@vantora/media/received/receivedFiles.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { diskRefusal } from '@vantora/system/files/diskRefusal.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { ProjectMakerParts } from '../createProject.ts';
import { placeProject } from '../placeProject.ts';
import type { ProjectLink } from './appLinks.ts';
import { downloadArchive, refuseWithoutRoom, unpackArchive } from './archive.ts';
import type { ImportHearers } from './openLink.ts';

export interface ArchiveOpenerParts extends Pick<ProjectMakerParts, 'placeForNew' | 'recents'> {
  /** Notes that these files came from somebody else. */
  recordReceived: (project: Folder, files: ProjectPath[]) => Promise<unknown>;
}

interface OpenOptions extends Partial<ImportHearers> {
  /**
   * Once it is aborted, a failure is thrown as the signal's reason and not as a message about the
   * download.
   */
  signal?: AbortSignal;
  /** What the list says of the project beside its name. */
  facts?: { received: true } | { sharedCopy: true };
}

/** Fetches a project that lies packed somewhere on the web, and makes it one of the person's own. */
export function createArchiveOpener({ placeForNew, recents, recordReceived }: ArchiveOpenerParts) {
  return async (link: ProjectLink, options: OpenOptions = {}): Promise<{ path: Folder; name: string }> => {
    const { onPhase, signal, facts = { received: true } } = options;
    const { folder: root, mark } = await placeForNew();
    // Counts only the packed size, before anything is fetched; `unpackArchive` asks again with the
    // unpacked size.
    await refuseWithoutRoom([tmpdir(), root], link.bytes);
    const work = await mkdtemp(join(tmpdir(), 'vantora-archive-'));
    try {
      const archive = await downloadArchive(link, work, options);
      const createdAt = new Date().toISOString();
      const { name, path } = await placeProject({
        root,
        name: link.name,
        pickFreeName: true,
        async build(project) {
          onPhase?.('unpacking');
          await unpackArchive(archive, work, project, options);
          // Must follow the unpacking, since it lists what lies in the folder by then.
          await recordReceived(project, await filesUnder(project));
        },
        // Writes the `name` it is handed, which need not be `link.name` when a free one had to be
        // picked.
        stamp: async (project, name) => {
          await mark?.(project);
          await writeJson(join(project, 'project.json'), { name, createdAt });
        },
        list: async (path, name) => {
          // Last chance to stop: after this the project is entered in the list.
          signal?.throwIfAborted();
          await recents.touch({ path, name, openedAt: createdAt, ...facts });
        },
      });
      return { name, path };
    } catch (failure) {
      signal?.throwIfAborted();
      // A `Refusal` keeps its own words, such as that the archive is no project; any other failure
      // gets the general message, with the original as its cause.
      const told = diskRefusal(failure);
      if (told instanceof Refusal) throw told;
      throw new Refusal('The project could not be downloaded. Check your connection, then open its link again.', {
        cause: failure,
      });
    } finally {
      await rm(work, { recursive: true, force: true });
    }
  };
}
