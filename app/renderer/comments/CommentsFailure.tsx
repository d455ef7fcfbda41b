import { useComments } from '../composer/comments/commentThreads.ts';

export function CommentsFailure() {
  const failed = useComments((comments) => comments.failed);
  if (failed === null) return null;
  return (
    <span role="alert" data-comments-error title={failed} className="min-w-0 truncate text-failed">
      Comments could not be loaded. {failed}
    </span>
  );
}
