/*
 * Shows one comment in one of three forms: a line of the next message that can be rewritten, a
 * thread whose text is being edited, or a thread to read and reply to. A row in the project's
 * draft takes precedence over the thread, and the thread's status decides whether reply, edit and
 * resolve are offered. Most actions run through `attempt`, which keeps the shared busy and failure
 * state, and `act` adds closing the card on success. Typed text goes into both React state and
 * `unsaved`, so it survives the card's unmounting until it is sent or dropped.
 */
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { CommentStatus } from '@vantora/studio-contracts/comments/commentThread.ts';
import { useRef, useState } from 'react';
import { useStore } from 'zustand';
import { requestAgent } from '../composer/agents/agentChoice.ts';
import { draftOf } from '../composer/draft/draftStore.ts';
import { hasWords } from '../composer/references/wordsAndTools.ts';
import { SmallComposer } from '../composer/SmallComposer.tsx';
import { isBrowserBridge } from '../frame/bridge/browserBridge.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { useFilm } from '../studio/FilmContext.ts';
import type { CommentMark } from '../composer/comments/commentMarks.ts';
import { reopenComment, useComments } from '../composer/comments/commentThreads.ts';
import { stillAddress } from '../composer/comments/pointedStill.ts';
import { editComment, editCommentRow, removeRow } from '../composer/comments/stageComment.ts';
import { ResolveFuse } from './ResolveFuse.tsx';

export const statusWords: Record<CommentStatus, string> = {
  open: 'Open',
  in_progress: 'The agent is on it',
  resolved: 'Resolved',
  addressed: 'Done',
  declined: 'Not done',
};

const notReopened = 'Could not reopen the comment.';
const notSaved = 'The comment could not be saved.';

/** By comment: a card closes with any press beside it, and what was typed into it is there again when it opens. */
const unsaved = new Map<string, string>();

