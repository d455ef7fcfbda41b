import type { Folder, Size } from '@vantora/studio-contracts/units.ts';
import { useMemo } from 'react';
import { useDecisions } from '../reviewActions.ts';
import { isResolved, type ReviewThread, threadsOf, useReviews } from '../reviewFeed.ts';
import { useOpenMarks } from './markStore.ts';
import { type ReviewerMark, reviewerMarks } from './reviewerMarks.ts';

const none: ReviewerMark[] = [];

/** What reviewers have marked in the film, or on one picture of its storyboard; nothing while the person hides it. */
export function useReviewerMarks(project: Folder, film: Size, frame = 0): ReviewerMark[] {
  const feed = useReviews((reviews) => reviews.feed);
  const isHidden = useReviews(({ notesHidden }) => notesHidden[project] === true);
  const lingering = useDecisions((decisions) => decisions.lingering);
  const open = useOpenMarks((marks) => marks.open?.id);
  return useMemo(() => {
    // What is dismissed on its card can be taken back there.
    const isOver = (thread: ReviewThread) => {
      const { as } = lingering[thread.root.id] ?? {};
      return as === undefined ? isResolved(thread) : as === 'dismissed' && thread.root.id !== open;
    };
    const { changedSince = [] } = feed ?? {};
    return feed && !isHidden ? reviewerMarks(threadsOf(feed), film, { changedSince, isOver, frame }) : none;
  }, [feed, frame, isHidden, film, lingering, open]);
}
