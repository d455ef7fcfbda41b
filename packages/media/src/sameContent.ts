import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { stat } from 'node:fs/promises';

interface KnownFile {
  path: string;
  size: number;
  hash?: Promise<string>;
}

/** Finds files of equal content. Only files of equal size are read: hashing footage takes seconds. */
export function createSameContent(files: readonly Pick<KnownFile, 'path' | 'size'>[]) {
  const known: KnownFile[] = [...files];
  const hashOf = (file: KnownFile) => (file.hash ??= hashFile(file.path, file.size));
  return {
    /** The first file that holds the same; a new one itself, which is known from now on. */
    async find(path: string): Promise<string> {
      const file: KnownFile = { path, size: (await stat(path)).size };
      for (const other of known)
        if (other.size === file.size && (await hashOf(other)) === (await hashOf(file))) return other.path;
      known.push(file);
      return path;
    },
  };
}
