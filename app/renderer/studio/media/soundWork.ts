import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { BEAT_RATE, type DecodedSound } from '@vantora/core/sound/beats.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { SoundQuestion, SoundWorks } from './sound.worker.ts';

/** A worker keeps the memory of its largest recording. Milliseconds. */
const IDLE_MS = 30_000;

let worker: Worker | undefined;
let idle: ReturnType<typeof setTimeout> | undefined;
let count = 0;
const waiting = new Map<number, { resolve: (answer: never) => void; reject: (failure: Error) => void }>();

/** Runs one of the sound's longer works beside the page, which stays as quick as before. Samples are handed over, not copied. */
export function workOnSound<Work extends keyof SoundWorks>(
  work: Work,
  ...given: Parameters<SoundWorks[Work]>
): Promise<ReturnType<SoundWorks[Work]>> {
  clearTimeout(idle);
  worker ??= startWorker();
  count += 1;
  const question: SoundQuestion = { id: count, work, given };
  worker.postMessage(question, samplesIn(given));
  return new Promise((resolve, reject) => waiting.set(question.id, { resolve, reject }));
}

/** Those that a work is given directly, or as the channels of a sound. */
function samplesIn(given: readonly unknown[]): ArrayBuffer[] {
  const fields = given.flatMap((one) => (typeof one === 'object' && one !== null ? Object.values(one).flat() : []));
  return [...new Set(fields.flatMap((field) => (field instanceof Float32Array ? (field.buffer as ArrayBuffer) : [])))];
}

function startWorker(): Worker {
  const made = new Worker(new URL('./sound.worker.ts', import.meta.url), { type: 'module' });
  made.addEventListener('message', ({ data }: MessageEvent<{ id: number; answer?: unknown; failure?: string }>) => {
    const asked = waiting.get(data.id);
    waiting.delete(data.id);
    if (data.failure === undefined) asked?.resolve(data.answer as never);
    else asked?.reject(new Error(data.failure));
    if (waiting.size === 0) idle = setTimeout(endWorker, IDLE_MS);
  });
  made.addEventListener('error', endWorker);
  return made;
}

/** Whoever still waits hears of it; the next work starts another. */
function endWorker() {
  worker?.terminate();
  worker = undefined;
  for (const { reject } of waiting.values()) reject(new Error('The sound could not be analysed.'));
  waiting.clear();
}

/** Where this page reads a file of the project. A film names the path, so it never leads out of there. */
export function fileAddress(projectId: string, path: ProjectPath): string {
  const inside = path.split('/').filter((name) => name !== '..');
  return projectAddress(projectId, 'preview', inside.join('/'));
}

/** All channels of a recording, at the rate that is asked for. */
export async function decodeSound(
  address: string,
  { rate = BEAT_RATE, signal = null }: { rate?: number; signal?: AbortSignal | null },
): Promise<DecodedSound> {
  const answer = await fetch(address, { signal, priority: 'low' });
  if (!answer.ok) throw new Error(`The sound could not be read (${answer.status}).`);
  // As a blob it is gathered beside the page; read piece by piece, it would hold the page up.
  const bytes = await (await answer.blob()).arrayBuffer();
  // A context of this rate brings what it decodes to it.
  const sound = await new OfflineAudioContext(1, 1, rate).decodeAudioData(bytes);
  const channels = Array.from({ length: sound.numberOfChannels }, (_, at) => sound.getChannelData(at));
  return { channels, sampleRate: sound.sampleRate };
}
