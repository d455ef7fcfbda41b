import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { foreignFolders } from '@vantora/system/files/foreignFolders.ts';
import { mkdirInside, readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { withLockFile } from '@vantora/system/locks/withLockFile.ts';
import { lstat, readdir, realpath } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { z } from 'zod';
import { followMove, followStep, isListed, type Received } from './followStep.ts';
import { createReceivedCopies } from './receivedCopies.ts';

const record = '.vantora/received.json';
const versionsRecord = '.vantora/received-versions.json';
/** Longer than a lock must be silent to count as left behind by a crash. */
const lockWaitMs = 20_000;
const mostFoldersBelow = 2000;
const unsearched = new Set<string>(foreignFolders);

const recordShape = z.object({ files: z.array(z.string()) });
const versionsShape = z.object({
  hashes: z.array(
    z
      .string()
      .regex(/^[\da-f]{64}$/)
      .catch(''),
  ),
});

const realOf = (path: string) => realpath(path).catch(() => resolve(path));
const pathIn = (folder: Folder, file: string) => relative(folder, file).split(sep).join('/').normalize('NFC');

/** Nothing where there is no such file, null where it cannot be read. */
async function readRecord<Shape>(project: Folder, path: ProjectPath, shape: z.ZodType<Shape>) {
  try {
    const bytes = await unlessMissing(readInside(project, path));
    return bytes && shape.parse(JSON.parse(bytes.toString('utf8')));
  } catch {
    return null;
  }
}

/**
 * Tells of each file whether the project's own record names it. Where that cannot be read, all may have been received.
 */
export async function readReceived(project: Folder): Promise<(path: ProjectPath) => boolean> {
  const own = await readRecord(project, record, recordShape);
  return (path) => own === null || (own?.files.includes(path) ?? false);
}

/** All files below a folder, from that folder; links are not followed. */
export async function filesUnder(folder: Folder): Promise<ProjectPath[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => !entry.isDirectory())
    .map((entry) => pathIn(folder, join(entry.parentPath, entry.name)));
}

