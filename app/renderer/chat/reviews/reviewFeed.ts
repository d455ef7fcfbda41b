import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ReviewFeed } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { create, useStore } from 'zustand';
import type { ReviewThread } from '../../frame/hosts/hosts.ts';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { neighbour } from '../../composer/neighbours.ts';
import { reviewCommentState } from '../../composer/staged/reviewProgress.ts';
import { useRuns } from '../../runs/runList.ts';

interface Reviews {
  /** What reviewers say of the project on the screen, once it is shared. */
  feed: ReviewFeed | null;
  tab: 'zibbo' | 'comments';
  /** Projects, by their real path, whose preview does not show the reviewers' marks. */
  notesHidden: Record<Folder, boolean>;
}

export const useReviews = create<Reviews>(() => ({ feed: null, tab: 'zibbo', notesHidden: {} }));

/** Keeps the reviewers' comments on a project true while it is shown. */
export function useFollowReviews(project: Folder): void {
  useEffect(() => () => useReviews.setState({ tab: 'zibbo' }), [project]);
  useEffect(() => {
    if (!neighbour('reviews')) return;
    let stop: (() => void) | undefined;
    let over = false;
    const keep = (feed: ReviewFeed) =>
      !over && useReviews.setState({ feed: feed.reviewUrl || feed.comments.length > 0 ? feed : null });
    async function follow() {
      if ((await desktop.review.enabled()) !== true || over) return;
      let told: ReviewFeed | undefined;
      let own: Folder | undefined;
      // Other windows and tabs may show other projects.
      stop = desktop.reviewFeed.onChanged((feed) => {
        if (own === undefined) told = feed;
        else if (feed.project === own) keep(feed);
      });
      const read = await desktop.reviewFeed.read(project);
      own = read.project;
      keep(told?.project === own ? told : read);
    }
    follow().catch((failure: unknown) => console.warn('[reviews]', failure));
    return () => {
      over = true;
      stop?.();
      useReviews.setState({ feed: null });
    };
  }, [project]);
}

export const isResolved = ({ root }: ReviewThread): boolean => root.status === 'resolved';

export function threadsOf(feed: ReviewFeed | null): ReviewThread[] {
  const { comments = [], latestVersionId } = feed ?? {};
  return comments
    .filter(({ parentId }) => !parentId)
    .map((root) => ({
      root,
      replies: comments.filter(({ parentId }) => parentId === root.id),
      older: root.origin !== null && root.origin.versionId !== latestVersionId,
    }));
}

/** Threads that wait for the person: open, and neither beside their words nor with an agent. */
export function useWaitingReviews(project: Folder): number {
  const open = threadsOf(useReviews(({ feed }) => feed)).filter((thread) => !isResolved(thread));
  const rows = useStore(draftOf(project), (draft) => draft.rows);
  const staged = new Set(rows.flatMap(({ review }) => review?.commentId ?? []));
  return useRuns(({ runs }) => {
    const jobOf = (id: string) =>
      [...runs.values()].findLast(({ sent }: AgentJob) => sent?.rows.some(({ review }) => review?.commentId === id));
    return open.filter(({ root: { id, revision, statusRevision } }) => {
      const state = reviewCommentState({ id, revision, statusRevision, resolved: false }, staged, jobOf(id));
      return state === undefined || state === 'failed' || state === 'stopped';
    }).length;
  });
}
