/*
 * Lists reviewers' threads and the person's own comments together, split into open and resolved by
 * one local switch. Reviewers' threads come from the `feed` prop, own ones from the comments
 * store, and decisions just taken from `useDecisions`, which can hold a thread in the open list a
 * little longer. The state of the feed governs what stands around the list: the status line, the
 * note about versions, the button that adds everything, and whether an empty list may say so yet.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { shortTime } from '@vantora/studio-contracts/runs/shortTime.ts';
import type { ReviewFeed } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useComments } from '../../composer/comments/commentThreads.ts';
import { copyText } from '../../frame/copyText.ts';
import { usePress } from '../usePress.ts';
import { isSettled, OwnComment } from './OwnComments.tsx';
import { ReviewerNotesSwitch } from './ReviewerNotes.tsx';
import { addAllToEdits, useDecisions } from './reviewActions.ts';
import { isResolved, type ReviewThread, threadsOf, useWaitingReviews } from './reviewFeed.ts';
import { ReviewNote } from './ReviewNote.tsx';

const lists = [
  { value: 'open', label: 'Open' },
  { value: 'resolved', label: 'Resolved' },
] as const;

/** The person's own comments on the film, and once it is shared (`feed`) what reviewers have said on its page. */
export function CommentsPanel({ feed, project }: { feed: ReviewFeed | null; project: Folder }) {
  const [list, setList] = useState<'open' | 'resolved'>('open');
  // Comparing two booleans serves both lists: settled threads pass under 'resolved', the others
  // under 'open'. The filter runs outside the selector, which thus returns the stored array and
  // not a new one at each call.
  const own = useComments(({ threads }) => threads).filter((thread) => isSettled(thread) === (list === 'resolved'));
  // What was just dismissed stays for a moment where it was.
  const lingering = useDecisions((decisions) => decisions.lingering);
  // A thread counts as resolved here only once its id has left `lingering`, whatever the entry
  // says. One dismissed a moment ago gives false, so it passes under 'open' and is kept out of
  // 'resolved' until then.
  const isShown = (thread: ReviewThread) =>
    (isResolved(thread) && !(thread.root.id in lingering)) === (list === 'resolved');
  // The rows below use `feed!`, which holds only as long as a null feed yields no threads.
  const threads = threadsOf(feed).filter(isShown);
  // Notes the person may not decide, or that were already forwarded, are left out, so the number
  // on the button is the number of notes handed to `addAllToEdits`. The button needs at least two;
  // a single note has its own.
  const addable = useWaitingReviews(project).filter(({ root }) => root.canResolve && !root.forwarded);
  // Before the first sync an empty list proves nothing, so the empty text is held back. A feed
  // that loads again after a sync has `syncedAt` and may show it.
  const isUnread = feed?.state === 'loading' && !feed.syncedAt;
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-2 px-4 pt-1 text-tool">
      {feed && <ReviewFeedStatus feed={feed} project={project} />}
      <div className="flex items-center justify-between gap-1.5">
        <Segmented label="Which comments" value={list} options={lists} onChange={setList} />
        {feed && <ReviewerNotesSwitch project={project} />}
      </div>
      {feed?.state === 'ready' && <ReviewVersionNote feed={feed} />}
      {feed?.state === 'ready' && list === 'open' && addable.length > 1 && (
        <Button
          size="tool"
          className="-ml-2.5 self-start"
          onClick={() => addAllToEdits(project, addable, 'reviews_tab')}
        >
          Add all {addable.length} to edits
        </Button>
      )}
      {threads.length + own.length > 0 ? (
        <ol className="-mx-4 flex min-h-0 flex-col gap-1.5 overflow-y-auto px-4 py-1">
          {threads.map((thread) => (
            <li key={thread.root.id}>
              <ReviewNote
                project={project}
                thread={thread}
                offline={feed!.state !== 'ready'}
                canReply={feed!.canComment}
              />
            </li>
          ))}
          {own.map((thread) => (
            <li key={thread.id}>
              <OwnComment thread={thread} />
            </li>
          ))}
        </ol>
      ) : (
        !isUnread && <NoComments list={list} isShared={feed !== null} />
      )}
    </div>
  );
}

function NoComments({ isShared, list }: { list: 'open' | 'resolved'; isShared: boolean }) {
  // Asked first, because this text holds for shared and unshared films alike.
  if (list === 'resolved') return <EmptyPlace title="Nothing resolved or dismissed yet" />;
  if (!isShared)
    return <EmptyPlace title="No open comments">Point at the picture to say what should change there.</EmptyPlace>;
  return (
    <EmptyPlace title="No comments yet">Share the link and comments appear here as reviewers post them.</EmptyPlace>
  );
}

function ReviewVersionNote({ feed }: { feed: ReviewFeed }) {
  // With a version on the page, `some` gives either the sentence or false, and false renders
  // nothing. One unresolved thread on an older version is enough; resolved ones do not count.
  const note = feed.latestVersionId
    ? threadsOf(feed).some((thread) => thread.older && !isResolved(thread)) &&
      'Some comments are on older videos. Their saved frames show what the reviewer saw.'
    : 'No video on the review page yet. Add a version from Share; saved frames show what reviewers saw.';
  return note && <p className="text-ink-2">{note}</p>;
}

const readAt = (time: number) => shortTime(time, Date.now());

/**
 * The time decides before the state does: without a `syncedAt` the line says it is loading, even
 * if the state is 'ready'. With one, 'ready' reads as up to date and any other state as
 * reconnecting, along with the time of the last sync.
 */
function ReviewFeedStatus({ feed: { reviewUrl, state, syncedAt }, project }: { feed: ReviewFeed; project: Folder }) {
  // Set only when `copyText` reports success, so a failed copy leaves the label as it was. Nothing
  // sets it back while the line is mounted.
  const [copied, setCopied] = useState(false);
  const { busy, press } = usePress();
  const time = syncedAt && readAt(syncedAt);
  return (
    <div className="-mr-1.5 flex min-h-control items-center gap-1.5 text-ink-3">
      <i className={`size-1.5 flex-none rounded-full ${state === 'ready' ? 'bg-accent-ink' : 'bg-ink-off'}`} />
      <span role="status" className="figures min-w-0 flex-1">
        {time
          ? state === 'ready'
            ? `Up to date · ${time}`
            : `Reconnecting… · last updated ${time}`
          : 'Loading comments…'}
      </span>
      {reviewUrl && (
        <Button size="tool" onClick={() => void copyText(reviewUrl).then((isCopied) => isCopied && setCopied(true))}>
          {copied ? 'Link copied' : 'Copy link'}
        </Button>
      )}
      <IconButton
        size="tool"
        label="Read comments now"
        busy={busy}
        onClick={() => press(() => desktop.reviewFeed.refresh(project))}
      >
        <Icon name="rerun" size={14} />
      </IconButton>
    </div>
  );
}
