import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { createHash, createHmac, timingSafeEqual } from 'node:crypto';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { sideFolder } from '../files/projectFiles.ts';

const folder = `${sideFolder}/preview`;
const signatureLength = 64;
const largestBytes = 64 * 1024 * 1024;

/**
 * Keeps a project's last built page beside it, so that it shows at once after a restart. The folder may come from
 * anyone: only what this app has signed is served. `salt` changes with whatever makes older pages wrong.
 */
export function createPreviewDocumentStore(project: Folder, salt: string, secret: string | undefined) {
  const nameOf = (key: string) => `${createHash('sha256').update(`${salt}\n${key}`).digest('hex').slice(0, 32)}.html`;
  const sign = (key: string, page: string) =>
    createHmac('sha256', secret!).update(`vantora preview page\n${salt}\n${key}\n`).update(page).digest('hex');

  return {
    async read(key: string): Promise<string | null> {
      if (!secret) return null;
      try {
        const path = `${folder}/${nameOf(key)}`;
        if ((await stat(join(project, path))).size > largestBytes) return null;
        const text = (await readInside(project, path)).toString('utf8');
        const page = text.slice(signatureLength + 1);
        const [given, wanted] = [text.slice(0, signatureLength), sign(key, page)].map((hex) => Buffer.from(hex));
        return page && given!.length === wanted!.length && timingSafeEqual(given!, wanted!) ? page : null;
      } catch {
        return null;
      }
    },

    async write(key: string, page: string): Promise<void> {
      if (!secret) return;
      try {
        const name = nameOf(key);
        await writeInside(project, `${folder}/${name}`, `${sign(key, page)}\n${page}`, { mode: 0o644 });
        const others = (await readdir(join(project, folder))).filter((other) => other !== name);
        await Promise.all(others.map((other) => rm(join(project, folder, other), { recursive: true, force: true })));
      } catch {
        // The page is built again next time.
      }
    },
  };
}

export type PreviewDocumentStore = ReturnType<typeof createPreviewDocumentStore>;
