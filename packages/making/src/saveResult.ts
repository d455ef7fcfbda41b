import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { track } from '@vantora/system/reports/track.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import { DownloadFailure, resumableDownload } from './resumableDownload.ts';

/** Brings a downloaded file into the project; answers where it lies. */
type ImportFile = (file: string, name: string, signal: AbortSignal) => Promise<ProjectPath>;

interface ResultPlace {
  /** Its address as it is now: signed links expire. */
  link: () => Promise<unknown>;
  /** Without its ending. */
  name: string;
  endings: readonly string[];
  ending: string;
}

interface SavingParts {
  importFile: ImportFile;
  /** Where the service itself answers; files elsewhere come over https alone. */
  serviceAddress: () => Promise<string | undefined>;
  signal: AbortSignal;
  pausesMs?: readonly number[] | undefined;
}

const usualPausesMs = [2000, 8000, 30_000];
const mostBytes = 4 * 1024 ** 3;

/** Fetches a paid file into the project, and does not give up at the first trouble. */
export async function saveResult(place: ResultPlace, parts: SavingParts): Promise<MadeFile> {
  const { importFile, pausesMs = usualPausesMs, serviceAddress, signal } = parts;
  for (let tries = 0; ; tries++) {
    const folder = await mkdtemp(join(tmpdir(), 'vna-zentrik-file-'));
    let host = 'none';
    try {
      const address = checkLink(await place.link(), await serviceAddress());
      host = address.host;
      const found = extname(address.pathname).toLowerCase();
      const name = `${place.name}${place.endings.includes(found) ? found : place.ending}`;
      const file = join(folder, name);
      const { bytes, sha } = await resumableDownload(address.href, file, { maxBytes: mostBytes, signal });
      return { path: await importFile(file, name, signal), sha, bytes };
    } catch (failure) {
      signal.throwIfAborted();
      if (!(failure instanceof DownloadFailure)) throw failure;
      const pause = pausesMs[tries];
      if (pause === undefined || failure.code === 'too-large') {
        track('desktop_paid_download_failed', { code: failure.code, host, tries: tries + 1 });
        throw new Refusal(words[failure.code] ?? blocked, { cause: failure });
      }
      await wait(pause, undefined, { signal });
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  }
}

const blocked =
  'Your network is blocking downloads from Zentrik (a proxy, firewall or antivirus). Allow it, then Try again; you won’t be charged twice.';
const words: Record<string, string> = {
  'too-large': 'The file exceeds the media import size limit.',
  timeout: 'Zentrik’s file took too long to come. Check your connection, then Try again; you won’t be charged twice.',
};

function checkLink(link: unknown, service: string | undefined): URL {
  const address = typeof link === 'string' && URL.canParse(link) ? new URL(link) : undefined;
  const isOwn = service !== undefined && address?.origin === new URL(service).origin;
  if (!address || !(isOwn || address.protocol === 'https:'))
    throw new DownloadFailure('network', 'Zentrik gave no address for its file.');
  return address;
}
