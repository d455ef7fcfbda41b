import type { createArchiveOpener } from '@vantora/projects/links/openArchive.ts';
import { isArchiveAddress, largestArchive } from '@vantora/projects/links/appLinks.ts';
import type { ProjectMakerParts } from '@vantora/projects/createProject.ts';
import { placeProject } from '@vantora/projects/placeProject.ts';
import { folderNameFrom } from '@vantora/projects/projectNames.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { place } from '@vantora/sync/installs/applyInstall.ts';
import { checkManifest } from '@vantora/sync/manifest.ts';
import type { Blob, SyncedFile } from '@vantora/sync/records.ts';
import { getBlob } from '@vantora/sync/transfers/getBlob.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { z } from 'zod';
import type { ReviewClient } from '../client/reviewClient.ts';
import type { CopyWish } from './shareOpener.ts';

const atOnce = 4;
const addressesAsked = 200;

const digest = z.string().regex(/^[\da-f]{64}$/);
const archive = z.object({
  kind: z.literal('snipfold_archive'),
  version_id: z.string(),
  archive: z.object({ url: z.string(), sha256: digest, bytes: z.number().int().min(1).max(largestArchive) }),
});
const batch = z.object({
  continuation_token: z.string().nullable().catch(null),
  urls: z.array(z.object({ sha256: digest, url: z.url() })),
});

interface CopyParts extends Pick<ProjectMakerParts, 'placeForNew' | 'recents'> {
  client: Pick<ReviewClient, 'fileUrls' | 'logCopy' | 'versionFiles'>;
  openArchive: ReturnType<typeof createArchiveOpener>;
  /** For what is on its way; on the disk of the projects a finished file need not be copied. */
  workFolder: Folder;
  recordReceived: (project: Folder, files: ProjectPath[]) => Promise<unknown>;
}

interface Copied {
  projectPath: Folder;
  files: number;
  bytes: number;
}

/** Makes a project of the person's own from one version of somebody's shared project. */
export function createVersionCopier({
  client,
  openArchive,
  placeForNew,
  recents,
  recordReceived,
  ...parts
}: CopyParts) {
  async function copyArchive(answer: unknown, { onProgress, signal, title, versionId }: CopyWish): Promise<Copied> {
    const read = archive.safeParse(answer).data;
    if (read?.version_id !== versionId || !isArchiveAddress(read.archive.url, CHANNEL.archiveSites ?? []))
      throw new Error('Invalid Snipfold archive');
    const onBytes = (received: number, total: number) => onProgress(received / total);
    const link = { ...read.archive, name: folderNameFrom(title) || 'Untitled' };
    const { path } = await openArchive(link, { onBytes, signal, facts: { sharedCopy: true } });
    const entries = await readdir(path, { recursive: true, withFileTypes: true });
    return { projectPath: path, files: entries.filter((entry) => entry.isFile()).length, bytes: link.bytes };
  }

  /** Addresses come in batches, and count for a while only: the next ones are asked for when they are needed. */
  function createAddresses(answer: unknown, wanted: readonly Blob[], { link, versionId }: CopyWish) {
    let last = batch.parse(answer);
    let known = new Map(last.urls.map(({ sha256, url }) => [sha256, url]));
    let asking: Promise<unknown> | undefined;
    async function ask(from: number) {
      const digests = wanted.slice(from, from + addressesAsked).map(({ sha256 }) => sha256);
      last = batch.parse(await client.fileUrls(link.token, versionId, last.continuation_token, digests));
      known = new Map(last.urls.map(({ sha256, url }) => [sha256, url]));
    }
    return async function addressOf(at: number): Promise<string> {
      const { sha256 } = wanted[at]!;
      while (asking) await asking;
      if (!known.has(sha256)) await (asking = ask(at).finally(() => (asking = undefined)));
      const url = known.get(sha256);
      if (url === undefined) throw new Refusal("Zentrik doesn't have all files of this version. Ask for a new link.");
      return url;
    };
  }

  async function fetchFiles(answer: unknown, wanted: readonly Blob[], folder: Folder, wish: CopyWish) {
    const { onProgress, signal } = wish;
    const total = wanted.reduce((sum, { size }) => sum + size, 0);
    const addressOf = createAddresses(answer, wanted, wish);
    const inSlot = createSlots(atOnce);
    let received = 0;
    const onBytes = (bytes: number) => onProgress((received += bytes) / total);
    const fetchOne = async ({ sha256, size }: Blob, at: number) =>
      getBlob(await addressOf(at), join(folder, sha256), { sha256, size, signal, onBytes });
    await Promise.all(wanted.map((blob, at) => inSlot(() => fetchOne(blob, at), { signal })));
    onProgress(1);
  }

  async function build(files: readonly SyncedFile[], staging: Folder, project: Folder) {
    const uses = new Map<string, number>();
    for (const { sha256 } of files) uses.set(sha256, (uses.get(sha256) ?? 0) + 1);
    for (const { path, sha256 } of files) {
      const left = uses.get(sha256)! - 1;
      uses.set(sha256, left);
      const target = join(project, path);
      await mkdir(dirname(target), { recursive: true });
      await place(join(staging, sha256), target, left === 0);
    }
    await recordReceived(
      project,
      files.map(({ path }) => path),
    );
  }

  async function copyFiles(answer: unknown, wish: CopyWish): Promise<Copied> {
    const { files } = checkManifest((answer as { manifest?: unknown } | null)?.manifest, true).document;
    const wanted = [...new Map(files.map(({ sha256, size }) => [sha256, { sha256, size }])).values()];
    const { folder: root, mark } = await placeForNew();
    await mkdir(parts.workFolder, { recursive: true });
    const staging = await mkdtemp(join(parts.workFolder, 'share-'));
    try {
      await fetchFiles(answer, wanted, staging, wish);
      const openedAt = new Date().toISOString();
      const { path } = await placeProject({
        root,
        name: folderNameFrom(wish.title) || 'Untitled',
        pickFreeName: true,
        build: (project) => build(files, staging, project),
        stamp: async (project, name) => {
          await mark?.(project);
          await writeJson(join(project, 'project.json'), { name, createdAt: openedAt });
        },
        list: async (path, name) => {
          wish.signal.throwIfAborted();
          await recents.touch({ path, name, openedAt, sharedCopy: true });
        },
      });
      return { projectPath: path, files: files.length, bytes: wanted.reduce((sum, { size }) => sum + size, 0) };
    } finally {
      await rm(staging, { recursive: true, force: true });
    }
  }

  return async (wish: CopyWish): Promise<Copied> => {
    const { link, versionId } = wish;
    const answer = await client.versionFiles(link.token, versionId);
    const isArchive = (answer as { kind?: unknown } | null)?.kind === 'snipfold_archive';
    const copied = await (isArchive ? copyArchive(answer, wish) : copyFiles(answer, wish));
    await client.logCopy(link.token, versionId, link.handoffId).catch((failure: Error) => {
      console.warn('[share-open] copy not logged:', failure.message);
    });
    return copied;
  };
}
