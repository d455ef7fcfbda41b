import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readFile, stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';

/** Below this size a hash takes about a millisecond, less than handing the file over. */
const atOnceBytes = 256 * 1024;

/** Given as text, so that it needs no file of its own wherever the program is bundled. */
const workerText = `
const { parentPort } = require('node:worker_threads');
const { createHash } = require('node:crypto');
const { createReadStream } = require('node:fs');
parentPort.on('message', ({ id, path }) => {
  const hash = createHash('sha256');
  createReadStream(path, { highWaterMark: 1 << 20 })
    .on('data', (part) => hash.update(part))
    .on('error', ({ message, code }) => parentPort.postMessage({ id, message, code }))
    .on('end', () => parentPort.postMessage({ id, hash: hash.digest('hex') }));
});`;

interface Answer {
  id: number;
  hash?: string;
  message?: string;
  code?: string;
}

/** Footage takes seconds; the thread runs only while there is some to hash. */
function createHashing() {
  let worker: Worker | undefined;
  let last = 0;
  const waiting = new Map<number, { settle: (hash: string) => void; fail: (failure: Error) => void }>();

  const start = () => {
    const started = new Worker(workerText, { eval: true, name: 'hashing' });
    const failAll = (failure: Error) => {
      if (worker !== started) return;
      worker = undefined;
      for (const { fail } of waiting.values()) fail(failure);
      waiting.clear();
    };
    started.on('message', ({ id, hash, message, code }: Answer) => {
      const asked = waiting.get(id);
      waiting.delete(id);
      if (hash === undefined) asked?.fail(Object.assign(new Error(message), { code }));
      else asked?.settle(hash);
      if (waiting.size) return;
      worker = undefined;
      void started.terminate();
    });
    started.on('error', failAll);
    started.on('exit', () => failAll(new Error('The hashing thread ended.')));
    return started;
  };

  return (path: string) =>
    new Promise<string>((settle, fail) => {
      const id = ++last;
      waiting.set(id, { settle, fail });
      (worker ??= start()).postMessage({ id, path });
    });
}

const hashOnThread = createHashing();

/** The hash of larger files is remembered: reading them again holds up whatever waits for it. */
const rememberedBytes = 32 * 1024 * 1024;
const mostRemembered = 500;
/** A write shows in a file's time only after the disk's next tick. */
const tickMs = 50;
const remembered = new Map<string, string>();

/** A file's names share it, and so its hash; nothing while it may be changed without a sign. */
async function keyOf(path: string): Promise<string | undefined> {
  const { dev, ino, size, mtimeNs } = await stat(path, { bigint: true });
  const isSettled = Date.now() - Number(mtimeNs / 1_000_000n) > tickMs;
  return isSettled && size > rememberedBytes ? `${dev}:${ino}:${size}:${mtimeNs}` : undefined;
}

function remember(key: string, hash: string): void {
  remembered.set(key, hash);
  if (remembered.size > mostRemembered) remembered.delete(remembered.keys().next().value!);
}

/** For whoever has just written a file and knows what it holds. */
export async function noteHash(path: string, hash: string): Promise<void> {
  await wait(2 * tickMs);
  const key = await keyOf(path);
  if (key !== undefined) remember(key, hash);
}

/** The same hash as `contentHash`, without holding up the process for a large file. */
export async function hashFile(path: string, size?: number): Promise<string> {
  const bytes = size ?? (await stat(path)).size;
  if (bytes <= atOnceBytes) return contentHash(await readFile(path));
  const key = bytes > rememberedBytes ? await keyOf(path) : undefined;
  const known = key === undefined ? undefined : remembered.get(key);
  if (known !== undefined) return known;
  const hash = await hashOnThread(path);
  if (key !== undefined && key === (await keyOf(path))) remember(key, hash);
  return hash;
}
