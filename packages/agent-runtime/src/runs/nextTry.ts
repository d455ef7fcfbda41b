import { setTimeout as wait } from 'node:timers/promises';

import { engineLabel } from '../agents/engines.ts';
import type { AttemptEnd } from './attempt.ts';
import { outputCause } from './classifyFailure.ts';
import type { JobRecord } from './jobRecord.ts';
import { continuePrompt } from './prompt/buildPrompt.ts';

/** What an agent is given next. */
export interface Turn {
  prompt: string;
  resume?: string;
}

/** What is tried at most once for a job. */
export interface Tried {
  retried?: boolean;
  anew?: boolean;
  withoutThinking?: boolean;
}

const retryPauseMs = 3000;

interface TryParts {
  tried: Tried;
  /** The request for an agent that has heard nothing yet. */
  anew: () => Promise<Turn>;
  publish: (job: JobRecord) => void;
}

/** Another turn after a failed one, where it can help. Nothing: the run has failed. */
export async function nextTry(
  job: JobRecord,
  end: AttemptEnd,
  { anew, publish, tried }: TryParts,
): Promise<Turn | undefined> {
  const label = engineLabel(job.engine);
  const again: Turn = { prompt: end.prompt, ...(end.resumed && { resume: end.resumed }) };
  switch (end.spawnError || end.halted ? undefined : outputCause({ ...end, engine: job.engine })) {
    case 'thinking-flag':
      if (tried.withoutThinking) return undefined;
      tried.withoutThinking = true;
      job.notice = `${label} is too old to show its thinking, so this request shows its words only. Update ${label} to see it.`;
      return again;
    case 'lost-session':
      if (tried.anew || !end.resumed) return undefined;
      tried.anew = true;
      job.sessionId = undefined;
      return anew();
    case 'network':
    case 'server-error':
      if (tried.retried) return undefined;
      tried.retried = job.retried = true;
      job.notice = 'The connection broke off, so this goes on after a moment.';
      publish(job);
      await wait(retryPauseMs, undefined, { signal: job._stop.signal });
      job.notice = undefined;
      // What it has done already is not asked for again.
      if (!job.sessionId || !job._requestHeld) return again;
      return { prompt: continuePrompt(job.instruction, job.steers), resume: job.sessionId };
    case 'model-unavailable':
      if (job.engine !== 'claude' || !job.model || tried.retried) return undefined;
      tried.retried = job.retried = true;
      job.refusedPick = job.model;
      job.notice = `${job.model} couldn't be used, so this runs on Default.`;
      job.model = undefined;
      return again;
    default:
      return undefined;
  }
}
