import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Blob } from '../records.ts';
import { eachAtOnce } from '../sending/eachAtOnce.ts';
import { getBlob } from './getBlob.ts';
import { fileMatches } from './partDigests.ts';
import { SyncTransferError } from './syncTransferError.ts';

const mostAtOnce = 4;
const mostAddresses = 100;
const mostTries = 5;
const firstPauseMs = 1000;

/** Where a content lies for now. */
export interface BlobAddress {
  sha256: string;
  url: string;
}

interface Fetching {
  /** Keeps each content under its digest; what is there already, from a try that was cut short, is not fetched again. */
  folder: Folder;
  signal: AbortSignal;
  ask: (sha256s: string[]) => Promise<BlobAddress[]>;
  /** Bytes that have come; fewer than none when they count no more. */
  onBytes: (bytes: number) => void;
  onFile?: () => void;
}

/** Fetches contents. Their addresses count for a while only, so they are asked for as the work comes to them. */
export async function fetchBlobs(wanted: readonly Blob[], { ask, folder, onBytes, onFile, signal }: Fetching) {
  const known = new Map<string, string>();
  let asking: Promise<void> | undefined;

  async function learn(from: number): Promise<void> {
    const digests = wanted.slice(from, from + mostAddresses).map(({ sha256 }) => sha256);
    for (const { sha256, url } of await ask(digests)) known.set(sha256, url);
  }
  async function addressOf(at: number): Promise<string> {
    const { sha256 } = wanted[at]!;
    while (!known.has(sha256) && asking) await asking;
    if (!known.has(sha256)) await (asking = learn(at).finally(() => (asking = undefined)));
    const url = known.get(sha256);
    if (url === undefined) throw new SyncTransferError('refused');
    return url;
  }

  async function fetchOne(at: number, ending: AbortSignal): Promise<void> {
    const { sha256, size } = wanted[at]!;
    const target = join(folder, sha256);
    if (existsSync(target) && (await fileMatches(target, sha256, size, ending))) return onBytes(size);
    for (let tried = 1; ; tried++) {
      let counted = 0;
      const count = (bytes: number) => {
        counted += bytes;
        onBytes(bytes);
      };
      try {
        return await getBlob(await addressOf(at), target, { sha256, size, signal: ending, onBytes: count });
      } catch (failure) {
        onBytes(-counted);
        const isPassing = failure instanceof SyncTransferError && ['transient', 'expired'].includes(failure.kind);
        if (!isPassing || tried === mostTries) throw failure;
        known.delete(sha256);
        if (failure.kind === 'transient') await wait(firstPauseMs * 2 ** (tried - 1), undefined, { signal: ending });
      }
    }
  }

  await eachAtOnce([...wanted.keys()], mostAtOnce, signal, async (at, ending) => {
    await fetchOne(at, ending);
    onFile?.();
  });
}
