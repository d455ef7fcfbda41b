import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';
import type { AskEpisodeWork, EpisodeWork } from './episodeWork.ts';

export interface NamedEpisodeWork {
  name: keyof EpisodeWork;
  request: unknown;
}

/** A page asks anew with each choice how long an episode will be: the process would stand still while a talk is read. */
export function createEpisodeThread(): { ask: AskEpisodeWork; end: () => void } {
  const { ask, end } = createWorkerThread<NamedEpisodeWork, unknown>(() => openWorker(import.meta.url, 'episodeWork'));
  return { ask: ((name: keyof EpisodeWork, request: unknown) => ask({ name, request })) as AskEpisodeWork, end };
}
