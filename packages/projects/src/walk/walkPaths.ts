import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';

export interface Measure {
  bytes: number;
  files: number;
  /** Counting stopped early. */
  capped: boolean;
}

export interface WalkPathsRequest {
  paths: readonly string[];
  /** The most files that are counted of each. */
  cap: number;
}

const thread = createWorkerThread<WalkPathsRequest, Measure[]>(() => openWorker(import.meta.url, 'walkPaths'), {
  idleMs: 10_000,
});

/** How much each folder holds; a link counts nothing. Counted in a thread: there may be a million files. */
export function walkPaths(paths: readonly string[], cap = 1_000_000): Promise<Measure[]> {
  return thread.ask({ paths, cap });
}
