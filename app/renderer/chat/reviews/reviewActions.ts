import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { ReviewComment, ThreadResult } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { timeOf } from '../../composer/comments/commentRows.ts';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { track } from '../../frame/reports.ts';
import type { ReviewThread } from './reviewFeed.ts';

const lingerMs = 5000;

interface Lingering {
  as: 'dismissed' | 'undone';
  /** What the service says to the dismissal. */
  decision: Promise<ThreadResult>;
}

interface Decisions {
  /** Just dismissed, and for a moment to be taken back; or taken back. */
  lingering: Record<string, Lingering>;
  /** Why the last decision or reply came to nothing. */
  failed: Record<string, string>;
  /** Begun, and not yet sent. The same words that are sent once more are one reply (`operation`); others are a new one. */
  replies: Record<string, { words: string; operation: string }>;
}

export const useDecisions = create<Decisions>(() => ({ lingering: {}, failed: {}, replies: {} }));

const without = <Value>(all: Record<string, Value>, id: string) =>
  Object.fromEntries(Object.entries(all).filter(([key]) => key !== id));

function linger(id: string, how: Lingering): Lingering {
  useDecisions.setState(({ lingering }) => ({ lingering: { ...lingering, [id]: how } }));
  return how;
}

const forget = (id: string) => useDecisions.setState(({ lingering }) => ({ lingering: without(lingering, id) }));

/** `isDone`: the feed tells of it in a moment; until then the note stays as the person has left it. */
function settle(id: string, how: Lingering, isDone: boolean): void {
  const end = () => useDecisions.getState().lingering[id] === how && forget(id);
  if (isDone) setTimeout(end, lingerMs);
  else end();
}

const failureWords: Record<Exclude<ThreadResult, { ok: true }>['reason'], string> = {
  denied: 'This account can’t decide on these notes.',
  gone: 'This note is gone.',
  offline: 'The review page can’t be reached. Try again.',
  'signed-out': 'Sign in, then try again.',
  forwarded: 'This note was handed on, so nothing can be decided here.',
  conflict: 'Somebody else has decided on this note meanwhile.',
  failed: 'That didn’t work. Try again.',
};

/** Answers whether it came to something; why not stands with the note. */
async function told(id: string, asking: Promise<ThreadResult>): Promise<ThreadResult> {
  useDecisions.setState(({ failed }) => ({ failed: without(failed, id) }));
  const result = await asking.catch((): ThreadResult => ({ ok: false, reason: 'failed' }));
  if (!result.ok) useDecisions.setState(({ failed }) => ({ failed: { ...failed, [id]: failureWords[result.reason] } }));
  return result;
}

/** In the list of comments, or on the card of a mark on the picture. */
export type DecidedFrom = 'reviews_tab' | 'preview_card';

const note = (action: string, { analyticsRef = '' }: ReviewComment, from: DecidedFrom) =>
  track(`review_decided:${action}:card:1:${analyticsRef}:${from}`);

/** Puts a reviewer's note among the lines of the next request. */
export function addToEdits(project: Folder, thread: ReviewThread, from: DecidedFrom): void {
  note('add_to_edits', thread.root, from);
  stage(project, thread);
}

export function addAllToEdits(project: Folder, threads: readonly ReviewThread[], from: DecidedFrom): void {
  track(`review_decided:add_to_edits:accept_all:${countWords(threads.length)}::${from}`);
  for (const thread of threads) stage(project, thread);
}

/** A count as reports tell it. */
export const countWords = (count: number): string =>
  count > 20 ? '21+' : count > 5 ? '6-20' : count > 1 ? '2-5' : '1';

function stage(project: Folder, { older, root: comment }: ReviewThread): void {
  const { author, body, framePath, id: commentId, revision, statusRevision } = comment;
  // In a film that has changed since it would point elsewhere, and a time on the storyboard is none of the film's.
  const moment = comment.anchor && !older && !comment.boardTarget ? timeOf(comment.anchor) : undefined;
  const row: EditRow = {
    id: crypto.randomUUID(),
    label: `${author}’s note`,
    instruction: body,
    target: null,
    ...(moment !== undefined && { moment }),
    review: {
      ...{ commentId, revision },
      ...(statusRevision !== null && { statusRevision }),
      ...(framePath && { framePath }),
    },
  };
  const [hasFrame, isOlder] = [comment.hasFrame, older].map((is) => (is ? 'yes' : 'no'));
  track(`review_comment_staged:${comment.anchor?.kind ?? 'none'}:${hasFrame}:${isOlder}`);
  forget(commentId);
  draftOf(project).setState(({ rows }) => ({
    rows: rows.some(({ review }) => review?.commentId === commentId) ? rows : [...rows, row],
  }));
}

export function takeOut(project: Folder, { analyticsRef = '', id }: ReviewComment, from: DecidedFrom): void {
  track(`review_unstaged:take_out:${analyticsRef}:${from}`);
  draftOf(project).setState(({ rows }) => ({ rows: rows.filter(({ review }) => review?.commentId !== id) }));
}

/** Gone at once, with a few seconds to take it back. */
export async function dismiss(project: Folder, comment: ReviewComment, from: DecidedFrom): Promise<void> {
  const { id, statusRevision } = comment;
  note('dismiss', comment, from);
  const decision = told(id, desktop.reviewFeed.decide(project, id, 'dismiss', statusRevision ?? 0));
  const dismissed = linger(id, { as: 'dismissed', decision });
  settle(id, dismissed, (await decision).ok);
}

/** Also while the service has not yet heard of what is taken back. */
export async function undoDismiss(project: Folder, comment: ReviewComment, from: DecidedFrom): Promise<void> {
  const { id } = comment;
  const dismissed = useDecisions.getState().lingering[id];
  if (!dismissed) return;
  note('undo_dismiss', comment, from);
  const undone = linger(id, { ...dismissed, as: 'undone' });
  const decision = await dismissed.decision;
  const revision = decision.ok ? (decision.statusRevision ?? 0) : undefined;
  const isReopened =
    revision !== undefined && (await told(id, desktop.reviewFeed.decide(project, id, 'reopen', revision))).ok;
  settle(id, undone, isReopened);
}

export async function reopen(project: Folder, comment: ReviewComment, from: DecidedFrom): Promise<void> {
  const { id, statusRevision } = comment;
  note('reopen', comment, from);
  await told(id, desktop.reviewFeed.decide(project, id, 'reopen', statusRevision ?? 0));
}

export const writeReply = (id: string, words: string) =>
  useDecisions.setState(({ replies }) => ({
    replies: { ...replies, [id]: { words, operation: crypto.randomUUID() } },
  }));

/** Answers whether it was sent. */
export async function reply(project: Folder, { id }: ReviewComment): Promise<boolean> {
  const { operation, words } = useDecisions.getState().replies[id]!;
  const { ok } = await told(id, desktop.reviewFeed.reply(project, id, words, operation));
  if (ok) useDecisions.setState(({ replies }) => ({ replies: without(replies, id) }));
  return ok;
}