/** Which files of a project were not made in it, but came from somebody else. Nothing that they say is trusted. */
export function createReceivedFiles({ copiesFolder, log }: { copiesFolder: Folder; log: (line: string) => void }) {
  const copies = createReceivedCopies(copiesFolder);
  const warned = new Set<Folder>();
  /** Since the launch. */
  const readers = new Set<Folder>();

  /** Nothing for a project that has received nothing; null where that is no longer known. */
  async function listOf(project: Folder): Promise<Set<ProjectPath> | null | undefined> {
    const [own, copy] = await Promise.all([readRecord(project, record, recordShape), copies.find(project)]);
    if (own || copy?.files) return new Set([...(own?.files ?? []), ...(copy?.files ?? [])]);
    return own === null || copy ? null : undefined;
  }

  async function write(project: Folder, change: (received: Received) => void): Promise<void> {
    const known = await listOf(project);
    // Where nobody knows any more which they were, each that is there may be one.
    const files = new Set(known === null ? await filesUnder(project) : known);
    const versions = await readRecord(project, versionsRecord, versionsShape);
    const hashes = new Set(versions?.hashes.filter(Boolean));
    const before = hashes.size;
    change({ files, hashes });
    const list = [...files].toSorted();
    const own = await readRecord(project, record, recordShape);
    if (hashes.size > before) await writeJsonInside(project, versionsRecord, { hashes: [...hashes] });
    if (own?.files.join('\n') !== list.join('\n')) await writeJsonInside(project, record, { files: list });
    await copies.keep(project, list);
  }

  /** In the order of asking; other programs are kept out by a lock beside the record. */
  function update(folder: Folder, change: (received: Received) => void, { creates = false } = {}): Promise<void> {
    return withFileLock(join(folder, record), async () => {
      const project = await realOf(folder);
      if (!creates && !(await listOf(project))) return;
      const facts = await unlessMissing(lstat(join(project, record)));
      if (facts && !facts.isFile()) {
        if (creates) throw new Refusal(`${basename(record)} is not a file.`);
        return;
      }
      const lock = join(await mkdirInside(project, dirname(record)), `${basename(record)}.lock`);
      let began = false;
      const begin = () => {
        began = true;
        return write(project, change);
      };
      await withLockFile(lock, begin, { limitMs: lockWaitMs }).catch((cause: unknown) => {
        if (began || !(cause instanceof Refusal)) throw cause;
        throw new Refusal(`Another program is changing ${basename(record)}; try again.`, { cause });
      });
    });
  }

  const holdsReceived = async (folder: Folder) => {
    const list = await listOf(folder);
    return list === null || Boolean(list?.size);
  };

  async function findBelow(top: Folder): Promise<Folder[]> {
    const found: Folder[] = [];
    // The list grows while it is read: the nearest folders come first.
    const folders = [top];
    for (const [looked, folder] of folders.entries()) {
      if (looked === mostFoldersBelow) {
        if (!warned.has(top)) log(`receivedRoots: not every folder below ${top} was checked for received files`);
        warned.add(top);
        break;
      }
      for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
        if (!entry.isDirectory()) continue;
        if (entry.name !== dirname(record)) {
          if (!unsearched.has(entry.name)) folders.push(join(folder, entry.name));
        } else if (await holdsReceived(folder)) found.push(folder);
      }
    }
    return found;
  }

  /** The projects around a folder and in it that hold received files. */
  async function rootsOf(folder: Folder): Promise<{ roots: Folder[]; received: boolean }> {
    const real = await realOf(folder);
    const roots = new Set<Folder>();
    for (let at of new Set([resolve(folder), real]))
      for (let before = ''; at !== before; before = at, at = dirname(at)) if (await holdsReceived(at)) roots.add(at);
    for (const below of await findBelow(real)) roots.add(below);
    return { roots: [...roots], received: roots.size > 0 };
  }

  const listed = (project: Folder) => withFileLock(join(project, record), async () => listOf(await realOf(project)));
  const recordReceived = (project: Folder, paths: readonly ProjectPath[]) =>
    update(project, ({ files }) => paths.forEach((path) => files.add(path.normalize('NFC'))), { creates: true });

  return {
    /** Call it when files have arrived, before anybody can change them. */
    record: recordReceived,
    followStep: (project: Folder, step: HistoryStep) => update(project, (received) => followStep(received, step)),
    /** After a move that no history records, as of a finished film. */
    followMove: (project: Folder, from: ProjectPath, to: ProjectPath) =>
      update(project, (received) => followMove(received, from, to)),

    /** Files, and folders with all that is in them. Null: any may be. Nothing: none ever was. */
    async list(project: Folder): Promise<ProjectPath[] | null | undefined> {
      const list = await listed(project);
      return list && [...list];
    },

    /** Where it is not known, every file counts as received. */
    async isReceived(project: Folder, path: ProjectPath): Promise<boolean> {
      const list = await listed(project);
      return list === null || (list !== undefined && isListed(list, path.normalize('NFC')));
    },

    /** A copy of a whole project is no more the person's own work than that. */
    async copyTo(from: Folder, copy: Folder): Promise<void> {
      const list = await listed(from);
      if (list === undefined) return;
      const [paths, versions] = [
        list ?? (await filesUnder(copy)),
        await readRecord(from, versionsRecord, versionsShape),
      ];
      const add = ({ files, hashes }: Received) => {
        for (const path of paths) files.add(path);
        for (const hash of versions?.hashes ?? []) if (hash) hashes.add(hash);
      };
      await update(copy, add, { creates: true });
    },

    /** A project's files were copied into `folder` of another one. */
    async carry(from: Folder, to: Folder, folder: ProjectPath): Promise<void> {
      const list = await listOf(await realOf(from));
      if (list === null) await recordReceived(to, [folder]);
      else if (list?.size)
        await recordReceived(
          to,
          [...list].map((path) => `${folder}/${path}`),
        );
    },

    roots: rootsOf,

    /** Agents of the project are given received files that lie elsewhere. */
    noteReader: async (project: Folder) => void readers.add(await realOf(project)),
    /** Others may have a say in what the project asks for: their work is in it, or its agents have read such work. */
    hearsOthers: async (project: Folder): Promise<boolean> =>
      readers.has(await realOf(project)) || (await rootsOf(project)).received,
  };
}
