import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { openWorker } from '@vantora/system/process/workerThread.ts';
import { type Found, matcherFor, type RepoSearch, searchLimits } from './searchRepo.ts';

export type FromSearch = { lines: string[] } | { done: Omit<Found, 'lines'> } | { refusal: string };

const heapMb = 256;
/** For a thread that is at its limit to say so by itself. */
const graceMs = 1000;

/** A runaway pattern or a huge repository costs one thread, never the app. */
export async function runSearch(
  asked: Omit<RepoSearch, 'deadline'>,
  signal: AbortSignal,
  seconds = searchLimits.seconds,
): Promise<Found> {
  signal.throwIfAborted();
  matcherFor(asked); // refuses a bad query before it costs a thread
  const worker = openWorker(import.meta.url, 'searchRepo', { heapMb });
  const lines: string[] = [];
  let limit: NodeJS.Timeout | undefined;
  try {
    const end = new Promise<Omit<Found, 'lines'>>((settle, fail) => {
      limit = setTimeout(settle, seconds * 1000 + graceMs, { stopped: 'time' });
      signal.addEventListener('abort', () => fail(signal.reason as Error));
      worker.on('message', (message: FromSearch) => {
        if ('lines' in message) lines.push(...message.lines);
        else if ('done' in message) settle(message.done);
        else fail(new Refusal(message.refusal));
      });
      worker.on('error', (failure: NodeJS.ErrnoException) =>
        failure.code === 'ERR_WORKER_OUT_OF_MEMORY' ? settle({ stopped: 'memory' }) : fail(failure),
      );
      worker.on('exit', () => fail(new Error("The search's thread stopped before it answered.")));
    });
    worker.postMessage({ ...asked, deadline: Date.now() + seconds * 1000 } satisfies RepoSearch);
    return { ...(await end), lines };
  } finally {
    clearTimeout(limit);
    await worker.terminate();
  }
}
