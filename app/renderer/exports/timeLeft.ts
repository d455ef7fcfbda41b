import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import { stageOf } from '@vantora/studio-contracts/exports/renderStages.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

export interface QueueEstimate {
  /** Milliseconds left for the running export. */
  left: number | null;
  /** When each waiting export starts, as far as that can be told. */
  startsAt: Record<string, Epoch>;
  doneAt: Epoch | null;
}

const none: QueueEstimate = { left: null, startsAt: {}, doneAt: null };

/** From what the running export has done so far. `entries` stand in the line's order. */
export function estimateQueue(entries: readonly RenderEntry[], now: Epoch): QueueEstimate {
  const running = entries.find(({ queued, cloud }) => !queued && !cloud);
  const elapsed = running ? now - running.startedAt : 0;
  const done = (running?.progress ?? 0) / 100;
  if (!running?.frames || elapsed < 3000 || running.progress < stageOf('capture').from || done === 0) return none;

  const perFrame = elapsed / (done * running.frames * running.frameWeight);
  const left = (elapsed * (1 - done)) / done;
  const startsAt: QueueEstimate['startsAt'] = {};
  let clock = now + left;
  for (const { frames, frameWeight, jobId, queued } of entries) {
    if (!queued) continue;
    startsAt[jobId] = clock;
    if (!frames) return { left, startsAt, doneAt: null };
    clock += perFrame * frames * frameWeight;
  }
  return { left, startsAt, doneAt: clock };
}

/** Steps that a person can follow: five seconds below a minute, then whole minutes. */
function roundSeconds(seconds: number): number {
  return seconds < 57.5 ? Math.max(5, Math.ceil(seconds / 5) * 5) : Math.max(60, Math.round(seconds / 60) * 60);
}

/** The seconds to show after `shown`: they fall freely, and rise only when the guess was clearly wrong. */
export function steadySeconds(seconds: number, shown: number | null): number {
  const rounded = roundSeconds(seconds);
  if (shown === null || rounded < shown) return rounded;
  return seconds - shown > (shown < 60 ? 5 : 60) ? rounded : shown;
}

/** The estimate as it is shown, in steps that a person can follow. */
export interface LineTimes {
  leftSeconds: number | null;
  startsInSeconds: Record<string, number>;
}

/** `shown`: the seconds left that stand there now. */
export function lineTimes(entries: readonly RenderEntry[], shown: number | null, now: Epoch): LineTimes {
  const { left, startsAt } = estimateQueue(entries, now);
  const startsIn = Object.entries(startsAt).map(([jobId, start]) => [jobId, (start - now) / 1000]);
  return {
    leftSeconds: left === null ? null : steadySeconds(left / 1000, shown),
    startsInSeconds: Object.fromEntries(startsIn),
  };
}

/** "38 s", "2 min", "1 h 5 min". */
export function shortDuration(seconds: number): string {
  if (seconds < 60) return `${Math.max(1, Math.round(seconds))} s`;
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes} min`;
  return [`${Math.floor(minutes / 60)} h`, minutes % 60 && `${minutes % 60} min`].filter(Boolean).join(' ');
}

/** "in a few seconds", "in about a minute", "in about 5 minutes". */
export function roughly(seconds: number): string {
  if (seconds < 20) return 'in a few seconds';
  if (seconds < 50) return `in about ${Math.ceil(seconds / 10) * 10} seconds`;
  const minutes = Math.round(seconds / 60);
  return minutes <= 1 ? 'in about a minute' : `in about ${minutes} minutes`;
}
