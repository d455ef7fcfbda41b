/*
 * Takes an instruction for one empty place and sends it to the agent as a chat request with a
 * single row. The state is either writing, perhaps with an error, or sending, which marks the
 * composer as busy. A sent request closes the prompt; a failed or cancelled one returns to writing
 * with the words kept.
 */
import { useState } from 'react';
import { isAgentReady, SendCancelled } from '../../composer/connect/connectAgent.ts';
import { hasWords } from '../../composer/references/wordsAndTools.ts';
import { sendChatRequest } from '../../composer/send/sendRequest.ts';
import { SmallComposer } from '../../composer/SmallComposer.tsx';
import { failureSentence, track } from '../../frame/reports.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { Slot } from './slotAt.ts';

interface SlotPromptProps {
  slot: Slot;
  /** Of the place in the film; a new one is counted after the others. */
  row: number;
  /** What was begun to be said. */
  words: string;
  onClose: () => void;
}

/** Two words to the agent about an empty place of the film. */
export function SlotPrompt({ onClose, row, slot, words: begun }: SlotPromptProps) {
  const { path: project } = useFilm();
  // The begun words only fill the first render; later changes of that prop don't replace what was
  // typed.
  const [words, setWords] = useState(begun);
  const [state, setState] = useState<{ at: 'writing'; error?: string } | { at: 'sending' }>({ at: 'writing' });

  async function send() {
    setState({ at: 'sending' });
    try {
      // An agent that isn't ready ends the attempt without an error.
      if (!(await isAgentReady(project))) return setState({ at: 'writing' });
      // The row comes from the prop because slot.row is null for a new track.
      const target = { kind: 'slot', track: row, start: slot.start } as const;
      // Only the first letter changes: "a new track" becomes "A new track".
      const label = slot.label.charAt(0).toUpperCase() + slot.label.slice(1);
      await sendChatRequest({
        ...{ project, words },
        rows: [{ id: crypto.randomUUID(), label, instruction: '', target, wordless: true }],
      });
      track('inline_sent:slot');
      onClose();
    } catch (failure) {
      // Spreading false adds no key, so after a cancelled send the error test below finds nothing
      // to show.
      setState({ at: 'writing', ...(!(failure instanceof SendCancelled) && { error: failureSentence(failure) }) });
    }
  }
  return (
    <div className="p-1.5">
      <SmallComposer
        autoFocus
        label={`Instruction for ${slot.label}`}
        placeholder="What should happen here?"
        value={words}
        onChange={(next) => {
          setWords(next);
          if ('error' in state) setState({ at: 'writing' });
        }}
        action="Send"
        canSend={hasWords(words)}
        busy={state.at === 'sending'}
        onSend={() => void send()}
      >
        {'error' in state && (
          <p role="alert" className="px-1.5 pb-1.5 text-failed">
            {state.error}
          </p>
        )}
      </SmallComposer>
    </div>
  );
}
