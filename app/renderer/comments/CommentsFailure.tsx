/*
 * Tells in one line that comments could not be loaded or that a cut-off last one was skipped. The
 * failure goes first, and with neither nothing is shown.
 */
import { useComments } from '../composer/comments/commentThreads.ts';

export function CommentsFailure() {
  const { failed, notices } = useComments();
  if (failed !== null)
    return (
      <span role="alert" data-comments-error title={failed} className="min-w-0 truncate text-failed">
        Comments could not be loaded. {failed}
      </span>
    );
  if (!notices.includes('torn-last-line')) return null;
  return (
    <span role="status" data-comments-notice className="min-w-0 truncate text-ink-3">
      The last comment was cut off and was skipped.
    </span>
  );
}
