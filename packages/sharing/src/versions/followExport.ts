import type { UploadStep } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { setTimeout as wait } from 'node:timers/promises';
import type { ReviewClient } from '../client/reviewClient.ts';
import { isFinal, ReviewFailed } from '../client/reviewFailed.ts';
import type { ReviewExport } from '../client/wire.ts';

const firstPauseMs = 1000;
const longestPauseMs = 15_000;
const longestMs = 30 * 60_000;
/** After so long the page says that it takes longer than it should. */
const slowMs = 90_000;

interface Follow {
  client: Pick<ReviewClient, 'readExport'>;
  projectId: string;
  /** When the service began with it. */
  since: number;
  /** Ends a pause early. */
  wakened: () => AbortSignal;
  /** Nobody waits for it any more: the version goes on by itself, and is finished when the project is shown again. */
  isWatched: () => boolean;
  onStep: (step: UploadStep) => void;
}

/** Waits until the service has processed and checked the film, or for as long as somebody looks on. */
export async function followExport(made: ReviewExport, follow: Follow): Promise<ReviewExport> {
  const { client, isWatched, onStep, projectId, since, wakened } = follow;
  let now = made;
  for (let pause = firstPauseMs; isUnderWay(now) && now.screening !== 'held';) {
    onStep(stepOf(now, Date.now() - since));
    await wait(pause, undefined, { signal: wakened() }).catch(() => undefined);
    const isLate = Date.now() - since > longestMs;
    if (isLate || !isWatched()) return now;
    try {
      now = await client.readExport(projectId, now.video_id);
      pause = Math.min(pause * 1.5, longestPauseMs);
    } catch (failure) {
      if (isFinal(failure)) throw failure;
      const asked = failure instanceof ReviewFailed ? (failure.retryAfterMs ?? 0) : 0;
      pause = Math.min(Math.max(firstPauseMs, asked), longestPauseMs);
    }
  }
  return now;
}

export const isUnderWay = ({ status }: ReviewExport): boolean => status === 'processing' || status === 'checking';

function stepOf({ screening, status }: ReviewExport, elapsedMs: number): UploadStep {
  const isSlow = elapsedMs > slowMs;
  const bytes = { sent: 0, total: 0 };
  if (status !== 'checking') return { step: 'processing', ...bytes, ...(isSlow && { slow: true }) };
  return { step: 'checking', ...bytes, screening: screening ?? 'checking', ...(isSlow && { late: true }) };
}
