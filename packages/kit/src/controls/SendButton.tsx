import { Button as BaseButton } from '@base-ui/react/button';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';
import { Spinner } from '../marks/Spinner.tsx';
import { Tooltip } from '../popups/Tooltip.tsx';
import { roundButton } from './roundButton.ts';

interface SendButtonProps {
  onSubmit: () => void;
  /** Nothing has been written yet. */
  empty: boolean;
  /** Something else keeps it from being sent. */
  locked?: boolean | undefined;
  sending?: boolean | undefined;
  /** Sent as soon as what it waits for is there; presses are ignored. */
  waits?: boolean | undefined;
  /** Draws the eye once, after the person seems to have finished. */
  nudge?: boolean | undefined;
  label?: string | undefined;
  title?: string | undefined;
}

/** The round green button of everything that is written to an agent. */
export function SendButton({ onSubmit, empty, locked, sending, waits, nudge, label = 'Send', title }: SendButtonProps) {
  return (
    <Tooltip label={title ?? label}>
      <BaseButton
        aria-label={label}
        aria-busy={sending || undefined}
        disabled={!sending && (locked || empty)}
        onClick={() => {
          if (!sending && !waits) onSubmit();
        }}
        className={classNames(
          roundButton,
          'bg-accent text-on-accent hover:bg-accent-hover active:bg-accent-press data-disabled:bg-chosen data-disabled:text-ink-off',
          nudge && 'motion-safe:animate-beat',
        )}
      >
        {sending ? <Spinner /> : <Icon name="arrowUp" />}
      </BaseButton>
    </Tooltip>
  );
}
