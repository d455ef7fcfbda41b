/*
 * Takes one line of words and sends it by Enter or by the arrow button. Both go through `send`,
 * which hands the trimmed words to `onSend` and, once they are taken, shows them below the emptied
 * field.
 */
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';

interface AskFieldProps {
  placeholder: string;
  /** Answers whether the words were taken. */
  onSend: (words: string) => Promise<boolean>;
}

/** One line to Zibbo about the graphics. */
export function AskField({ onSend, placeholder }: AskFieldProps) {
  const [words, setWords] = useState('');
  const [sent, setSent] = useState('');
  async function send() {
    const asked = words.trim();
    // Blank words are never sent. If `onSend` answers false, the field keeps what was typed, so
    // that it can be sent again.
    if (!asked || !(await onSend(asked))) return;
    setSent(asked);
    setWords('');
  }
  return (
    <div data-graphics-ask className="my-2">
      <Field
        aria-label={placeholder}
        placeholder={placeholder}
        value={words}
        onChange={({ currentTarget }) => setWords(currentTarget.value)}
        onKeyDown={(event) => {
          // While an input method is composing, Enter confirms the characters and must not send
          // half a sentence.
          if (event.key === 'Enter' && !event.nativeEvent.isComposing) void send();
        }}
        suffix={
          <IconButton
            size="mini"
            label="Send"
            aria-disabled={!words.trim()}
            className="aria-disabled:text-ink-off"
            onClick={(event) => {
              // Keeps the click from reaching the handlers of the elements around the button. The
              // button is only aria-disabled and can still be clicked when the field is blank;
              // `send` then does nothing.
              event.stopPropagation();
              void send();
            }}
          >
            <Icon name="arrowUp" size={13} />
          </IconButton>
        }
      />
      {sent && (
        <p role="status" className="mt-1.5 text-ink-3">
          “{sent}” Zibbo is changing the graphics.
        </p>
      )}
    </div>
  );
}
