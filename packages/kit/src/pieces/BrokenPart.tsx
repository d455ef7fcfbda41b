/*
 * Draws an alert with a message and one button that calls `onAction`. What the button does is up
 * to the caller, even under the default label `Reload`.
 */
import { Button } from '../controls/Button.tsx';

interface BrokenPartProps {
  message?: string | undefined;
  action?: string | undefined;
  onAction: () => void;
  'data-panel-failed'?: string;
}

/** Stands in the place of what failed, with the way out. */
export function BrokenPart({
  message = 'This part of the app stopped working.',
  action = 'Reload',
  onAction,
  ...marks
}: BrokenPartProps) {
  // `role` comes after the spread, so the passed marks cannot replace it.
  return (
    <div
      {...marks}
      role="alert"
      className="flex w-full items-center gap-2 rounded-control bg-hover py-2 pr-2 pl-3 text-tool text-ink-2"
    >
      <span className="min-w-0 flex-1">{message}</span>
      <Button kind="line" size="tool" onClick={onAction}>
        {action}
      </Button>
    </div>
  );
}
