import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { type AskOptions, createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';

export type SoundRequest =
  | { kind: 'waveform' | 'peaks'; file: string }
  /** Whether it is music. */
  | { kind: 'beat'; file: string; seconds: Seconds };

/** An hour of sound has hundreds of millions of samples to look at: the process would be busy with little else. */
const thread = createWorkerThread<SoundRequest, unknown>(() => openWorker(import.meta.url, 'sounds'), { idleMs: 5000 });

export const askSoundThread = async <Answer>(request: SoundRequest, how?: AskOptions<never>): Promise<Answer> =>
  (await thread.ask(request, how)) as Answer;
