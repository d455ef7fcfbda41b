/*
 * Offers what can be done with one reviewer's note and swaps these actions for a reply box while
 * an answer is being written. `NoteActions` holds only the replying flag; the decision shown is
 * worked out in `Decision` from the note's own fields, its review state and the short-lived
 * entries in `useDecisions`. The buttons call into `reviewActions`, and a failure comes back
 * through the same store, keyed by the note's id.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { ReplyBox } from './ReplyBox.tsx';
import { addToEdits, type DecidedFrom, dismiss, reopen, takeOut, undoDismiss, useDecisions } from './reviewActions.ts';
import { type ReviewThread, useReviewState } from './reviewFeed.ts';

export interface NoteActionsProps {
  project: Folder;
  thread: ReviewThread;
  /** The service does not answer: nothing can be decided now. */
  offline: boolean;
  canReply: boolean;
  /**
   * Handed on with each decision, so that the actions know from which place it was taken.
   */
  from: DecidedFrom;
}

/** What becomes of a reviewer's note: into the next request, away, or answered. */
export function NoteActions({ canReply, from, offline, project, thread }: NoteActionsProps) {
  const { root } = thread;
  const [isReplying, setReplying] = useState(false);
  const replyButton = useRef<HTMLButtonElement>(null);
  // Shown below the footer and the reply box alike, so a message stays in view when one replaces
  // the other.
  const failed = useDecisions((decisions) => decisions.failed[root.id]);

  function leaveReply() {
    // The Reply button is unmounted while the box is open. Flushing mounts it again and fills the
    // ref, without which the focus call would do nothing.
    flushSync(() => setReplying(false));
    replyButton.current?.focus();
  }
  return (
    <>
      {isReplying ? (
        <ReplyBox project={project} comment={root} onDone={leaveReply} />
      ) : (
        <footer className="mt-1 flex min-h-6 flex-wrap items-center gap-0.5 text-tool text-ink-3">
          {root.canResolve && !offline && <Decision project={project} thread={thread} from={from} />}
          {canReply && !root.deleted && (
            <Button
              ref={replyButton}
              size="tool"
              className="text-ink-2"
              disabled={offline}
              onClick={() => setReplying(true)}
            >
              Reply
            </Button>
          )}
          {root.canResolve && offline && 'Offline'}
        </footer>
      )}
      {failed && (
        <p role="alert" className="text-tool text-failed">
          {failed}
        </p>
      )}
    </>
  );
}

/** What the person may do with it: the first that applies. */
function Decision({ from, project, thread }: Pick<NoteActionsProps, 'from' | 'project' | 'thread'>) {
  const { root } = thread;
  const lingering = useDecisions((decisions) => decisions.lingering[root.id]);
  const state = useReviewState(project, thread);
  // Goes before the check for resolved notes: one dismissed just now would otherwise get Reopen in
  // place of Undo.
  if (lingering?.as === 'dismissed') {
    return (
      <span role="status" className="mr-2 flex items-center gap-2">
        Dismissed
        <TextButton onClick={() => void undoDismiss(project, root, from)}>Undo</TextButton>
      </span>
    );
  }
  if (state === 'staged') {
    return (
      <span className="mr-2 flex items-center gap-2">
        <Icon name="arrowLeft" size={13} /> In your edits
        <TextButton onClick={() => takeOut(project, root, from)}>Take out</TextButton>
      </span>
    );
  }
  // All four mean that the note is on its way; only 'working' makes the diamond beat, and the
  // other three read 'In line'.
  if (state === 'working' || state === 'asking' || state === 'queued' || state === 'waiting') {
    return (
      <span className="mr-2 flex items-center gap-2 text-ink-2">
        <LiveDiamond beats={state === 'working'} /> {state === 'working' ? 'Being worked on' : 'In line'}
      </span>
    );
  }
  // Once it is settled, the note itself says by whom.
  if (state === 'done' && root.status === 'resolved') return null;
  if (state === 'done') {
    return (
      <span className="mr-2 flex items-center gap-2">
        <Icon name="check" size={13} /> Done
      </span>
    );
  }
  // Forwarded, yet in none of the states above: there is nothing left to decide here.
  if (root.forwarded) return null;
  // An accepted note gets no Reopen. One whose dismissal was just undone falls through to the two
  // buttons below, even while its status still says 'resolved'.
  if (root.status === 'resolved' && root.resolution !== 'accepted' && lingering?.as !== 'undone') {
    return (
      <Button size="tool" onClick={() => void reopen(project, root, from)}>
        Reopen
      </Button>
    );
  }
  // The fragment adds no box, so both buttons are items of the footer's flex row. `order-1` moves
  // Dismiss behind Reply to the eye, giving Add to edits, Reply, Dismiss; the keyboard still
  // follows the order in the markup.
  return (
    <>
      <Button kind="line" size="tool" className="mr-1" onClick={() => addToEdits(project, thread, from)}>
        Add to edits
      </Button>
      <Button size="tool" className="order-1 text-ink-2" onClick={() => void dismiss(project, root, from)}>
        Dismiss
      </Button>
    </>
  );
}
