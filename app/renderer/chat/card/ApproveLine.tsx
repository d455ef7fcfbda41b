import { Button } from '@vantora/kit/controls/Button.tsx';

/** A command that the agent was not allowed to run, whole, so that the person knows what they allow. */
export function ApproveLine({ command, onApprove }: { command: string; onApprove: () => void }) {
  return (
    <>
      <code
        data-approve-line
        className="rounded-control bg-sunk px-2.5 py-1.5 font-mono text-tool whitespace-pre-wrap wrap-anywhere select-text"
      >
        {command}
      </code>
      <Button kind="line" size="tool" className="self-start" onClick={onApprove}>
        Allow commands starting with this line
      </Button>
    </>
  );
}
