import { existsSync } from 'node:fs';
import { mkdir, rm, stat } from 'node:fs/promises';
import { dirname, join, posix } from 'node:path';

import { withLockFile } from '../locks/withLockFile.ts';
import { downloadChecked, type PackProgress, type Pin } from './downloadChecked.ts';
import { asLocalFailure, FilmDownloadError } from './packFailure.ts';
import { COMPLETE_MARKER, unpackSafely } from './unpackSafely.ts';

/** Something large that does not come with the app: a tool, a model, a library of films. */
export interface Pack {
  /** As a sentence calls it: "the local voice". */
  name: string;
  /** `key`: its path below the download base; the folder in it is the pack's folder in the cache. */
  archive: Pin & { key: string };
}

export interface PackRequest {
  pack: Pack;
  cacheDir: string;
  /** Ends with a slash. */
  baseUrl: string;
  signal?: AbortSignal;
  onProgress?: (progress: PackProgress) => void;
}

interface SharedDownload {
  stop: AbortController;
  waiting: Set<PackRequest>;
  done: Promise<string>;
}

const downloads = new Map<string, SharedDownload>();
/** Another process that has all of an archive may unpack it for so long. Milliseconds. */
const STANDS_STILL = 5 * 60_000;

const folderOf = ({ archive }: Pack, cacheDir: string) => join(cacheDir, posix.dirname(archive.key));

export function cachedFilmDir(pack: Pack, cacheDir: string): string | undefined {
  const folder = folderOf(pack, cacheDir);
  return existsSync(join(folder, COMPLETE_MARKER)) ? folder : undefined;
}

/** The pack's folder. All who ask share one download, which ends when the last of them gives up. */
export async function ensureFilmCached(asked: PackRequest): Promise<string> {
  const { pack, cacheDir, signal } = asked;
  const folder = folderOf(pack, cacheDir);
  for (;;) {
    if (cachedFilmDir(pack, cacheDir)) return folder;
    signal?.throwIfAborted();
    const shared = downloads.get(folder) ?? begin(asked, folder);
    if (!shared.stop.signal.aborted) return waitFor(shared, { ...asked });
    await shared.done.catch(() => {}); // its part file must be closed before another goes on with it
  }
}

function begin(asked: PackRequest, folder: string): SharedDownload {
  const stop = new AbortController();
  const waiting = new Set<PackRequest>();
  const onProgress = (progress: PackProgress) => waiting.forEach((one) => one.onProgress?.(progress));
  const done = fetchPack({ ...asked, signal: stop.signal, onProgress }, folder).finally(() => downloads.delete(folder));
  const shared = { stop, waiting, done };
  downloads.set(folder, shared);
  return shared;
}

function waitFor({ stop, waiting, done }: SharedDownload, asked: PackRequest): Promise<string> {
  const { signal } = asked;
  waiting.add(asked);
  return new Promise((settle, fail) => {
    const leave = () => {
      waiting.delete(asked);
      if (waiting.size === 0) stop.abort(signal!.reason);
      else fail(signal!.reason as Error);
    };
    signal?.addEventListener('abort', leave, { once: true });
    done.then(settle, fail).finally(() => signal?.removeEventListener('abort', leave));
  });
}

/** Agents start several commands at once, and each may want the same pack: the others wait for the first. */
async function fetchPack(asked: PackRequest, folder: string): Promise<string> {
  const { pack, cacheDir, signal } = asked;
  const progress = async () => String((await stat(partOf(folder)).catch(() => undefined))?.size);
  const work = () => cachedFilmDir(pack, cacheDir) ?? download(asked, folder);
  try {
    await mkdir(dirname(folder), { recursive: true });
    return await withLockFile(`${folder}.lock`, work, { signal, limitMs: STANDS_STILL, progress });
  } catch (failure) {
    throw asLocalFailure(failure, pack.name);
  }
}

const partOf = (folder: string) => `${folder}.tar.gz.part`;

async function download({ pack: { name, archive }, baseUrl, signal, onProgress }: PackRequest, folder: string) {
  const part = partOf(folder);
  let isCutOff = false;
  try {
    const address = baseUrl + archive.key;
    await downloadChecked({ name, pin: archive, address, part, resume: true, signal, onProgress });
    await unpackSafely(part, folder, { name, compression: archive.key.endsWith('.tar.bz2') ? 'j' : 'z', signal });
    return folder;
  } catch (failure) {
    isCutOff = signal?.aborted === true || (failure instanceof FilmDownloadError && failure.reason === 'film-offline');
    throw failure;
  } finally {
    if (!isCutOff) await rm(part, { force: true }).catch(() => {});
  }
}
