/** The thread on which pages are read and built: however large or hostile a film is, the app goes on. */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createWorkerThread, openWorker, WorkerGaveUp } from '@vantora/system/process/workerThread.ts';
import type { FontLoss } from '../fonts/fontLoss.ts';
import type { PageReadings } from '../reading/pageReadings.ts';
import type { PreviewRequest } from './buildPreview.ts';

export type PageRequest =
  | { reading: keyof PageReadings; given: unknown[] }
  | { project: Folder; page: PreviewRequest; libraryBase: string }
  | { html: string; cacheFolder: string }
  | { alone: Folder; cacheFolder: string; libraryFolder: string };
export type PageNote = 'slow' | { warn: string } | { activeMs: number } | { lost: FontLoss };

/** A large film is built in a second or two, on a busy computer in ten. */
const longestBusyMs = 60_000;
const heapMb = 2048;

const thread = createWorkerThread<PageRequest, unknown, PageNote>(
  () => openWorker(import.meta.url, 'page', { heapMb }),
  { longestBusyMs },
);

export async function askPageThread<Answer>(request: PageRequest, onNote?: (note: PageNote) => void): Promise<Answer> {
  try {
    return (await thread.ask(request, onNote && { onNote })) as Answer;
  } catch (cause) {
    if (!(cause instanceof WorkerGaveUp)) throw cause;
    const advice = 'Ask the agent to make its pages smaller, or undo the last change.';
    throw new Refusal(`This film is too large or too tangled to be shown. ${advice}`, { cause });
  }
}

/** Has it ready for a film that is about to open. */
export const warmPageThread = thread.warm;
export const endPageThread = thread.end;
