import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed } from '../client/reviewFailed.ts';
import { type FeedbackItem, readFeedbackItem } from './feedbackItem.ts';

const pageLimit = '100';
const lostReasons = new Set(['cursor_expired', 'invalid_cursor']);

/** The service no longer knows where the last reading ended: all must be read again. */
export class FeedReset extends Error {}

/** All comments that have changed since `checkpoint`, or all there are, and the checkpoint for the next time. */
export async function readFeedback(
  client: Pick<ReviewClient, 'feedback'>,
  projectId: string,
  checkpoint: string | null,
): Promise<{ items: FeedbackItem[]; checkpoint: string }> {
  const items: FeedbackItem[] = [];
  const seen = new Set<string>();
  let cursor: string | null = null;
  for (;;) {
    const from: Record<string, string> = cursor ? { cursor } : checkpoint ? { changed_since: checkpoint } : {};
    const page = await client
      .feedback(projectId, { state: 'all', limit: pageLimit, ...from })
      .catch((cause: unknown) => {
        const isLost = cause instanceof ReviewFailed && lostReasons.has(cause.reason);
        throw isLost && (cursor || checkpoint) ? new FeedReset('The cursor is gone.', { cause }) : cause;
      });
    items.push(...page.items.flatMap((one) => readFeedbackItem(one) ?? []));
    if (!page.next_cursor) {
      if (!page.change_cursor) throw new ReviewFailed(200, 'missing_change_cursor');
      return { items, checkpoint: page.change_cursor };
    }
    if (seen.has(page.next_cursor)) throw new ReviewFailed(200, 'paging_loop');
    seen.add((cursor = page.next_cursor));
  }
}
