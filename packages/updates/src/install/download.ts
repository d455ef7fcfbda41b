import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { hashOfFile } from '@vantora/system/files/contentVersion.ts';
import { bodyOf, request } from '@vantora/system/http/request.ts';
import { firstByteOf } from '@vantora/system/packs/downloadChecked.ts';
import { open, rm, stat, statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { InstallProgress } from '../updateEvent.ts';
import { UpdateFailure, updateFailureCode } from '../updateFailure.ts';

/** A download that can be fetched and proven. */
export interface WholeEntry {
  build: string;
  url: string;
  sha256: string;
  bytes: number;
}

export interface StallSettings {
  /** From asking to the answer's head. */
  connectMs: number;
  /** An attempt ends that gets fewer than `bytesPerSecond` over so many seconds. */
  bytesPerSecond: number;
  seconds: number;
  /** So many attempts in a row may bring nothing. */
  tries: number;
  /** One unit of the growing pause between attempts. */
  backoffMs: number;
}

/** Left free: systems misbehave on a full disk, and the person's films come first. */
const diskFloor = 200e6;

const usualStall: StallSettings = { connectMs: 15_000, bytesPerSecond: 1000, seconds: 30, tries: 5, backoffMs: 1000 };

export interface Download {
  entry: WholeEntry;
  /** What it already holds is not asked for again, whoever fetched it. */
  file: string;
  onProgress: (progress: InstallProgress) => void;
  log: (line: string) => void;
  signal: AbortSignal;
  stall?: StallSettings | undefined;
}

/** Fills the file, and proves that it is the one that the feed names. One that is not is removed. */
export async function downloadProven(download: Download): Promise<void> {
  const { entry, file, log, signal } = download;
  log(`install: downloading ${entry.build}`);
  await checkRoom(file, entry.bytes - (await lengthOf(file)));
  await downloadResumable(download);
  await proveFile(file, entry, signal);
}

/** Again right before a file is run or takes the app's place, which can be hours later. */
export async function proveFile(file: string, { build, sha256 }: WholeEntry, signal?: AbortSignal): Promise<void> {
  if ((await hashOfFile(file, signal)) === sha256) return;
  await rm(file, { force: true });
  throw new UpdateFailure('checksum', `the ${build} download does not match its sha256`, { detail: 'sha256' });
}

export const lengthOf = async (file: string) => (await unlessMissing(stat(file)))?.size ?? 0;

/** Before the first byte: nobody may be watching a download that fills the disk. */
async function checkRoom(file: string, bytes: number): Promise<void> {
  const room = bytes > 0 ? await statfs(dirname(file)).catch(() => undefined) : undefined;
  if (!room?.blocks) return; // some network drives do not tell
  const space = { need: bytes + diskFloor, free: room.bavail * room.bsize };
  if (space.free < space.need)
    throw new UpdateFailure('disk_full', `no room for ${bytes} bytes: ${space.free} are free`, { space });
}

async function downloadResumable(download: Download): Promise<void> {
  const { entry, file, onProgress, log, signal, stall = usualStall } = download;
  let told = -1;
  let isStalled = false;
  const tell = (bytes: number) => {
    const percent = Math.min(100, Math.floor((bytes * 100) / entry.bytes));
    if (percent === told && !isStalled) return;
    [told, isStalled] = [percent, false];
    onProgress({ phase: 'downloading', percent });
  };

  let held = await lengthOf(file);
  let inVain = 0;
  tell(held);
  while (held < entry.bytes) {
    let failure: unknown;
    try {
      await fetchFrom(download, held, tell, stall);
    } catch (caught) {
      failure = caught;
    }
    signal.throwIfAborted();
    if (updateFailureCode(failure) === 'disk_full') throw failure; // which no other attempt would change
    const now = await lengthOf(file);
    inVain = now > held ? 0 : inVain + 1;
    held = now;
    if (held >= entry.bytes) break;
    if (inVain === stall.tries) {
      const code = updateFailureCode(failure);
      const why = failure === undefined ? 'no bytes' : (failure as Error).message.split('\n')[0];
      throw new UpdateFailure(code === 'other' ? 'download' : code, `could not download ${entry.url} (${why})`, {
        cause: failure,
      });
    }
    log(`install: download interrupted at ${held} of ${entry.bytes} bytes; resuming`);
    if (inVain > 0) {
      isStalled = true;
      onProgress({ phase: 'downloading', percent: Math.max(0, told), stalled: true });
    }
    await pause((inVain + 1) * stall.backoffMs, undefined, { signal });
  }
  tell(held);
}

/** One attempt. It ends with the answer, or when too little comes. */
async function fetchFrom(
  { entry: { bytes, url }, file, signal }: Download,
  offset: number,
  onBytes: (total: number) => void,
  { bytesPerSecond, connectMs, seconds }: StallSettings,
): Promise<void> {
  const attempt = new AbortController();
  const either = AbortSignal.any([signal, attempt.signal]);
  const giveUp = (why: string) => attempt.abort(new UpdateFailure('download', why, { detail: 'timeout' }));
  const connecting = setTimeout(giveUp, connectMs, 'no answer');
  let watch: NodeJS.Timeout | undefined;
  try {
    const headers = { 'accept-encoding': 'identity', ...(offset > 0 && { range: `bytes=${offset}-` }) };
    const answer = await request(url, { cache: 'no-store', headers, signal: either });
    clearTimeout(connecting);
    const { status } = answer;
    if (!answer.ok || !answer.body) {
      await answer.body?.cancel();
      const code = status === 429 || status >= 500 ? 'server' : 'unavailable';
      throw new UpdateFailure(code, `${url} answered ${status}`, { detail: `http_${status}` });
    }
    const from = firstByteOf(answer);
    const whole = Number(answer.headers.get('content-length') ?? bytes);
    // A hotel's page for signing in must not take the place of what is here already.
    if (status !== 206 && whole !== bytes)
      throw new UpdateFailure('unavailable', `${url} answered with ${whole} bytes, not ${bytes}`, {
        detail: 'http_length',
      });
    if (from !== 0 && from !== offset)
      throw new UpdateFailure('unavailable', `${url} answered with another part`, { detail: 'http_range' });

    const target = await open(file, from > 0 ? 'a' : 'w');
    let total = from;
    let before = total;
    watch = setInterval(() => {
      if (total - before < bytesPerSecond * seconds) giveUp('stalled');
      before = total;
    }, seconds * 1000);
    try {
      for await (const chunk of bodyOf(answer, Infinity, either)) {
        if (total + chunk.length > bytes)
          throw new UpdateFailure('download', `the download is larger than latest.json says (${bytes} bytes)`);
        await target.appendFile(chunk);
        total += chunk.length;
        onBytes(total);
      }
    } finally {
      await target.close();
    }
  } finally {
    clearTimeout(connecting);
    clearInterval(watch);
    attempt.abort(); // lets go of a body that was not read to its end
  }
}
