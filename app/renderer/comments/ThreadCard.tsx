import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { CommentStatus, CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import { useState, type KeyboardEvent } from 'react';
import { useStore } from 'zustand';
import { requestAgent } from '../composer/agents/agentChoice.ts';
import { draftOf } from '../composer/draft/draftStore.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { useFilm } from '../studio/FilmContext.ts';
import type { CommentMark } from './commentMarks.ts';
import { useComments } from './commentThreads.ts';
import { stillAddress } from './pointedStill.ts';
import { editCommentRow, removeRow } from './stageComment.ts';

const statusWords: Record<CommentStatus, string> = {
  open: 'Open',
  in_progress: 'The agent is on it',
  resolved: 'Resolved',
  addressed: 'Done',
  declined: 'Not done',
};

/** A comment with what became of it. One that still waits to be sent can be written anew. */
export function ThreadCard({ mark, onDone }: { mark: CommentMark; onDone: () => void }) {
  const { id: projectId, path } = useFilm();
  const thread = useComments(({ threads }) => threads.find(({ id }) => id === mark.threadId));
  const row = useStore(draftOf(path), ({ rows }) =>
    rows.find(({ comment, id }) => id === mark.key || (comment && comment.threadId === mark.threadId)),
  );
  const [failure, setFailure] = useState('');
  const picture = stillAddress(projectId, row?.still?.path ?? thread?.images?.[0] ?? '');
  const { number } = mark;

  async function act(work: () => Promise<unknown>) {
    setFailure('');
    try {
      await work();
      return true;
    } catch (problem) {
      setFailure(failureSentence(problem));
      return false;
    }
  }

  async function resolve({ id }: CommentThread) {
    if (!(await act(() => desktop.comments.setStatus(path, id, 'resolved')))) return;
    onDone();
    const { showNotice } = noticeChannel('agent');
    const reopen = () =>
      desktop.comments.reopen(path, id).catch((problem: unknown) => showNotice(failureSentence(problem), 'error'));
    showNotice(`#${number} resolved and off the bar`, 'info', { label: 'Undo', run: () => void reopen() });
  }

  const reply = (thread: CommentThread, body: string) =>
    act(() => {
      const { engine, pick } = requestAgent(path);
      return desktop.comments.post(path, { anchor: thread.anchor, body, replyTo: thread.id, engine, ...pick });
    });

  return (
    <div data-bar-thread={number} className="flex flex-col gap-2">
      <header className="flex items-center gap-2 text-ink-3">
        <b className="figures text-ink">#{number}</b>
        <span className="figures">{filmTime(mark.at)}</span>
        <span className="flex flex-1 items-center gap-1.5" data-thread-status>
          {mark.live && <LiveDiamond beats />}
          {row || !thread ? 'Sent with your next message' : statusWords[thread.status]}
        </span>
      </header>
      {picture && (
        <img alt="What you pointed at" src={picture} className="max-h-40 w-full rounded-clip object-contain" />
      )}
      {row ? (
        <Words
          label="Comment"
          action="Save"
          words={row.instruction}
          onSend={async (words) => {
            const isKept = await act(() => editCommentRow(path, row, words));
            if (isKept) onDone();
            return isKept;
          }}
        />
      ) : (
        <p className="text-read break-words whitespace-pre-wrap select-text">{mark.words || 'A drawing'}</p>
      )}
      {thread?.reply && <p className="text-tool break-words text-ink-2 select-text">{thread.reply}</p>}
      {!row && thread && thread.status !== 'in_progress' && (
        <Words label="Reply" action="Send" words="" onSend={(words) => reply(thread, words)} />
      )}
      {failure && (
        <p role="alert" className="text-tool text-failed">
          {failure}
        </p>
      )}
      {row ? (
        <TextButton
          className="self-start"
          onClick={() => {
            removeRow(path, row);
            onDone();
          }}
        >
          Remove
        </TextButton>
      ) : (
        thread &&
        thread.status !== 'in_progress' && (
          <TextButton className="self-start" onClick={() => void resolve(thread)}>
            Resolve
          </TextButton>
        )
      )}
    </div>
  );
}

interface WordsProps {
  label: string;
  action: string;
  words: string;
  /** False: it was refused, and the words stay. */
  onSend: (words: string) => Promise<boolean>;
}

function Words({ action, label, onSend, words }: WordsProps) {
  const [typed, setTyped] = useState(words);
  const [busy, setBusy] = useState(false);
  const isNew = typed.trim() !== '' && typed.trim() !== words;

  async function send() {
    if (!isNew || busy) return;
    setBusy(true);
    if ((await onSend(typed.trim())) && words === '') setTyped('');
    setBusy(false);
  }
  function press(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    void send();
  }

  return (
    <div className="flex flex-col items-end gap-1.5">
      <TextArea
        aria-label={label}
        placeholder={label === 'Reply' ? 'Reply to the agent' : 'Your comment'}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={press}
        // Whoever writes on goes on at the end.
        onFocus={({ currentTarget }) => currentTarget.setSelectionRange(typed.length, typed.length)}
        className="w-full"
      />
      {isNew && (
        <Button size="tool" kind="solid" busy={busy} onClick={() => void send()}>
          {action}
        </Button>
      )}
    </div>
  );
}
