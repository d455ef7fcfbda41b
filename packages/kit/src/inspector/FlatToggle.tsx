/*
 * Draws a label and a switch that holds no state of its own. A press reports the opposite of
 * `checked`, and the knob moves once the parent renders again with the new value. A parent that
 * ignores `onChange` therefore leaves the switch where it was.
 */
import { classNames } from '../classNames.ts';

interface FlatToggleProps {
  label: string;
  checked: boolean;
  disabled?: boolean | undefined;
  /**
   * Receives the state that is wanted, not the present one: with `checked` false, a press calls it
   * with true.
   */
  onChange: (checked: boolean) => void;
  /** Counts the use: what kind of control, and its label. */
  onTrack?: ((kind: 'toggle', label: string) => void) | undefined;
}

/** A property that is on or off, as a row of the inspector. */
export function FlatToggle({ label, checked, disabled, onChange, onTrack }: FlatToggleProps) {
  return (
    <div className="flex min-h-[30px] items-center justify-between gap-2 text-tool">
      <span data-flat-toggle-label="true" className={checked ? 'text-ink' : 'text-ink-3'}>
        {label}
      </span>
      <button
        type="button"
        role="switch"
        aria-checked={checked}
        aria-label={label}
        data-flat-toggle="true"
        disabled={disabled}
        onClick={() => {
          // Counted before the change, so a handler that throws in `onChange` does not lose the
          // count.
          onTrack?.('toggle', label);
          onChange(!checked);
        }}
        className={classNames(
          'relative h-4 w-7 flex-none rounded-pill inset-ring transition-colors disabled:opacity-40',
          checked ? 'bg-accent-ink inset-ring-accent-ink' : 'bg-field inset-ring-line-control hover:inset-ring-ink-2',
        )}
      >
        <span
          data-flat-toggle-knob="true"
          className={classNames(
            'absolute top-0.5 left-0.5 size-3 rounded-full transition-[translate,background-color] duration-(--time-move) ease-glide',
            checked ? 'translate-x-3 bg-ground' : 'bg-ink-3',
          )}
        />
      </button>
    </div>
  );
}
