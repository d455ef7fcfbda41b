import type { FontCache } from '@vantora/core/fonts/fontFetch.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** One for the whole process, made when the first cache turns out to be closed to it. */
let temporary: Promise<string> | undefined;

/** Fonts that were fetched or compressed before. A file is there whole or not at all, and is never written twice. */
export function createFontCache(root: string, warn: (message: string) => void): FontCache {
  let folder = root;

  async function keep(key: string, bytes: Uint8Array): Promise<void> {
    await writeWhole(join(folder, key), bytes, { exclusive: true, mode: 0o644 }).catch(async (failure: unknown) => {
      // The same code tells of a file that stands where the folder should be.
      if (codeOf(failure) !== 'EEXIST' || !(await readIn(folder, key))) throw failure;
    });
  }

  return {
    folder: () => folder,
    read: async (key) => (await readIn(root, key)) ?? (folder === root ? null : readIn(folder, key)),
    async write(key, bytes) {
      try {
        return await keep(key, bytes);
      } catch {
        if (!temporary)
          warn(
            `Font cache directory is unwritable (${root}). Using temporary fallback, so fonts will re-download each run. ` +
              `Fix with: chmod 755 ${root}`,
          );
      }
      folder = await (temporary ??= mkdtemp(join(tmpdir(), 'vantora-fonts-')));
      await keep(key, bytes);
    },
  };
}

const readIn = (folder: string, key: string) => readFile(join(folder, key)).catch(() => null);
