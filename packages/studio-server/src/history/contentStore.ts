import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { randomUUID } from 'node:crypto';
import { constants, copyFile, link, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { footageBytes, type FileFacts } from '../files/projectFiles.ts';
import { hashFile } from '../files/hashing.ts';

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
  const sizes = new Map<string, { path: string; bytes: number; changedAtMs?: number }>();

  async function note(folder: string, hash: string) {
    const path = join(folder, hash);
    const { size, nlink } = await stat(path);
    if (size === 0 && hash !== emptyHash) return rm(path, { force: true }); // cut off by a power failure
    // A second name costs nothing as long as the project has the first.
    return void sizes.set(hash, { path, bytes: folder === aside && nlink > 1 ? 0 : size });
  }
  async function noteAll(folder: string) {
    const hashes = (await unlessMissing(readdir(folder), [])).filter((name) => hashPattern.test(name));
    await Promise.all(hashes.map((hash) => note(folder, hash)));
  }
  await Promise.all([...(await readdir(blobs)).map((name) => join(blobs, name)), aside].map(noteAll));

  const blobPath = (hash: string) => join(blobs, hash.slice(0, 2), hash);

  async function take(hash: string, temporary: string, bytes: number, path = blobPath(hash)) {
    await mkdir(join(path, '..'), { recursive: true });
    await rename(temporary, path);
    sizes.set(hash, { path, bytes });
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
    // Also where the content is kept already: the project may have it as another file by now, and twice it would be in
    // the budget's way for good.
    await take(hash, temporary, 0, join(aside, hash));
    sizes.get(hash)!.changedAtMs = (await stat(join(aside, hash))).mtimeMs;
    return hash;
  }

  return {
    has: (hash: string) => sizes.has(hash),
    /** Nothing when the content is not kept. */
    pathOf: (hash: string) => sizes.get(hash)?.path,
    bytes: (without: ReadonlySet<string>) =>
      [...sizes].reduce((sum, [hash, { bytes }]) => sum + (without.has(hash) ? 0 : bytes), 0),

    async put(content: Uint8Array): Promise<string> {
      const hash = contentHash(content);
      if (sizes.has(hash)) return hash;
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
        if (!sizes.has(hash)) await take(hash, temporary, (await stat(temporary)).size);
        return hash;
      } finally {
        await rm(temporary, { force: true });
      }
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
      const kept = sizes.get(hash);
      if (!kept) return false;
      if (kept.path.startsWith(aside)) {
        const isUntouched = kept.changedAtMs === (await stat(kept.path)).mtimeMs;
        if (!isUntouched && (await hashFile(kept.path)) !== hash) return false;
        await link(kept.path, target).catch(() => copyFile(kept.path, target));
        return true;
      }
      await copyFile(kept.path, target, constants.COPYFILE_FICLONE);
      return (await hashFile(target)) === hash;
    },

    /** A second name for a kept content, for somebody who only reads it. False when it is not kept. */
    async lend(hash: string, target: string): Promise<boolean> {
      const kept = sizes.get(hash);
      if (kept) await link(kept.path, target).catch(() => copyFile(kept.path, target, constants.COPYFILE_FICLONE));
      return kept !== undefined;
    },

    async read(hash: string): Promise<Buffer> {
      const path = sizes.get(hash)?.path;
      if (path === undefined) throw new Error('That is not a history blob.');
      return readFile(path);
    },

    /** Forgets every content that is not needed. */
    async retain(needed: ReadonlySet<string>): Promise<void> {
      for (const [hash, { path }] of sizes) {
        if (needed.has(hash)) continue;
        sizes.delete(hash);
        await rm(path, { force: true });
      }
    },
  };
}

export type ContentStore = Awaited<ReturnType<typeof openContentStore>>;
