import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readFile, stat } from 'node:fs/promises';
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

/** The same hash as `contentHash`, without holding up the process for a large file. */
export async function hashFile(path: string, size?: number): Promise<string> {
  const bytes = size ?? (await stat(path)).size;
  return bytes <= atOnceBytes ? contentHash(await readFile(path)) : hashOnThread(path);
}
