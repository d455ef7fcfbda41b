import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { createHash } from 'node:crypto';
import { readdir, rm } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { type DownloadParts, cachedEndings, downloadKitFile, inDownload } from './downloadKitFile.ts';
import { KitFileRefusal, STORED } from './kitMediaSource.ts';

interface Epoch {
  refused: Map<string, string>;
  failed: Map<string, string>;
  coming: Map<string, Promise<string | null>>;
}

const newEpoch = (): Epoch => ({ refused: new Map(), failed: new Map(), coming: new Map() });

/** A name for a file or folder that is made of somebody's words. */
export const safeName = (text: string): string =>
  text
    .normalize('NFKD')
    .replaceAll(/[^\w.-]+/g, '-')
    .replaceAll(/^[.-]+|[.-]+$/g, '')
    .slice(0, 60);

/** A kit's folder, which is no other kit's. */
export const kitFolderName = (id: string): string =>
  /^[\w-]{1,80}$/.test(id) ? id : createHash('sha256').update(id).digest('hex').slice(0, 32);

const nameOf = (reference: string | undefined) =>
  reference && (reference.startsWith(STORED) || /^https?:\/\//i.test(reference))
    ? createHash('sha256').update(reference).digest('hex').slice(0, 12)
    : undefined;

export interface WantedFile {
  reference: string | undefined;
  mostBytes?: number | undefined;
}

/** Files of brand kits on this disk, a folder for each kit. What could not be fetched is not asked for again before `reset`. */
export function createKitFileCache(folder: string, parts: DownloadParts) {
  let epoch = newEpoch();

  async function file(kitId: string, reference: string | undefined): Promise<string | null> {
    const name = nameOf(reference);
    if (!name) return null;
    const home = join(folder, kitFolderName(kitId));
    const found = ((await unlessMissing(readdir(home))) ?? []).find(
      (entry) => entry.startsWith(`${name}.`) && cachedEndings.has(extname(entry).slice(1)),
    );
    return found ? join(home, found) : null;
  }

  async function fetchOne(kitId: string, { mostBytes, reference }: WantedFile, name: string, own: Epoch) {
    const home = join(folder, kitFolderName(kitId));
    own.failed.delete(reference!);
    try {
      const known = await file(kitId, reference);
      return known ?? (await inDownload(() => downloadKitFile(parts, reference!, home, name, mostBytes)));
    } catch (failure) {
      const { message } = failure as Error;
      if (failure instanceof KitFileRefusal) own.refused.set(reference!, message);
      else {
        own.failed.set(reference!, 'could not be fetched');
        console.warn('[brand kits] file not fetched:', message);
      }
      return null;
    }
  }

  async function warm(kitId: string, wanted: WantedFile): Promise<string | null> {
    const own = epoch;
    const name = nameOf(wanted.reference);
    if (!name || own.refused.has(wanted.reference!)) return null;
    const key = `${kitId}\n${name}`;
    const coming = own.coming.get(key) ?? fetchOne(kitId, wanted, name, own).finally(() => own.coming.delete(key));
    own.coming.set(key, coming);
    return coming;
  }

  return {
    file,
    /** Fetches what is not there yet; null for each that cannot be had, or is larger than it may be. */
    warm: (kitId: string, wanted: readonly WantedFile[]) => Promise.all(wanted.map((one) => warm(kitId, one))),
    /** For a kit that is gone. */
    drop: (kitId: string) => rm(join(folder, kitFolderName(kitId)), { recursive: true, force: true }),
    /** Another account, or another day: everything may be had again. */
    reset: () => void (epoch = newEpoch()),
    why: (reference: string) => epoch.refused.get(reference) ?? epoch.failed.get(reference),
  };
}

export type KitFileCache = ReturnType<typeof createKitFileCache>;
