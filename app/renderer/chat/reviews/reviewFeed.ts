/*
 * Keeps the review feed of the shown project in one shared store and works out from it which
 * comment threads still wait. useFollowReviews fills the store through followFeed and empties it
 * again on leaving, while threadsOf turns the flat comment list into roots with replies. The state
 * of a thread joins three sources: the comment's own revision and status, the comment ids staged
 * in the project's draft, and the last job in the run list that carried the comment.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ReviewComment, ReviewFeed } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { create, useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { onOtherAccount } from '../../account/sameAccount.ts';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { reviewCommentState } from '../../composer/staged/reviewProgress.ts';
import { useRuns } from '../../runs/runList.ts';

export interface ReviewThread {
  root: ReviewComment;
  replies: ReviewComment[];
  /** It was made on another video than the latest. */
  older: boolean;
}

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
  // Has a cleanup and nothing else: leaving a project puts the tab back, so the next one does not
  // open on the tab of the last.
  useEffect(() => () => useReviews.setState({ tab: 'zibbo' }), [project]);
  useEffect(() => {
    let stop = followFeed(project);
    // Another account means a fresh follow. `stop` is reassigned so that the cleanup below ends
    // the running follow, not the first one.
    const stopAccounts = onOtherAccount(() => {
      stop();
      stop = followFeed(project);
    });
    return () => {
      stopAccounts();
      stop();
    };
  }, [project]);
}

function followFeed(project: Folder): () => void {
  let stop: (() => void) | undefined;
  let over = false;
  // A feed with neither an address nor comments is stored as null. Once `over` is set nothing is
  // written, so a slow read cannot bring back the feed of a project that was left.
  const keep = (feed: ReviewFeed) =>
    !over && useReviews.setState({ feed: feed.reviewUrl || feed.comments.length > 0 ? feed : null });
  async function follow() {
    // `over` is asked again after the wait: if the follow ended meanwhile, its cleanup found no
    // `stop` to call, and a listener added now would stay.
    if ((await desktop.review.enabled()) !== true || over) return;
    let told: ReviewFeed | undefined;
    // The path by which changes name this project is known only from the answer to the read. Until
    // then the latest change waits in `told`.
    let own: Folder | undefined;
    // Other windows and tabs may show other projects.
    stop = desktop.reviewFeed.onChanged((feed) => {
      if (own === undefined) told = feed;
      else if (feed.project === own) keep(feed);
    });
    const read = await desktop.reviewFeed.read(project);
    own = read.project;
    // Listening began before the read, so a change may have come during it. If it is for this
    // project, it wins over the read.
    keep(told?.project === own ? told : read);
  }
  follow().catch((failure: unknown) => console.warn('[reviews]', failure));
  return () => {
    over = true;
    stop?.();
    useReviews.setState({ feed: null });
  };
}

export const isResolved = ({ root }: ReviewThread): boolean => root.status === 'resolved';

/**
 * A reply is found by the id of its root, so a reply to a reply would land in no thread. A root
 * without an origin never counts as older, and a null feed gives an empty list.
 */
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

/**
 * Goes by the map's insertion order: with two jobs for one comment, the one added later decides.
 */
const lastJobWith = (runs: ReadonlyMap<string, AgentJob>, id: string) =>
  [...runs.values()].findLast(({ sent }) => sent?.rows.some(({ review }) => review?.commentId === id));

const stateOf = ({ root }: ReviewThread, staged: ReadonlySet<string>, runs: ReadonlyMap<string, AgentJob>) => {
  const { id, revision, statusRevision } = root;
  const resolved = root.status === 'resolved';
  return reviewCommentState({ id, revision, statusRevision, resolved }, staged, lastJobWith(runs, id));
};

function useStagedReviews(project: Folder): ReadonlySet<string> {
  const rows = useStore(draftOf(project), (draft) => draft.rows);
  return new Set(rows.flatMap(({ review }) => review?.commentId ?? []));
}

/** How far an agent is with a reviewer's note. */
export function useReviewState(project: Folder, thread: ReviewThread) {
  const staged = useStagedReviews(project);
  return useRuns(({ runs }) => stateOf(thread, staged, runs));
}

/** Threads that wait for the person: open, and neither beside their words nor with an agent. */
export function useWaitingReviews(project: Folder): ReviewThread[] {
  const feed = useReviews((reviews) => reviews.feed);
  const staged = useStagedReviews(project);
  const open = threadsOf(feed).filter((thread) => !isResolved(thread));
  // The answers stand in the order of `open`, so [true, false] keeps the first of two threads. The
  // shallow comparison is needed because each call builds a new array; without it equal answers
  // would still count as a change.
  const waits = useRuns(
    useShallow(({ runs }) =>
      open.map((thread) => [undefined, 'failed', 'stopped'].includes(stateOf(thread, staged, runs))),
    ),
  );
  return open.filter((_, at) => waits[at]);
}
