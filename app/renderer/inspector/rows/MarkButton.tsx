import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { KeyboardEvent } from 'react';

interface MarkButtonProps {
  label: string;
  /** The value changes over time. */
  isSet: boolean;
  /** And has a point at the playhead. */
  isHere?: boolean;
  /** As a sentence. */
  refused: string | null;
  disabled?: boolean | undefined;
  pressed?: boolean;
  onPress: () => void;
  onKeyDown?: (event: KeyboardEvent) => void;
}

/** The diamond in a row's margin: whether its value changes over time. Where it does not, it shows under the pointer. */
export function MarkButton({ label, isSet, isHere, refused, disabled, pressed, onPress, onKeyDown }: MarkButtonProps) {
  return (
    <Tooltip label={refused ?? label} side="left">
      <button
        type="button"
        aria-label={label}
        aria-disabled={refused !== null || disabled}
        aria-pressed={pressed}
        data-keyframes={isSet ? '' : undefined}
        data-here={isHere ? '' : undefined}
        className="grid size-3 place-items-center text-ink opacity-0 group-hover/property:opacity-100 focus-visible:opacity-100 data-here:text-accent-ink data-keyframes:opacity-100"
        onClick={() => refused === null && onPress()}
        onKeyDown={onKeyDown}
      >
        <svg viewBox="0 0 8 8" width="8" height="8" aria-hidden>
          <path d="M4 .7 7.3 4 4 7.3.7 4Z" className={isSet ? 'fill-current' : 'fill-none stroke-current'} />
        </svg>
      </button>
    </Tooltip>
  );
}
