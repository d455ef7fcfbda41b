import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';

export interface LevelRequest {
  kind: 'waveform' | 'peaks';
  file: string;
}

/** An hour of sound has hundreds of millions of samples to look at: the process would be busy with little else. */
export const createSoundThread = () =>
  createWorkerThread<LevelRequest, object>(() => openWorker(import.meta.url, 'soundLevels'), {
    idleMs: 5000,
  });
