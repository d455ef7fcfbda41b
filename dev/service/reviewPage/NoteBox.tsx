/*
 * A text box that sends its words as a note. Enter and the Send button both go through `send`,
 * which keeps one id until the note has arrived, so that a repeat after a failure is still the
 * same note. The words and the progress live here, while the pen's state and what follows a cancel
 * belong to the parent.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useRef, useState, type KeyboardEvent } from 'react';

interface NoteBoxProps {
  label: string;
  placeholder?: string | undefined;
  /** The pen; absent where there is no picture to draw on. */
  pen?: { on: boolean; toggle: () => void } | undefined;
  /** Fails when nothing was sent; the words stay then. The same id is one note, however often it is sent. */
  onSend: (words: string, id: string) => Promise<void>;
  onCancel?: (() => void) | undefined;
  onFocus?: (() => void) | undefined;
  autoFocus?: boolean | undefined;
}

/** Where a reviewer writes. Enter sends, Escape leaves. */
export function NoteBox({ autoFocus, label, onCancel, onFocus, onSend, pen, placeholder }: NoteBoxProps) {
  const [words, setWords] = useState('');
  const [state, setState] = useState<'idle' | 'sending' | 'failed'>('idle');
  // Kept in a ref so that it survives renders and failed attempts; the ids made at later renders
  // are thrown away.
  const id = useRef(newId());
  // With `onCancel` the buttons are always there; without it they come with the first character
  // and go when the box is empty again.
  const isOpen = onCancel !== undefined || words !== '';

  async function send() {
    // Enter gets here even while the button is disabled, so blank words and a second send during
    // the first are stopped here.
    if (!words.trim() || state === 'sending') return;
    setState('sending');
    try {
      await onSend(words.trim(), id.current);
      // Changed only after success: earlier, a retry would count as a second note, and without a
      // change the next note would count as this one.
      id.current = newId();
      setWords('');
      setState('idle');
    } catch {
      setState('failed');
    }
  }
  function press(event: KeyboardEvent) {
    // Keeps what is typed here from the key handlers of the components around it.
    event.stopPropagation();
    // Shift with Enter makes a new line, and the Enter that confirms a composition, as when typing
    // Japanese, must not send unfinished words.
    if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) {
      event.preventDefault();
      void send();
    }
    if (event.key === 'Escape') {
      setWords('');
      onCancel?.();
    }
  }

  return (
    <div onKeyDown={press}>
      <span className="flex items-end">
        <textarea
          autoFocus={autoFocus}
          rows={1}
          aria-label={label}
          placeholder={placeholder ?? label}
          value={words}
          maxLength={5000}
          onFocus={onFocus}
          onChange={(event) => setWords(event.target.value)}
          className="field-sizing-content max-h-40 min-h-5 w-full resize-none bg-transparent outline-none placeholder:text-ink-3"
        />
        {pen && !isOpen && <Pen {...pen} />}
      </span>
      {state === 'failed' && (
        <p role="alert" className="mt-1.5 text-tool text-failed">
          It could not be sent. Check your connection, then send it again.
        </p>
      )}
      {isOpen && (
        <span className="mt-2 -ml-1 flex items-center gap-0.5">
          {pen && <Pen {...pen} />}
          <span className="flex-1" />
          <Button onClick={() => (setWords(''), onCancel?.())}>Cancel</Button>
          <Button
            kind="go"
            className="ml-1"
            disabled={!words.trim()}
            busy={state === 'sending'}
            onClick={() => void send()}
          >
            {state === 'sending' ? 'Sending' : 'Send'}
          </Button>
        </span>
      )}
    </div>
  );
}

/** Pages without https have no such function. */
const newId = () => crypto.randomUUID?.() ?? `${Date.now()}-${Math.random()}`;

/**
 * Stands beside the text while the box is closed and among the buttons once it is open, so only
 * one shows at a time.
 */
const Pen = ({ on, toggle }: { on: boolean; toggle: () => void }) => (
  <IconButton size="tool" label="Draw on the picture" on={on} onClick={toggle}>
    <Icon name="edit" size={15} />
  </IconButton>
);
