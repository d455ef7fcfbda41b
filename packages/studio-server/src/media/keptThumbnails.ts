import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { createRecentlyUsed } from './recentlyUsed.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { isPlainPicture } from '../captures/plainPictures.ts';

const folder = '.thumbnails';
/** A folder that was imported may have had one of this name, with pictures of the person's. */
const ownName = /^[\da-f]{64}\.(?:jpe?g|png)$/;
const inMemoryBytes = 64 * 1024 * 1024;
const onDiskBytes = 100 * 1024 * 1024;
const oldestMs = 30 * 86_400_000;
/** No picture of one colour takes more. */
const plainBytes = 16 * 1024;
/** While a film is being edited its pictures last seconds; those are not worth the disk. */
const settleMs = 5000;

/** Removes blank pictures, old ones, and the oldest while all take too much room. Never through a link. */
export async function sweepThumbnails(project: Folder, { now = Date.now(), maxBytes = onDiskBytes } = {}) {
  if (!(await unlessMissing(lstat(join(project, folder))))?.isDirectory()) return;
  const files = [];
  for (const name of await readdir(join(project, folder))) {
    const path = `${folder}/${name}`;
    const facts = ownName.test(name) ? await unlessMissing(lstat(join(project, path))) : undefined;
    if (facts?.isFile()) files.push({ path, size: facts.size, madeAt: facts.mtimeMs });
  }
  const isBlank = (path: string) =>
    readInside(project, path)
      .then(isPlainPicture)
      .catch(() => false);
  let room = maxBytes;
  for (const { path, size, madeAt } of files.toSorted((a, b) => b.madeAt - a.madeAt)) {
    const goes = size > room || now - madeAt > oldestMs || (size <= plainBytes && (await isBlank(path)));
    if (goes) await removeInside(project, path);
    else room -= size;
  }
}

/** Pictures by a name that changes with all they depend on; those that last are there after a restart too. */
export function createKeptThumbnails(onError: (failure: unknown) => void) {
  const made = createRecentlyUsed<Uint8Array<ArrayBuffer>>({ bytes: inMemoryBytes, bytesOf: ({ length }) => length });
  const swept = new Set<Folder>();
  const inTurn = createSlots(1);
  const later = (work: () => Promise<unknown>) => setTimeout(() => void inTurn(work).catch(onError), settleMs).unref();

  return {
    async read(project: Folder, name: string): Promise<Uint8Array<ArrayBuffer> | undefined> {
      if (!swept.has(project)) later(() => sweepThumbnails(project));
      swept.add(project);
      const known = made.get(name);
      if (known) return known;
      const kept = await readInside(project, `${folder}/${name}`).catch(() => undefined);
      return kept && made.keep(name, new Uint8Array(kept));
    },

    keep(project: Folder, name: string, picture: Uint8Array, isCurrent: () => Promise<boolean>): void {
      made.keep(name, new Uint8Array(picture));
      later(async () => {
        // A blank one may have been taken too early. A project that has gone, or cannot be written, does without.
        if (!(await isCurrent().catch(() => false)) || (await isPlainPicture(picture))) return;
        await writeInside(project, `${folder}/${name}`, picture).catch(() => undefined);
      });
    },
  };
}
