import { Button } from '@vantora/kit/controls/Button.tsx';
import { SendButton } from '@vantora/kit/controls/SendButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useRef, useState, type KeyboardEvent } from 'react';
import { addToEdits, type DecidedFrom, dismiss, reopen, reply, takeOut, useDecisions } from './reviewActions.ts';
import { type ReviewThread, useReviewState } from './reviewFeed.ts';

export interface NoteActionsProps {
  project: Folder;
  thread: ReviewThread;
  /** The service does not answer: nothing can be decided now. */
  offline: boolean;
  canReply: boolean;
  from: DecidedFrom;
}

/** What becomes of a reviewer's note: into the next request, away, or answered. */
export function NoteActions({ canReply, from, offline, project, thread }: NoteActionsProps) {
  const { root } = thread;
  const [isReplying, setReplying] = useState(false);
  const failed = useDecisions((decisions) => decisions.failed[root.id]);
  return (
    <>
      {isReplying ? (
        <ReplyBox project={project} thread={thread} onDone={() => setReplying(false)} />
      ) : (
        <footer className="mt-1 flex min-h-6 flex-wrap items-center gap-0.5 text-tool text-ink-3">
          {root.canResolve && !offline && <Decision project={project} thread={thread} from={from} />}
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
    </>
  );
}

/** What the person may do with it: the first that applies. */
function Decision({ from, project, thread }: Pick<NoteActionsProps, 'from' | 'project' | 'thread'>) {
  const { root } = thread;
  const lingering = useDecisions((decisions) => decisions.lingering[root.id]);
  const state = useReviewState(project, thread);
  if (lingering?.as === 'dismissed') {
    return (
      <span role="status" className="mr-2 flex items-center gap-2">
        Dismissed
        <TextButton
          disabled={lingering.statusRevision === null}
          onClick={() => void reopen(project, root, lingering.statusRevision, from)}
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
        <TextButton onClick={() => takeOut(project, root, from)}>Take out</TextButton>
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
      <Button size="tool" onClick={() => void reopen(project, root, root.statusRevision, from)}>
        Reopen
      </Button>
    );
  }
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

function ReplyBox({
  onDone,
  project,
  thread: { root },
}: Pick<NoteActionsProps, 'project' | 'thread'> & { onDone: () => void }) {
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
