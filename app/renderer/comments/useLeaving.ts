import { useEffect, useState } from 'react';
import type { CommentMark } from '../composer/comments/commentMarks.ts';

/** Milliseconds. */
const LEAVES = 180;

/** Marks that have gone from the list stay for a moment, so that the eye sees them go. */
export function useLeaving(marks: readonly CommentMark[]): CommentMark[] {
  const [shown, setShown] = useState<{ marks: readonly CommentMark[]; left: CommentMark[] }>({ marks, left: [] });
  const { left } = shown;
  if (shown.marks !== marks) {
    const keys = new Set(marks.map(({ key }) => key));
    const gone = [...left, ...shown.marks].filter(({ key }) => !keys.has(key));
    setShown({ marks, left: gone.map((mark) => ({ ...mark, leaving: true })) });
  }
  useEffect(() => {
    if (left.length === 0) return;
    const timer = setTimeout(() => setShown((now) => ({ ...now, left: [] })), LEAVES);
    return () => clearTimeout(timer);
  }, [left]);
  return [...marks, ...left];
}
