import { filesUnder } from '@vantora/media/received/receivedFiles.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { diskRefusal } from '@vantora/system/files/diskRefusal.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { unpackZip } from '@vantora/system/files/zip/unpackZip.ts';
import { download } from '@vantora/system/http/download.ts';
import { mkdtemp, readdir, rm, statfs } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { copyProjectFolder } from '../copyProject.ts';
import { copySideFiles } from '../copySideFiles.ts';
import type { ProjectMakerParts } from '../createProject.ts';
import { isVantoraProject, namesIn } from '../projectFolder.ts';
import { placeProject } from '../placeProject.ts';
import type { ProjectLink } from './appLinks.ts';
import type { ImportHearers } from './openLink.ts';

export interface ArchiveOpenerParts extends Pick<ProjectMakerParts, 'placeForNew' | 'recents'> {
  /** Notes that these files came from somebody else. */
  recordReceived: (project: Folder, files: ProjectPath[]) => Promise<unknown>;
}

interface OpenOptions extends Partial<ImportHearers> {
  signal?: AbortSignal;
  /** What the list says of the project beside its name. */
  facts?: { received: true } | { sharedCopy: true };
}

const downloadMs = 3_600_000;

/** Fetches a project that lies packed somewhere on the web, and makes it one of the person's own. */
export function createArchiveOpener({ placeForNew, recents, recordReceived }: ArchiveOpenerParts) {
  async function build(archive: string, work: Folder, project: Folder, { onPhase, signal }: OpenOptions) {
    onPhase?.('unpacking');
    const unpacked = join(work, 'unpacked');
    await unpackZip(archive, unpacked);
    signal?.throwIfAborted();
    onPhase?.('placing');
    const found = await findProject(unpacked);
    // Hidden files, and records of the app other than words and comments, stay behind.
    await copyProjectFolder(found, project, { skipHidden: true, ...(signal && { signal }) });
    await copySideFiles(found, project);
    await recordReceived(project, await filesUnder(project));
  }

  return async (link: ProjectLink, options: OpenOptions = {}): Promise<{ path: Folder; name: string }> => {
    const { onBytes, signal, facts = { received: true } } = options;
    const { folder: root, mark } = await placeForNew();
    await refuseWithoutRoom([tmpdir(), root], link.bytes);
    const work = await mkdtemp(join(tmpdir(), 'vantora-archive-'));
    try {
      const archive = join(work, 'project.zip');
      const { bytes } = await download(link.url, archive, {
        maxBytes: link.bytes,
        sha256: link.sha256,
        redirect: 'error',
        timeoutMs: downloadMs,
        onProgress: (received) => onBytes?.(received, link.bytes),
        ...(signal && { signal }),
      });
      if (bytes !== link.bytes) throw new Error(`The archive has ${bytes} bytes, not ${link.bytes}.`);
      const createdAt = new Date().toISOString();
      const { name, path } = await placeProject({
        root,
        name: link.name,
        pickFreeName: true,
        build: (project) => build(archive, work, project, options),
        stamp: async (project, name) => {
          await mark?.(project);
          await writeJson(join(project, 'project.json'), { name, createdAt });
        },
        list: async (path, name) => {
          signal?.throwIfAborted();
          await recents.touch({ path, name, openedAt: createdAt, ...facts });
        },
      });
      return { name, path };
    } catch (failure) {
      signal?.throwIfAborted();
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

/** The project that an archive holds: at its top, or in the one folder there. */
async function findProject(unpacked: Folder): Promise<Folder> {
  const names = await namesIn(unpacked);
  if (isVantoraProject(names)) return unpacked;
  const entries = (await readdir(unpacked, { withFileTypes: true })).filter(({ name }) => !isJunk(name));
  const [only] = entries;
  const folder = entries.length === 1 && only!.isDirectory() ? join(unpacked, only!.name) : undefined;
  if (folder && isVantoraProject(await namesIn(folder))) return folder;
  throw new Refusal('This archive is not a Vantora project, so it was not opened.');
}

/** What systems and packing programs put beside the contents. */
const isJunk = (name: string) => /^(__MACOSX|\.DS_Store|\._.*|Thumbs\.db|desktop\.ini)$/i.test(name);

async function refuseWithoutRoom(folders: readonly Folder[], bytes: number) {
  for (const folder of folders) {
    const { bavail, bsize } = await statfs(folder);
    const lacks = bytes - bavail * bsize;
    if (lacks > 0)
      throw new Refusal(
        `There isn’t enough room for this project. Free up ${fileSize(lacks, Math.ceil)}, then open it again.`,
      );
  }
}
