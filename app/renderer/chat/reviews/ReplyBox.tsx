/*
 * Lets the person write and send an answer to one review comment. The words are kept in the
 * `useDecisions` store under the comment's id, not in the component, so they outlive the box; only
 * the sending flag is local. Enter and the send button both go through `send`, which calls
 * `onDone` after a success.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { SendButton } from '@vantora/kit/controls/SendButton.tsx';
import type { ReviewComment } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useRef, useState, type KeyboardEvent } from 'react';
import { reply, useDecisions, writeReply } from './reviewActions.ts';

interface ReplyBoxProps {
  project: Folder;
  comment: ReviewComment;
  /** It was sent, or the person goes elsewhere; what they have written stays for the next time. */
  onDone: () => void;
}

export function ReplyBox({ comment, onDone, project }: ReplyBoxProps) {
  const words = useDecisions(({ replies }) => replies[comment.id]?.words ?? '');
  const [isSending, setSending] = useState(false);
  const box = useRef<HTMLTextAreaElement>(null);

  async function send() {
    // Enter comes here without passing the button, so blank text and a second send during the
    // first are stopped here.
    if (!words.trim() || isSending) return;
    setSending(true);
    const isSent = await reply(project, comment);
    setSending(false);
    // After a failure the box stays open and takes the focus back, ready for another try.
    if (isSent) onDone();
    else box.current?.focus();
  }
  function press(event: KeyboardEvent) {
    if (event.key === 'Escape') {
      // The card around it stays open.
      event.stopPropagation();
      onDone();
    }
    // Shift+Enter is left to the textarea as a line break, and an Enter during composition only
    // confirms the characters of an input method. After Escape the function ends here too.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    // Without this the Enter that sends would also type a line break.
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
        aria-label={`Reply to ${comment.author}`}
        placeholder="Reply"
        maxLength={5000}
        readOnly={isSending}
        value={words}
        onChange={({ target }) => writeReply(comment.id, target.value)}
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
