import { Button as BaseButton } from '@base-ui/react/button';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';
import { Tooltip } from '../popups/Tooltip.tsx';
import { roundButton } from './roundButton.ts';

/** Stands in the send button's place while an agent works and nothing is written. */
export function StopButton({ onStop, label = 'Stop' }: { onStop: () => void; label?: string | undefined }) {
  return (
    <Tooltip label={label}>
      <BaseButton
        aria-label={label}
        onClick={onStop}
        className={classNames(roundButton, 'bg-solid text-on-solid hover:bg-solid-hover active:bg-solid-press')}
      >
        <Icon name="stop" size={14} />
      </BaseButton>
    </Tooltip>
  );
}
