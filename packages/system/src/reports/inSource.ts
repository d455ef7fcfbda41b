import { createWorkerThread, openWorker } from '../process/workerThread.ts';

const thread = createWorkerThread<string, string>(() => openWorker(import.meta.url, 'sourcePlaces'), {
  idleMs: 2000,
});

/**
 * A stack of the built program, with the places in its sources. Node could do that (`--enable-source-maps`), but it would
 * read all maps at every start, and stand still for a fifth of a second at the first failure.
 */
export async function inSource(stack: string): Promise<string> {
  return import.meta.url.endsWith('.ts') ? stack : thread.ask(stack).catch(() => stack);
}
