import { noteError } from '@vantora/system/reports/noteError.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed, isFinal } from '../client/reviewFailed.ts';
import type { FeedbackItem } from './feedbackItem.ts';
import { FeedReset, readFeedback } from './readFeedback.ts';

const longestPauseMs = 5 * 60_000;

export interface FeedState {
  items: FeedbackItem[];
  state: 'loading' | 'ready' | 'offline';
  /** When the service last answered. */
  syncedAt: number | null;
  latestVersionId: string | null;
  reviewUrl: string | null;
  canComment: boolean;
}

interface PollerParts {
  client: Pick<ReviewClient, 'feedback' | 'project'>;
  projectId: string;
  /** Until the next reading; null once nobody looks on any more, which ends it. */
  pauseMs: () => number | null;
  onChange: (state: FeedState) => void;
}

/** Keeps a project's comments true, reading only what has changed since the last time. */
export function createFeedPoller({ client, onChange, pauseMs, projectId }: PollerParts) {
  const byId = new Map<string, FeedbackItem>();
  let checkpoint: string | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let reading: Promise<void> | undefined;
  let failures = 0;
  let isOver = false;
  let state: FeedState = {
    ...{ items: [], state: 'loading', syncedAt: null },
    ...{ latestVersionId: null, reviewUrl: null, canComment: false },
  };

  function tell(next: Partial<FeedState>) {
    if (isOver) return;
    state = { ...state, ...next };
    onChange(state);
  }

  async function read(): Promise<void> {
    const [project, changed] = await Promise.all([
      client.project(projectId),
      readFeedback(client, projectId, checkpoint),
    ]);
    if (checkpoint === null) byId.clear();
    for (const item of changed.items) byId.set(item.id, item);
    checkpoint = changed.checkpoint;
    tell({
      ...{ items: [...byId.values()], state: 'ready', syncedAt: Date.now() },
      latestVersionId: project.latest_ready_version_id ?? null,
      reviewUrl: project.review_url ?? null,
      canComment: project.share.comments_enabled,
    });
  }

  async function readSafely(): Promise<void> {
    try {
      await read().catch((failure: unknown) => {
        if (!(failure instanceof FeedReset)) throw failure;
        checkpoint = null;
        return read();
      });
      failures = 0;
    } catch (failure) {
      failures++;
      if (!(failure instanceof ReviewFailed)) noteError(failure, 'reviewFeed');
      tell({ state: 'offline' });
      // It was removed, or is not this account's: nobody knows of a later answer.
      if (isFinal(failure)) isOver = true;
    }
  }

  function schedule() {
    clearTimeout(timer);
    const pause = pauseMs();
    isOver ||= pause === null;
    if (isOver || pause === null) return;
    timer = setTimeout(() => void refresh(), Math.min(pause * 2 ** failures, longestPauseMs));
    timer.unref();
  }

  /** One reading at a time; who asks during one waits for the next, which has the newest. */
  async function refresh(): Promise<void> {
    await reading;
    if (isOver) return;
    reading ??= readSafely().finally(() => {
      reading = undefined;
      schedule();
    });
    await reading;
  }

  return {
    refresh,
    /** Reads everything anew: addresses of pictures run out. */
    async rescan(): Promise<void> {
      checkpoint = null;
      await refresh();
    },
    state: () => state,
    isOver: () => isOver,
    stop() {
      isOver = true;
      clearTimeout(timer);
    },
  };
}

export type FeedPoller = ReturnType<typeof createFeedPoller>;
