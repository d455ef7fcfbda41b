import type { Folder, Size } from '@vantora/studio-contracts/units.ts';
import { useMemo } from 'react';
import { useDecisions } from '../reviewActions.ts';
import { threadsOf, useReviews } from '../reviewFeed.ts';
import { type ReviewerMark, reviewerMarks } from './reviewerMarks.ts';

const none: ReviewerMark[] = [];

/** What reviewers have marked in the film; nothing while the person hides it. */
export function useReviewerMarks(project: Folder, film: Size): ReviewerMark[] {
  const feed = useReviews((reviews) => reviews.feed);
  const isHidden = useReviews(({ notesHidden }) => notesHidden[project] === true);
  const lingering = useDecisions((decisions) => decisions.lingering);
  return useMemo(
    () => (feed && !isHidden ? reviewerMarks(threadsOf(feed), film, feed.changedSince, dismissed(lingering)) : none),
    [feed, isHidden, film, lingering],
  );
}

const dismissed = (lingering: ReturnType<typeof useDecisions.getState>['lingering']) =>
  Object.fromEntries(Object.entries(lingering).filter(([, { as }]) => as === 'dismissed'));
