import { Button } from '@vantora/kit/controls/Button.tsx';
import { SendButton } from '@vantora/kit/controls/SendButton.tsx';
import { StopButton } from '@vantora/kit/controls/StopButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';

interface ComposerEndProps {
  /** How many lines go with the words; 0 for words alone. */
  edits: number;
  empty: boolean;
  locked: boolean;
  hasAgent: boolean;
  /** A request that is sent now waits for another. */
  isBusy: boolean;
  /** The agent at work can take the words as they are. */
  steers: boolean;
  onSend: (steer: boolean) => void;
  /** Only while an agent works. */
  onStop: (() => void) | undefined;
}

/** The buttons that end the chat's box: what a press does with what stands in it. */
export function ComposerEnd({ edits, empty, hasAgent, isBusy, locked, onSend, onStop, steers }: ComposerEndProps) {
  if (edits > 0) {
    const hint = isBusy
      ? 'Queues every row and your note to run when this run ends (Enter)'
      : 'Sends every row and your note as one request (Enter)';
    return (
      <Button
        kind="go"
        size="control"
        data-agent-face-button
        title={hasAgent ? hint : 'Pick an agent first'}
        disabled={locked}
        className="data-zibbo-send:outline-2 data-zibbo-send:outline-offset-2 data-zibbo-send:not-focus-visible:outline-accent-line"
        onClick={() => onSend(false)}
      >
        {`${isBusy ? 'Queue' : 'Send'} ${edits} ${edits === 1 ? 'edit' : 'edits'}`}
        <Icon name="arrowUp" size={14} />
      </Button>
    );
  }
  if (onStop && empty) return <StopButton onStop={onStop} />;
  return (
    <>
      {steers && (
        <Button
          size="tool"
          title="Send it as a request of its own, once the agent is done"
          onClick={() => onSend(false)}
        >
          Queue
        </Button>
      )}
      <SendButton
        empty={empty}
        locked={locked}
        label={steers ? 'Add to what it is doing' : 'Send'}
        onSubmit={() => onSend(steers)}
      />
    </>
  );
}
