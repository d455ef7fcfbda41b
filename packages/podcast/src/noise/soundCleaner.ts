import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';
import type { SoundCleaner } from './cleanSource.ts';

/** On a thread of its own, which ends when nothing is left to clean. */
export function createSoundCleaner(): SoundCleaner & { end: () => void } {
  const thread = createWorkerThread<Float32Array, Float32Array>(() => openWorker(import.meta.url, 'cleanSound'));
  return { model: 'voices-1', clean: (sound, signal) => thread.ask(sound, { signal }), end: thread.end };
}
