/*
 * Gives a function that turns a moment into the text of its code/REMIX.md, or null. What does not
 * fit momentAsset ends at once; otherwise the bundle is downloaded, unpacked below the cache
 * folder and read there, and the promise of that is kept for later calls.
 */
import { readInside } from '@vantora/system/files/insideProject.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { COMPLETE_MARKER, unpackSafely } from '@vantora/system/packs/unpackSafely.ts';
import { existsSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';

import { type MomentBundles, answerMoment, momentAsset } from './momentsRoute.ts';

const downloadMs = 60_000;

/** Reads the notes by which an agent makes a Moment again; null when they cannot be had. Each bundle is fetched once. */
export function remixNotesReader(cacheDir: string, bundles: () => MomentBundles | undefined) {
  // By folder, and as promises rather than texts, so that calls that come during a download share
  // it.
  const reads = new Map<string, Promise<string>>();

  async function read(asset: object, folder: string): Promise<string> {
    if (!existsSync(join(folder, COMPLETE_MARKER))) {
      const signal = AbortSignal.timeout(downloadMs);
      const answer = await answerMoment(JSON.stringify(asset), bundles(), signal);
      if (!answer.ok) throw new Error(await answer.text());
      const archive = `${folder}.tar.gz`;
      await mkdir(cacheDir, { recursive: true });
      await writeWhole(archive, new Uint8Array(await answer.arrayBuffer()));
      await unpackSafely(archive, folder, { name: 'this moment', compression: 'z', signal }).finally(() => rm(archive));
    }
    return String(await readInside(folder, 'code/REMIX.md'));
  }

  return (moment: unknown): Promise<string | null> => {
    const asset = momentAsset.safeParse(moment).data;
    if (!asset) return Promise.resolve(null);
    // With the hash in its name, a changed bundle gets a folder of its own.
    const folder = join(cacheDir, `${asset.id}-${asset.bundle.sha256}`);
    if (!reads.has(folder)) reads.set(folder, read(asset, folder));
    return reads.get(folder)!.catch((failure: unknown) => {
      // Callers that share a failed read all come here; only the first delete answers true, so one
      // warning is written and the next call tries again.
      if (reads.delete(folder)) console.warn(`[moments] no notes for ${asset.id}:`, String(failure));
      return null;
    });
  };
}
