import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { unpackedBytes, unpackZip } from '@vantora/system/files/zip/unpackZip.ts';
import { download } from '@vantora/system/http/download.ts';
import { readdir, statfs } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { copyProjectFolder } from '../copyProject.ts';
import { copySideFiles } from '../copySideFiles.ts';
import { isVantoraProject, namesIn } from '../projectFolder.ts';
import type { ProjectLink } from './appLinks.ts';
import type { ImportHearers } from './openLink.ts';

const downloadMs = 3_600_000;

/** Fetches a project that lies packed somewhere on the web into `work`. */
export async function downloadArchive(
  { bytes: total, sha256, url }: ProjectLink,
  work: Folder,
  { onBytes, signal }: Partial<Pick<ImportHearers, 'onBytes'>> & { signal?: AbortSignal },
): Promise<string> {
  const archive = join(work, 'project.zip');
  const { bytes } = await download(url, archive, {
    ...{ maxBytes: total, sha256, redirect: 'error', timeoutMs: downloadMs },
    onProgress: (received) => onBytes?.(received, total),
    ...(signal && { signal }),
  });
  if (bytes !== total) throw new Error(`The archive has ${bytes} bytes, not ${total}.`);
  return archive;
}

/** Unpacks it beside itself, and puts the project that it holds into a folder of its own, without what a stranger's may not hold. */
export async function unpackArchive(
  archive: string,
  work: Folder,
  project: Folder,
  { onPhase, signal }: Partial<Pick<ImportHearers, 'onPhase'>> & { signal?: AbortSignal },
): Promise<void> {
  const bytes = await unpackedBytes(archive);
  await refuseWithoutRoom([work, dirname(project)], bytes);
  const unpacked = join(work, 'unpacked');
  await unpackZip(archive, unpacked);
  signal?.throwIfAborted();
  onPhase?.('placing');
  const found = await findProject(unpacked);
  // Hidden files, and records of the app other than words and comments, stay behind.
  await copyProjectFolder(found, project, { skipHidden: true, ...(signal && { signal }) });
  await copySideFiles(found, project);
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

export async function refuseWithoutRoom(folders: readonly Folder[], bytes: number): Promise<void> {
  for (const folder of folders) {
    const { bavail, bsize } = await statfs(folder);
    const lacks = bytes - bavail * bsize;
    if (lacks > 0)
      throw new Refusal(
        `There isn’t enough room for this project. Free up ${fileSize(lacks, Math.ceil)}, then open it again.`,
      );
  }
}
