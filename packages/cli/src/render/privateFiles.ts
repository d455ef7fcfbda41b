import { type FileHandle, open, readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** Pages name their private files; on disk the browser counts them. Finds the one that begins with `mark`. */
export async function openPrivateFile(profile: string, mark: string, flags = 'r'): Promise<FileHandle> {
  const names = await readdir(profile, { recursive: true });
  for (const name of names.filter((path) => /File System.*[/\\]\d+$/.test(path))) {
    const file = await open(join(profile, name), flags).catch(() => undefined);
    if (!file) continue;
    const start = Buffer.alloc(mark.length);
    const { bytesRead } = await file.read(start, 0, start.length, 0).catch(() => ({ bytesRead: 0 }));
    if (bytesRead === mark.length && start.toString() === mark) return file;
    await file.close();
  }
  throw new Error(`The browser keeps no file that begins with ${mark}.`);
}
