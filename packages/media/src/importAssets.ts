/*
 * Brings files into a project in two stages. First up to three at a time are taken into a room of
 * this import's own in the side folder, where a refused file becomes a note while others go on.
 * Then, under a lock, they are compared with each other and with the project's files, and the new
 * ones get their places within one change of the project. The room is removed at the end, whether
 * the import succeeded or not.
 */
import { unreadable } from '@vantora/system/files/unreadable.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { ImportAnswer, ImportedFile, ImportProgress } from '@vantora/studio-contracts/media/importRecords.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { placeFree } from '@vantora/studio-server/files/placeFree.ts';
import { isListed, listFiles, sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectWrites, WriteOptions } from '@vantora/studio-server/files/projectWrites.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { mkdirInside, removeInside } from '@vantora/system/files/insideProject.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { readdir, rm, stat } from 'node:fs/promises';
import { basename, join, posix } from 'node:path';
import type { HandedFile } from './readHandover.ts';
import { createSameContent } from './sameContent.ts';
import { pathInside, takeFile, type Taken } from './takeFile.ts';

export interface ImportRequest {
  project: Folder;
  files: readonly HandedFile[];
  /** "assets" unless given. */
  folder?: ProjectPath | undefined;
  step?: Partial<StepInfo> | undefined;
  /** The person, unless given. */
  who?: WriteOptions['who'];
  /**
   * Heard while files are taken and until the placing begins; after that the import runs to its
   * end.
   */
  signal?: AbortSignal | undefined;
  onProgress?: ((progress: Pick<ImportProgress, 'name' | 'at' | 'done'>) => void) | undefined;
}

const assetsFolder = 'assets';
const incoming = `${sideFolder}/incoming`;
/** Each photograph of a telephone takes a second and some hundred megabytes. */
const atOnce = 3;
/** Each waits for the disk, and the disk takes many in one go. */
const placedAtOnce = 32;
const leftoverMs = 24 * 60 * 60_000;

/**
 * Brings files into a project. All that takes long happens beside the film; then they get their places together, as one
 * step of the history. Equal content is kept once, and nothing is ever replaced.
 */
export async function importAssets(
  writes: Pick<ProjectWrites, 'change'>,
  request: ImportRequest,
): Promise<ImportAnswer> {
  const { project, folder = assetsFolder, files, signal, onProgress, step, who } = request;
  const queue = await mkdirInside(project, incoming);
  // Runs before this import makes its own room.
  await sweep(queue);
  const room = join(queue, randomUUID());
  const notes: string[] = [];
  try {
    const taken = await takeAll();
    // The `await` matters: without it the room would be removed while files are still being placed
    // from it. The lock covers only comparing and placing, so two imports can't both miss each
    // other's files, and slow conversions hold up nobody.
    return taken.length ? await withFileLock(queue, () => place(taken), { kind: 'import' }) : { files: [], notes };
  } finally {
    // A failure here is only noted, so it can't replace the import's result or its error.
    await rm(room, { recursive: true, force: true }).catch((failure: unknown) => noteError(failure, 'importRoom'));
  }

  /** What cannot come in is told in a sentence; the others come all the same, if there are any. */
  async function takeAll(): Promise<Taken[]> {
    const shares = files.map(() => 0);
    const inSlot = createSlots(atOnce);
    const taking = files.map((file, index) =>
      inSlot(async () => {
        signal?.throwIfAborted();
        const tell = (at: ImportProgress['at'], share = 0) => {
          shares[index] = share;
          // With four files, two of them done and one halfway, this is 2.5 / 4 = 0.625.
          const done = shares.reduce((sum, one) => sum + one, 0) / files.length;
          onProgress?.({ name: basename(file.name), at, done });
        };
        const place = { project, room: join(room, String(index)) };
        const taken = await takeFile(file, place, { signal, tell, note: (sentence) => notes.push(sentence) });
        // Not told by itself; it shows in the sum when another file reports next.
        shares[index] = 1;
        return taken;
      }),
    );
    const taken: Taken[] = [];
    // Waits for every file, failed or not, so none still writes into the room when it is removed.
    // The order stays that of the request.
    for (const [index, end] of (await Promise.allSettled(taking)).entries()) {
      if (end.status === 'fulfilled') {
        taken.push(end.value);
        continue;
      }
      // Comes first, so a stopped import fails as stopped and not with a file's sentence.
      signal?.throwIfAborted();
      const failure = unreadable(files[index]!.file, end.reason);
      // Only a refusal can become a note; any other failure ends the whole import.
      if (!(failure instanceof Refusal) || files.length === 1) throw failure;
      notes.push(failure.message);
    }
    if (!taken.length && notes.length) throw new Refusal(notes.join(' '));
    return taken;
  }

  async function place(taken: readonly Taken[]): Promise<ImportAnswer> {
    // Compares the first folder only: for 'assets/clips' all of 'assets/' is searched. The added
    // slash keeps 'assets2/a.png' out.
    const below = (path: ProjectPath) => isListed(path) && `${path}/`.startsWith(`${folder.split('/')[0]}/`);
    const there = await listFiles(project, below);
    const same = createSameContent(there.map(({ path, size }) => ({ path: join(project, path), size })));
    /** For each file the one that is kept: itself, an equal one before it, or one of the project. */
    const kept: string[] = [];
    // One after another, so that of two equal files the first is the one kept.
    for (const one of taken)
      kept.push(
        'own' in one
          ? join(project, one.own)
          : await same.find(one.staged).catch((failure: unknown) => {
              throw markFailure(failure, { stage: 'deduplicate' });
            }),
      );
    signal?.throwIfAborted();

    // From a staged file to its place in the project. Equal files find the place of the first one
    // through `kept`.
    const places = new Map<string, ProjectPath>();
    const inSlot = createSlots(placedAtOnce);
    const work = async () => {
      const placing = taken.map(async (one, index) => {
        if ('own' in one || kept[index] !== one.staged) return;
        const wanted = posix.join(folder, one.name);
        const path = await inSlot(() => placeFree(project, wanted, one.staged));
        if (path === undefined)
          throw new Refusal(`There are too many files named ${wanted}. Rename it, then try again.`);
        places.set(one.staged, path);
      });
      // Every placing has ended before a failure is thrown, so `places` names all that must be
      // removed again.
      const failed = (await Promise.allSettled(placing)).find((end) => end.status === 'rejected');
      if (failed) throw failed.reason;
      const result = taken.map(({ seconds }, index): ImportedFile => {
        const place = places.get(kept[index]!);
        const relPath = place ?? pathInside(project, kept[index]!);
        const file = { relPath, kind: kindOf(relPath), durationSeconds: seconds };
        // Without a place from this import, the kept file was in the project before.
        return place === undefined ? { ...file, existing: true } : file;
      });
      return { result, paths: [...places.values()] };
    };
    try {
      const { result } = await writes.change(project, { label: 'Imported media', ...step }, [], work, { who });
      return { files: result, notes };
    } catch (failure) {
      // Holds only what this import placed, so no older file is touched.
      for (const path of places.values()) await removeInside(project, path);
      throw failure;
    }
  }
}

/** What an import has left whose process was ended. */
async function sweep(queue: string): Promise<void> {
  for (const name of await readdir(queue)) {
    const facts = await stat(join(queue, name)).catch(() => undefined);
    // A younger room may belong to an import that is still running. One that vanished since the
    // listing has no facts and is passed over.
    if (facts && Date.now() - facts.mtimeMs > leftoverMs) await rm(join(queue, name), { recursive: true, force: true });
  }
}
