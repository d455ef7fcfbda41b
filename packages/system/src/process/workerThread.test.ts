/*
 * Gives one thread a request that never finishes, ahead of two plain ones, and checks that the
 * first alone fails while the others get their answers from a new thread.
 */
import { Worker } from 'node:worker_threads';
import { afterEach, expect, test } from 'vitest';
import { createWorkerThread, WorkerGaveUp } from './workerThread.ts';

const code = `
const { parentPort } = require('node:worker_threads');
parentPort.on('message', ({ id, request }) => {
  while (request === 'for ever');
  const heap = [];
  while (request === 'everything') heap.push(new Array(1e5).fill({ id }));
  setTimeout(() => parentPort.postMessage({ id, result: request }), 1);
});`;
const limits = { maxOldGenerationSizeMb: 32 };
const thread = createWorkerThread<string, string>(() => new Worker(code, { eval: true, resourceLimits: limits }), {
  longestBusyMs: 1000,
});
afterEach(() => thread.end());

test.each(['for ever', 'everything'])(
  'a request that takes %s is given up, and the others are answered',
  async (request) => {
    // The order matters: the endless one has waited longest, so it is the one given up, and the
    // other two are posted again.
    const [endless, one, other] = [request, 'one', 'other'].map((asked) => thread.ask(asked));
    await expect(endless).rejects.toBeInstanceOf(WorkerGaveUp);
    expect(await Promise.all([one, other])).toEqual(['one', 'other']);
  },
);
