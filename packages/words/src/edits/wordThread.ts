import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';
import type { AskWordWork, WordWork } from './wordWork.ts';

export interface NamedWork {
  name: keyof WordWork;
  request: unknown;
}

/** An hour of talk is a large page: the process would stand still while it is read. */
export function createWordThread(): { ask: AskWordWork; warm: () => void; end: () => void } {
  const { ask, warm, end } = createWorkerThread<NamedWork, unknown>(() => openWorker(import.meta.url, 'wordWork'));
  return { ask: ((name: keyof WordWork, request: unknown) => ask({ name, request })) as AskWordWork, warm, end };
}
