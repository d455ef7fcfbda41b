import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { randomUUID } from 'node:crypto';
import { constants, copyFile, link, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { footageBytes, type FileFacts } from '../files/fileFacts.ts';
import { hashFile } from '../files/hashing.ts';
import { areMany, keepMany, numbersPerFile, readManySizes } from '../files/manyFiles.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';

/** Up to here it passes through memory: a text is smaller than what a copy of its own costs. */
const inMemoryBytes = 256 * 1024;

const emptyHash = contentHash('');
const hashPattern = /^[\da-f]{64}$/;

/**
 * The contents that a history can bring back, by their hash. Footage is kept `aside`: as a copy that shares its blocks
 * where the disk can do that, else as a second name for the same file, which survives its deletion at no cost. Who
 * writes into such a file in place spoils the second name too, so it is checked before it is used.
 */
export async function openContentStore(home: string) {
  const blobs = join(home, 'blobs');
  const aside = join(home, 'aside');
  const incoming = join(home, 'incoming');
  await rm(incoming, { recursive: true, force: true }); // what an ended process left
  await Promise.all([blobs, aside, incoming].map((folder) => mkdir(folder, { recursive: true })));
  /** The bytes that each content takes among the blobs. */
  const own = new Map<string, number>();
  const footage = new Map<string, { bytes: number; changedAtMs?: number }>();
  let total = 0;

  const blobPath = (hash: string) => join(blobs, hash.slice(0, 2), hash);
  const pathOf = (hash: string) => (footage.has(hash) ? join(aside, hash) : own.has(hash) ? blobPath(hash) : undefined);
  const bytesOf = (hash: string) => footage.get(hash)?.bytes ?? own.get(hash) ?? 0;

  function note(hash: string, bytes: number, asideSince?: { changedAtMs?: number }) {
    total -= bytesOf(hash);
    if (asideSince) footage.set(hash, { bytes, ...asideSince });
    else own.set(hash, bytes);
    total += bytesOf(hash);
  }

  const hashesIn = async (folder: string) =>
    (await unlessMissing(readdir(folder), [])).filter((name) => hashPattern.test(name));

  async function noteAll(hashes: string[], place: (hash: string) => string, isAside: boolean): Promise<void> {
    const files = hashes.map(place);
    const told = areMany(files) ? await readManySizes(home, files) : await readSizes(files);
    for (const [at, hash] of hashes.entries()) {
      const [size, names] = told.subarray(at * 2, at * 2 + 2);
      if (size === 0 && hash !== emptyHash) await rm(files[at]!, { force: true }); // cut off by a power failure
      // A second name costs nothing as long as the project has the first.
      else if (size! >= 0) note(hash, isAside && names! > 1 ? 0 : size!, isAside ? {} : undefined);
    }
  }
  const folders = await Promise.all((await readdir(blobs)).map((name) => hashesIn(join(blobs, name))));
  await noteAll(folders.flat(), blobPath, false);
  await noteAll(await hashesIn(aside), (hash) => join(aside, hash), true);

  async function take(hash: string, temporary: string, bytes: number) {
    await mkdir(join(blobPath(hash), '..'), { recursive: true });
    await rename(temporary, blobPath(hash));
    note(hash, bytes);
  }

  async function keepAside(file: string, size: number) {
    const temporary = join(incoming, randomUUID());
    try {
      await copyFile(file, temporary, constants.COPYFILE_FICLONE_FORCE);
    } catch {
      await rm(temporary, { force: true }); // a refused clone leaves an empty file
      try {
        await link(file, temporary);
      } catch (failure) {
        if (codeOf(failure) === 'ENOENT') throw failure;
        return hashFile(file, size); // another disk: it is copied only when the history itself removes it
      }
    }
    return takeAside(temporary, size).finally(() => rm(temporary, { force: true }));
  }

  async function takeAside(temporary: string, size?: number) {
    const hash = await hashFile(temporary, size);
    // Also where the content is kept already: this link shares its disk space with the project's file of now. The older
    // one
    // may share it with none any more, and would count against the history's budget for good.
    await rename(temporary, join(aside, hash));
    note(hash, 0, { changedAtMs: (await stat(join(aside, hash))).mtimeMs });
    return hash;
  }

  return {
    has: (hash: string) => own.has(hash) || footage.has(hash),
    /** Nothing when the content is not kept. */
    pathOf,
    /** What all contents take on the disk. */
    bytes: () => total,
    bytesOf,

    async put(content: Uint8Array): Promise<string> {
      const hash = contentHash(content);
      if (pathOf(hash)) return hash;
      // Not flushed, which would take longer than all else of an edit: an empty blob is found out at the next opening.
      const temporary = join(incoming, randomUUID());
      await writeFile(temporary, content);
      await take(hash, temporary, content.byteLength);
      return hash;
    },

    /** Keeps what a file holds now. What is hashed is what is kept, also when the file changes meanwhile. */
    async keep(file: string, { size }: Pick<FileFacts, 'size'>): Promise<string> {
      if (size > footageBytes) return keepAside(file, size);
      if (size <= inMemoryBytes) return this.put(await readFile(file));
      const temporary = join(incoming, randomUUID());
      try {
        await copyFile(file, temporary, constants.COPYFILE_FICLONE);
        const hash = await hashFile(temporary);
        if (!pathOf(hash)) await take(hash, temporary, (await stat(temporary)).size);
        return hash;
      } finally {
        await rm(temporary, { force: true });
      }
    },

    /** The same for many small files at once. What is gone or may not be read is left out. */
    async keepMany(project: Folder, paths: ProjectPath[]): Promise<{ path: ProjectPath; hash: string; key: number }[]> {
      const { hashes, numbers } = await keepMany(project, paths, { blobs, incoming });
      return hashes.flatMap((hash, at) => {
        if (hash === null) return [];
        const [size, , key] = numbers.subarray(at * numbersPerFile);
        if (!pathOf(hash)) note(hash, size!);
        return [{ path: paths[at]!, hash, key: key! }];
      });
    },

    /** Keeps a file whatever it costs. */
    async copyAside(file: string): Promise<void> {
      const temporary = join(incoming, randomUUID());
      try {
        await copyFile(file, temporary);
        await takeAside(temporary);
      } finally {
        await rm(temporary, { force: true });
      }
    },

    /** Puts a kept content at `target`, which must not be there. False when it is no longer what it was. */
    async place(hash: string, target: string): Promise<boolean> {
      const path = pathOf(hash);
      if (!path) return false;
      const second = footage.get(hash);
      if (second) {
        const isUntouched = second.changedAtMs === (await stat(path)).mtimeMs;
        if (!isUntouched && (await hashFile(path)) !== hash) return false;
        await link(path, target).catch(() => copyFile(path, target));
        return true;
      }
      await copyFile(path, target, constants.COPYFILE_FICLONE);
      return (await hashFile(target)) === hash;
    },

    /** A second name for a kept content, for somebody who only reads it. False when it is not kept. */
    async lend(hash: string, target: string): Promise<boolean> {
      const path = pathOf(hash);
      if (path) await link(path, target).catch(() => copyFile(path, target, constants.COPYFILE_FICLONE));
      return path !== undefined;
    },

    async read(hash: string): Promise<Buffer> {
      const path = pathOf(hash);
      if (path === undefined) throw new Error('That is not a history blob.');
      return readFile(path);
    },

    /** Forgets every content that is not needed. */
    async retain(needed: ReadonlySet<string>): Promise<void> {
      for (const hash of [...own.keys(), ...footage.keys()]) {
        if (needed.has(hash)) continue;
        const path = pathOf(hash)!;
        total -= bytesOf(hash);
        own.delete(hash);
        footage.delete(hash);
        await rm(path, { force: true });
      }
    },
  };
}

export type ContentStore = Awaited<ReturnType<typeof openContentStore>>;

async function readSizes(files: readonly string[]): Promise<Float64Array> {
  const facts = await Promise.all(files.map((file) => unlessMissing(stat(file))));
  return Float64Array.from(facts.flatMap((one) => (one ? [one.size, one.nlink] : [-1, 0])));
}
