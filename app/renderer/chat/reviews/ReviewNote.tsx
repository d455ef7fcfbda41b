import { Button } from '@vantora/kit/controls/Button.tsx';
import { SendButton } from '@vantora/kit/controls/SendButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import { shortTime } from '@vantora/studio-contracts/runs/shortTime.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useRef, useState, type KeyboardEvent } from 'react';
import { PersonFace } from '../../account/Face.tsx';
import { timeOf } from '../../composer/comments/commentRows.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { addToEdits, dismiss, reopen, reply, takeOut, useDecisions } from './reviewActions.ts';
import { type ReviewThread, useReviews, useReviewState } from './reviewFeed.ts';
import { SavedFrame } from './SavedFrame.tsx';

interface ReviewNoteProps {
  project: Folder;
  thread: ReviewThread;
  /** The service does not answer: nothing can be decided now. */
  offline: boolean;
  canReply: boolean;
}

/** What somebody has said on the review page, and what becomes of it here. */
export function ReviewNote({ canReply, offline, project, thread }: ReviewNoteProps) {
  const { older, replies, root } = thread;
  const film = useFilm();
  const [isReplying, setReplying] = useState(false);
  const failed = useDecisions((decisions) => decisions.failed[root.id]);
  const hasChanged = useReviews(
    ({ feed }) => older || feed?.changedSince.includes(root.origin?.versionId ?? '') === true,
  );
  const moment = root.anchor ? timeOf(root.anchor) : undefined;

  function show() {
    film.show(null);
    film.player.pause();
    film.player.seek(moment!);
  }
  return (
    <article data-review-thread={root.id} className="flex gap-2.5 py-1.5 text-read">
      <PersonFace name={root.author} size="row" />
      <div className="min-w-0 flex-1">
        <header className="flex h-6 items-center gap-1.5">
          <b className="truncate font-strong">{root.author}</b>
          <span className="flex-none text-tool text-ink-3">
            {root.authorRole === 'owner' && 'Owner · '}
            {timeWords(root.createdAt)}
          </span>
          <span className="flex-1" />
          {moment !== undefined && <TimeChip seconds={moment} onSeek={show} />}
        </header>
        <p data-private className="wrap-anywhere whitespace-pre-wrap">
          {root.deleted ? 'This note was deleted.' : root.body}
        </p>
        {hasChanged && <SavedFrame project={project} comment={root} />}
        {replies.map(({ author, body, id }) => (
          <p key={id} data-private className="mt-1.5 wrap-anywhere whitespace-pre-wrap text-ink-2">
            <b className="font-strong">{author}</b> {body}
          </p>
        ))}
        {isReplying ? (
          <ReplyBox project={project} thread={thread} onDone={() => setReplying(false)} />
        ) : (
          <footer className="mt-1 flex min-h-6 flex-wrap items-center gap-0.5 text-tool text-ink-3">
            {root.canResolve && !offline && <Decision project={project} thread={thread} />}
            {canReply && !root.deleted && (
              <Button size="tool" className="text-ink-2" disabled={offline} onClick={() => setReplying(true)}>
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
      </div>
    </article>
  );
}

const timeWords = (time: string) => shortTime(Date.parse(time), Date.now());

/** What the person may do with it: the first that applies. */
function Decision({ project, thread }: Pick<ReviewNoteProps, 'project' | 'thread'>) {
  const { root } = thread;
  const lingering = useDecisions((decisions) => decisions.lingering[root.id]);
  const state = useReviewState(project, thread);
  if (lingering?.as === 'dismissed') {
    return (
      <span role="status" className="mr-2 flex items-center gap-2">
        Dismissed
        <TextButton
          disabled={lingering.statusRevision === null}
          onClick={() => void reopen(project, root, lingering.statusRevision)}
        >
          Undo
        </TextButton>
      </span>
    );
  }
  if (state === 'staged') {
    return (
      <span className="mr-2 flex items-center gap-2">
        <Icon name="arrowLeft" size={13} /> In your edits
        <TextButton onClick={() => takeOut(project, root)}>Take out</TextButton>
      </span>
    );
  }
  if (state === 'working' || state === 'asking' || state === 'queued' || state === 'waiting') {
    return (
      <span className="mr-2 flex items-center gap-2 text-ink-2">
        <LiveDiamond beats={state === 'working'} /> {state === 'working' ? 'Being worked on' : 'In line'}
      </span>
    );
  }
  if (state === 'done') {
    return (
      <span className="mr-2 flex items-center gap-2">
        <Icon name="check" size={13} /> Done
      </span>
    );
  }
  if (root.forwarded) return null;
  if (root.status === 'resolved' && root.resolution !== 'accepted' && lingering?.as !== 'undone') {
    return (
      <Button size="tool" onClick={() => void reopen(project, root, root.statusRevision)}>
        Reopen
      </Button>
    );
  }
  return (
    <>
      <Button kind="line" size="tool" className="mr-1" onClick={() => addToEdits(project, thread)}>
        Add to edits
      </Button>
      <Button size="tool" className="order-1 text-ink-2" onClick={() => void dismiss(project, root)}>
        Dismiss
      </Button>
    </>
  );
}

function ReplyBox({
  onDone,
  project,
  thread: { root },
}: Pick<ReviewNoteProps, 'project' | 'thread'> & { onDone: () => void }) {
  const [words, setWords] = useState('');
  const [isSending, setSending] = useState(false);
  const last = useRef({ words: '', operation: '' });
  const box = useRef<HTMLTextAreaElement>(null);

  async function send() {
    if (!words.trim() || isSending) return;
    setSending(true);
    // The same words that are sent once more are one reply; others are a new one.
    if (last.current.words !== words) last.current = { words, operation: crypto.randomUUID() };
    const isSent = await reply(project, root, words, last.current.operation);
    setSending(false);
    if (isSent) onDone();
    else box.current?.focus();
  }
  function press(event: KeyboardEvent) {
    if (event.key === 'Escape') onDone();
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    void send();
  }
  return (
    <div className="mt-1.5 rounded-panel bg-field px-2.5 py-2 inset-ring inset-ring-line-strong">
      <textarea
        ref={box}
        autoFocus
        rows={1}
        data-private
        aria-label={`Reply to ${root.author}`}
        placeholder="Reply"
        maxLength={5000}
        value={words}
        onChange={(event) => setWords(event.target.value)}
        onKeyDown={press}
        className="field-sizing-content max-h-40 w-full resize-none bg-transparent outline-none placeholder:text-ink-3"
      />
      <span className="mt-1.5 flex items-center justify-end gap-1">
        <Button size="tool" onClick={onDone}>
          Cancel
        </Button>
        <SendButton label="Send the reply" empty={!words.trim()} sending={isSending} onSubmit={() => void send()} />
      </span>
    </div>
  );
}
