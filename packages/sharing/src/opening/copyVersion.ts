/*
 * Turns one shared version into a project on the person's own disk. The service's answer decides
 * the way: an archive goes to the archive opener, and anything else is read as a manifest whose
 * files are fetched by hash into a staging folder and then built into a project. Both ways give
 * the same kind of result. After that the origin is noted on the project's record, and the copy is
 * logged with the service without holding up the caller.
 */
import type { createArchiveOpener } from '@vantora/projects/links/openArchive.ts';
import { isArchiveAddress, largestArchive } from '@vantora/projects/links/appLinks.ts';
import type { ProjectMakerParts } from '@vantora/projects/createProject.ts';
import { folderMarkOf } from '@vantora/projects/list/folderFacts.ts';
import type { Recents } from '@vantora/projects/list/recents.ts';
import { placeProject } from '@vantora/projects/placeProject.ts';
import { folderNameFrom } from '@vantora/projects/projectNames.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { buildFolder } from '@vantora/sync/installs/buildFolder.ts';
import { checkManifest } from '@vantora/sync/manifest.ts';
import type { Blob } from '@vantora/sync/records.ts';
import { fetchBlobs } from '@vantora/sync/transfers/fetchBlobs.ts';
import { isStorageAddress } from '@vantora/sync/transfers/storageAddress.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { mkdir, mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import type { ReviewClient } from '../client/reviewClient.ts';
import type { CopyWish } from './shareOpener.ts';

const digest = z.string().regex(/^[\da-f]{64}$/);
const archive = z.object({
  kind: z.literal('snipfold_archive'),
  version_id: z.string(),
  archive: z.object({ url: z.string(), sha256: digest, bytes: z.number().int().min(1).max(largestArchive) }),
});
/**
 * A missing or malformed token counts as none, but one bad digest or an address that is not a
 * storage address fails the whole batch.
 */
const batch = z.object({
  continuation_token: z.string().nullable().catch(null),
  urls: z.array(z.object({ sha256: digest, url: z.string().refine(isStorageAddress) })),
});

interface CopyParts extends Pick<ProjectMakerParts, 'placeForNew'> {
  recents: Pick<Recents, 'changeRecord' | 'touch'>;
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
    // `data` is undefined when the answer doesn't fit the schema, so the comparison below fails
    // and the same error covers a malformed answer, another version's archive and an address that
    // isn't allowed.
    const read = archive.safeParse(answer).data;
    if (read?.version_id !== versionId || !isArchiveAddress(read.archive.url, CHANNEL.archiveSites ?? []))
      throw new Error('Invalid Snipfold archive');
    // Here the opener reports the running total, so it is divided as it comes; `fetchFiles` has to
    // add up single amounts itself.
    const onBytes = (received: number, total: number) => onProgress(received / total);
    const link = { ...read.archive, name: folderNameFrom(title) || 'Untitled' };
    const { path } = await openArchive(link, { onBytes, signal, facts: { sharedCopy: true } });
    // The files are counted on disk once the project is there, while `bytes` is the archive's
    // declared size, not that of the files in it.
    const entries = await readdir(path, { recursive: true, withFileTypes: true });
    return { projectPath: path, files: entries.filter((entry) => entry.isFile()).length, bytes: link.bytes };
  }

  async function fetchFiles(
    wanted: readonly Blob[],
    folder: Folder,
    { link, onProgress, signal, versionId }: CopyWish,
  ) {
    // Counts each distinct content once, as `wanted` has no repeated hashes, so the fraction is of
    // what is really downloaded.
    const total = wanted.reduce((sum, { size }) => sum + size, 0);
    let more: string | null = null;
    let received = 0;
    await fetchBlobs(wanted, {
      folder,
      signal,
      onBytes: (bytes) => onProgress((received += bytes) / total),
      async ask(sha256s) {
        // Each request carries the token from the answer before it, and the first carries null.
        // `more` therefore has to outlive a single `ask`.
        const told = batch.parse(await client.fileUrls(link.token, versionId, more, sha256s));
        more = told.continuation_token;
        return told.urls;
      },
    });
    onProgress(1);
  }

  async function copyFiles(answer: unknown, wish: CopyWish): Promise<Copied> {
    const { files } = checkManifest((answer as { manifest?: unknown } | null)?.manifest, true).document;
    // Keyed by hash, so files with equal content are downloaded once: three files of which two are
    // the same give two blobs. `buildFolder` still gets the full list and can place both.
    const wanted = [...new Map(files.map(({ sha256, size }) => [sha256, { sha256, size }])).values()];
    const { folder: root, mark } = await placeForNew();
    await mkdir(parts.workFolder, { recursive: true });
    // Each copy gets a folder of its own, so two copies at once don't mix and the cleanup below
    // removes only this one's files.
    const staging = await mkdtemp(join(parts.workFolder, 'share-'));
    try {
      await fetchFiles(wanted, staging, wish);
      const openedAt = new Date().toISOString();
      const { path } = await placeProject({
        root,
        name: folderNameFrom(wish.title) || 'Untitled',
        pickFreeName: true,
        async build(project) {
          await buildFolder(files, staging, project);
          await recordReceived(
            project,
            files.map(({ path }) => path),
          );
        },
        stamp: async (project, name) => {
          await mark?.(project);
          await writeJson(join(project, 'project.json'), { name, createdAt: openedAt });
        },
        list: async (path, name) => {
          // The last look at the signal before the project enters the recents: a copy called off
          // during the build throws here and is not listed.
          wish.signal.throwIfAborted();
          await recents.touch({ path, name, openedAt, sharedCopy: true });
        },
      });
      return { projectPath: path, files: files.length, bytes: wanted.reduce((sum, { size }) => sum + size, 0) };
    } finally {
      // Runs after success, failure and cancelling alike; `force` keeps a folder that is already
      // gone from raising an error of its own.
      await rm(staging, { recursive: true, force: true });
    }
  }

  /** For as long as the same folder lies there. */
  async function noteOrigin(project: Folder, { owner, reviewProjectId }: CopyWish['from']) {
    // Without an owner's name no origin is written, and the project stays an ordinary shared copy.
    if (!owner) return;
    const folderMark = folderMarkOf(await stat(project));
    const copiedFrom = { owner, reviewProjectId, folderMark };
    await recents.changeRecord(project, (record) => ({ ...record, copiedFrom }));
  }

  return async (wish: CopyWish): Promise<Copied> => {
    const { link, versionId } = wish;
    const answer = await client.versionFiles(link.token, versionId);
    // Only the kind is looked at here, to choose the way; `copyArchive` checks the rest of the
    // answer.
    const isArchive = (answer as { kind?: unknown } | null)?.kind === 'snipfold_archive';
    const copied = await (isArchive ? copyArchive(answer, wish) : copyFiles(answer, wish));
    // Comes after the copy because it needs the finished folder for its mark and changes the
    // project's record in the recents.
    await noteOrigin(copied.projectPath, wish.from);
    // Not awaited: the project is already in place, so a failed log entry leaves a warning and the
    // copy still counts as done.
    void client.logCopy(link.token, versionId, link.handoffId).catch((failure: Error) => {
      console.warn('[share-open] copy not logged:', failure.message);
    });
    return copied;
  };
}
