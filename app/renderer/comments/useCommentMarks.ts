/*
 * Turns the open film's comment threads and waiting rows into marks, and sees to it that addressed
 * ones drop out once their time is over.
 */
import { useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { draftOf } from '../composer/draft/draftStore.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { commentMarks, SETTLED_STAYS, type CommentMark } from '../composer/comments/commentMarks.ts';
import { useComments } from '../composer/comments/commentThreads.ts';

/** The comments of the open film that still ask for something, in its order. */
export function useCommentMarks(): CommentMark[] {
  const { path } = useFilm();
  const threads = useComments((comments) => comments.threads);
  const rows = useStore(draftOf(path), (draft) => draft.rows);
  const open = useComments((comments) => comments.open);
  // A moment in time: an addressed comment stays while its statusAt is later than this.
  const [left, setLeft] = useState(() => Date.now() - SETTLED_STAYS);

  useEffect(() => {
    const staying = threads.filter(({ status, statusAt }) => status === 'addressed' && statusAt > left);
    if (staying.length === 0) return;
    const first = Math.min(...staying.map(({ statusAt }) => statusAt));
    // Waits for the earliest one alone. Once left equals its statusAt, the strict comparison above
    // drops it, and the effect runs again for the next.
    const timer = setTimeout(() => setLeft(first), first + SETTLED_STAYS - Date.now());
    return () => clearTimeout(timer);
  }, [threads, left]);

  return useMemo(() => commentMarks(threads, rows, left, open), [threads, rows, left, open]);
}
