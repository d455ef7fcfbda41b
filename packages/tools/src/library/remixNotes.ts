import { readInside } from '@vantora/system/files/insideProject.ts';
import { join } from 'node:path';

import { unpackMoment } from './momentFolders.ts';
import { type MomentBundles, momentAsset } from './momentsRoute.ts';

/** Reads the notes by which an agent makes a Moment again; null when they cannot be had. Each bundle is fetched once. */
export function remixNotesReader(cacheDir: string, bundles: () => MomentBundles | undefined) {
  const reads = new Map<string, Promise<string>>();

  return (moment: unknown): Promise<string | null> => {
    const asset = momentAsset.safeParse(moment).data;
    if (!asset) return Promise.resolve(null);
    const folder = join(cacheDir, `${asset.id}-${asset.bundle.sha256}`);
    const read = () => readInside(folder, 'code/REMIX.md').then(String);
    if (!reads.has(folder)) reads.set(folder, unpackMoment(asset, folder, bundles()).then(read));
    return reads.get(folder)!.catch((failure: unknown) => {
      if (reads.delete(folder)) console.warn(`[moments] no notes for ${asset.id}:`, String(failure));
      return null;
    });
  };
}