/** A comment with what became of it. One that no agent has begun on can be written anew. */
export function ThreadCard({ mark, onDone }: { mark: CommentMark; onDone: () => void }) {
  const { id: projectId, path } = useFilm();
  const thread = useComments(({ threads }) => threads.find(({ id }) => id === mark.threadId));
  // A row belongs to this mark if its own id is the mark's key, or if it carries the mark's
  // thread.
  const row = useStore(draftOf(path), ({ rows }) =>
    rows.find(({ comment, id }) => id === mark.key || (comment && comment.threadId === mark.threadId)),
  );
  // Text left from an earlier opening wins over the row's saved instruction. This runs on mount
  // only, so a later change of `row` is handled below.
  const [typed, setTyped] = useState(() => unsaved.get(mark.key) ?? row?.instruction ?? '');
  // Taken up again, it is a line of the message while its card is open.
  const isRow = row !== undefined;
  const [wasRow, setWasRow] = useState(isRow);
  // The field serves as comment text for a row and as a reply for a thread, so its words must not
  // carry over when one becomes the other. Setting state during render makes React render again
  // before anything is shown, and `wasRow` has to change too or this would loop.
  if (isRow !== wasRow) {
    setWasRow(isRow);
    setTyped(row?.instruction ?? '');
  }
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState('');
  /** Its status when it was resolved here. */
  const before = useRef<CommentStatus>('open');
  // Until it is sent, the film behind the card shows the same.
  const picture = !row && stillAddress(projectId, thread?.images?.[0] ?? '');
  const { key, number } = mark;
  // Only an idle thread gets the reply field and the resolve control. A row is changed through its
  // composer, and a thread in progress can only be read.
  const isIdle = !row && thread !== undefined && thread.status !== 'in_progress';
  // Others' words stay theirs, and to what is over one replies.
  const canEdit = isIdle && thread.status === 'open' && !thread.received && !thread.external;
  // A second entry in `unsaved`, so that a half-written edit and a half-written reply to the same
  // comment don't overwrite each other.
  const editKey = `${key} edited`;
  // Undefined means that no edit is under way, while an empty string is an edit whose text was
  // cleared. An edit left in `unsaved` opens the card in editing again.
  const [edited, setEdited] = useState(() => unsaved.get(editKey));
  const isEdited = canEdit && edited !== undefined;

  function write(words: string) {
    unsaved.set(key, words);
    setTyped(words);
  }
  // Runs one request and answers whether it succeeded. A rejection doesn't reach the caller but
  // becomes the sentence shown in the card, with `otherwise` handed on for its wording.
  async function attempt(work: () => Promise<unknown>, otherwise: string): Promise<boolean> {
    setFailure('');
    setBusy(true);
    try {
      await work();
      return true;
    } catch (problem) {
      setFailure(failureSentence(problem, otherwise));
      return false;
    } finally {
      setBusy(false);
    }
  }
  // After a failure the card stays open with its text, so the person can try again. Only success
  // clears the stored text and closes the card.
  async function act(work: () => Promise<unknown>, otherwise: string) {
    if (!(await attempt(work, otherwise))) return;
    // Without this, words already sent would stand in the field when the card opens again.
    unsaved.delete(key);
    onDone();
  }
  function resolve() {
    // Has to be noted before the request, because the thread list can reload with the new status
    // while it runs.
    before.current = thread!.status;
    return attempt(() => desktop.comments.setStatus(path, thread!.id, 'resolved'), 'Could not resolve the comment.');
  }
  // What was settled before asks for nothing more.
  async function unresolve() {
    // A thread that was open goes back through `reopenComment`. Any other status is simply put
    // back: one that was `addressed` before it was resolved becomes `addressed` again.
    if (before.current === 'open') await reopenComment(path, thread!);
    else await desktop.comments.setStatus(path, thread!.id, before.current);
  }
  /** With its card the comment has left the film: the way back is in a notice now. */
  function offerUndo() {
    const { showNotice } = noticeChannel('agent');
    const run = (dismiss: () => void) => {
      dismiss();
      // The failure goes to a notice rather than through `attempt`, whose message would appear
      // only inside the card.
      unresolve().catch((problem: unknown) => showNotice(failureSentence(problem, notReopened), 'error'));
    };
    showNotice(`#${number} resolved and off the bar`, 'info', { label: 'Undo', run });
  }
  function reply() {
    // The reply is posted as a comment of its own, with the thread's anchor and `replyTo` linking
    // the two, for the agent that is chosen at the moment of sending.
    const { engine, pick } = requestAgent(path);
    return desktop.comments.post(path, {
      anchor: thread!.anchor,
      body: typed.trim(),
      replyTo: thread!.id,
      engine,
      ...pick,
    });
  }

  return (
    <div data-bar-thread={number} data-closes-on-escape="anywhere" data-private className="flex flex-col gap-1.5">
      <header className="flex items-center gap-2 pl-1.5 text-ink-3">
        <b className="figures text-ink">#{number}</b>
        <span className="figures">{filmTime(mark.at)}</span>
        <span className="flex min-w-0 flex-1 items-center gap-1.5 truncate" data-thread-status>
          {mark.status === 'in_progress' && <LiveDiamond beats />}
          {row || !thread ? 'Goes with your next message' : statusWords[thread.status]}
        </span>
        <IconButton size="tool" label="Close" hint={false} onClick={onDone}>
          <Icon name="close" size={13} />
        </IconButton>
      </header>
      {picture && (
        <img alt="What you pointed at" src={picture} className="ml-1.5 h-[72px] self-start rounded-clip bg-chosen" />
      )}
      {row ? (
        <SmallComposer
          autoFocus
          label="Comment"
          placeholder="Your comment"
          value={typed}
          onChange={write}
          action="Save"
          canSend={hasWords(typed) && typed.trim() !== row.instruction}
          busy={busy}
          onSend={() => void act(() => editCommentRow(path, row, typed.trim()), notSaved)}
        />
      ) : isEdited ? (
        <SmallComposer
          autoFocus
          label="Comment"
          placeholder="Your comment"
          value={edited}
          onChange={(words) => {
            unsaved.set(editKey, words);
            setEdited(words);
          }}
          action="Save"
          canSend={hasWords(edited) && edited.trim() !== thread.body}
          busy={busy}
          onSend={() =>
            void act(async () => {
              // The stored edit is dropped only after the save has gone through, as a throw here
              // skips the next line. `act` clears the entry under `key` alone, so this one must be
              // removed separately.
              await editComment(path, thread.id, edited.trim());
              unsaved.delete(editKey);
            }, notSaved)
          }
        />
      ) : (
        <p className="px-1.5 text-read break-words whitespace-pre-wrap select-text">
          {(thread?.body ?? mark.words) || 'A drawing'}
        </p>
      )}
      {thread?.reply && (
        <p
          data-thread-reply
          className="rounded-control bg-sunk px-2 py-1.5 break-words whitespace-pre-wrap text-ink-2 select-text"
        >
          {thread.reply}
        </p>
      )}
      {thread?.followUps.map(({ at, body, received }) => (
        <p key={at} data-follow-up className="px-1.5 break-words whitespace-pre-wrap select-text">
          <b className="font-medium">{received ? 'The sender' : 'You'}: </b>
          {body}
        </p>
      ))}
      {isIdle && !isEdited && (
        <Field
          autoFocus
          aria-label="Reply"
          placeholder={isBrowserBridge() ? 'Reply to your agent' : 'Reply to Zibbo'}
          autoComplete="off"
          value={typed}
          busy={busy}
          onChange={({ target }) => write(target.value)}
          onKeyDown={(event) => {
            // Enter while an input method is composing confirms a candidate and must not send.
            // Blank text is ignored, and so is a second Enter while a request is running.
            const isSent = event.key === 'Enter' && !event.nativeEvent.isComposing && typed.trim() && !busy;
            if (isSent) void act(reply, 'The reply could not be sent.');
          }}
        />
      )}
      {failure && (
        <p role="alert" className="px-1.5 text-failed">
          {failure}
        </p>
      )}
      <div className="flex gap-3 px-1.5 pb-0.5 empty:hidden">
        {row && <TextButton onClick={() => void act(async () => removeRow(path, row), '')}>Remove</TextButton>}
        {canEdit && !isEdited && <TextButton onClick={() => setEdited(thread.body)}>Edit</TextButton>}
        {isEdited && (
          <TextButton
            onClick={() => {
              // Both are needed: the state closes the composer now, and the stored entry would
              // bring the edit back at the next opening.
              unsaved.delete(editKey);
              setEdited(undefined);
            }}
          >
            Cancel
          </TextButton>
        )}
        {isIdle && (
          <ResolveFuse
            isResolved={thread.status === 'resolved'}
            onResolve={resolve}
            onUndo={() => attempt(unresolve, notReopened)}
            onLeft={offerUndo}
            onReopen={
              thread.status === 'open' ? undefined : () => void act(() => reopenComment(path, thread), notReopened)
            }
          />
        )}
      </div>
    </div>
  );
}
