import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type {
  TranscriptChoice,
  TranscriptFailure,
  TranscriptProgress,
} from '@vantora/studio-contracts/words/transcriptList.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { setTimeout as wait } from 'node:timers/promises';
import { jobDeadline } from './jobDeadline.ts';

export interface Order {
  project: Folder;
  src: ProjectPath;
  /** The recording's content: two files of one content are one job. */
  sha: string;
  /** None: as the project has it. */
  choice?: TranscriptChoice;
  /** The words that are made anew: they must still be these when the new ones are there. */
  expected?: string | null;
}

export interface TranscriptJob {
  state: 'queued' | 'running' | 'unavailable';
  progress?: TranscriptProgress;
  failure?: TranscriptFailure;
  /** Somebody wants it now: it runs also while recordings are not written down by themselves. */
  asked?: true;
}

export interface JobTime {
  signal: AbortSignal;
  at: (stage: string) => void;
  /** Within the time limit. */
  race: ReturnType<typeof jobDeadline>['race'];
  /** Nobody has stopped or replaced the job. */
  isCurrent: () => boolean;
}

export interface QueueParts {
  /** Answers nothing when the words are written, or there is nothing to do. */
  run: (order: Order, job: TranscriptJob, time: JobTime) => Promise<TranscriptFailure | undefined>;
  /** The project is being moved or renamed: its jobs wait, and those of others go on. */
  isHeld: (project: Folder) => boolean;
  onChange: (order: Pick<Order, 'project' | 'sha'>) => void;
  onFailure: (order: Order, failure: TranscriptFailure) => Promise<unknown>;
  limitMs: number;
}

/** Agents wait 19 minutes for words. */
export const transcribeLimitMs = 18 * 60_000;
const heldLookMs = 500;

const cannotStart: TranscriptFailure = {
  code: 'cannot-start',
  reason: 'Could not start transcription. Try again.',
  retry: true,
};

/** One recording at a time is written down in the whole app, in the order in which they came. */
export function createTranscriptionQueue({ run, isHeld, onChange, onFailure, limitMs }: QueueParts) {
  const jobs = new Map<string, TranscriptJob>();
  let last: Promise<unknown> = Promise.resolve();
  let current: { project: Folder; key: string; stop: AbortController; ended: Promise<unknown> } | undefined;

  const keyOf = ({ project, sha }: Pick<Order, 'project' | 'sha'>) => `${project}\0${sha}`;

  function set(order: Order, job: TranscriptJob | undefined): void {
    if (job) jobs.set(keyOf(order), job);
    else jobs.delete(keyOf(order));
    onChange(order);
  }

  const isFree = async (order: Order, job: TranscriptJob) => {
    while (isHeld(order.project) && jobs.get(keyOf(order)) === job) await wait(heldLookMs, undefined, { ref: false });
  };

  async function take(order: Order, job: TranscriptJob): Promise<void> {
    const key = keyOf(order);
    const isCurrent = () => jobs.get(key) === job;
    if (!isCurrent()) return;
    if (isHeld(order.project)) {
      void isFree(order, job).then(() => join(order, job));
      return;
    }
    const stop = new AbortController();
    const deadline = jobDeadline(limitMs, stop);
    job.state = 'running';
    onChange(order);
    const work = run(order, job, { signal: stop.signal, isCurrent, ...deadline }).catch((failure: unknown) => {
      if (isCurrent()) noteError(failure, 'startTranscription');
      return cannotStart;
    });
    current = { project: order.project, key, stop, ended: work };
    const failure = await work.finally(deadline.clear);
    current = undefined;
    if (!isCurrent()) return;
    if (!failure) return set(order, undefined);
    set(order, { state: 'unavailable', failure });
    await onFailure(order, failure).catch((cause: unknown) => noteError(cause, 'rememberRefusal'));
  }

  const join = (order: Order, job: TranscriptJob) => void (last = last.then(() => take(order, job)));

  return {
    jobOf: (of: Pick<Order, 'project' | 'sha'>) => jobs.get(keyOf(of)),
    /** What is on its way, or was refused for good, is not queued twice. */
    add(order: Order, { asked }: { asked?: true } = {}): void {
      const known = jobs.get(keyOf(order));
      if (known && !known.failure?.retry) return;
      const job: TranscriptJob = { state: 'queued', ...(asked && { asked }) };
      set(order, job);
      join(order, job);
    },
    forget: (order: Order) => set(order, undefined),
    /** Ends what matches, and waits until it has. */
    async stop(matches: (project: Folder, sha: string) => boolean): Promise<void> {
      const fits = (key: string) => matches(...(key.split('\0') as [Folder, string]));
      for (const key of jobs.keys()) if (fits(key)) jobs.delete(key);
      if (!current || !fits(current.key)) return;
      current.stop.abort();
      await current.ended;
    },
  };
}
