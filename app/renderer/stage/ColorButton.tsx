/*
 * Shows a colour on a button and opens a popover to choose another. The value is split in two: the
 * chooser gets the six-digit colour, and the transparency is put back on whatever is chosen there.
 */
import { parseCssColor } from '@vantora/kit/colour/cssColour.ts';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { cssColorToHex } from '../studio/layers/textStyle.ts';
import { ColorChoice } from './ColorChoice.tsx';
import { useProjectKit } from './useProjectKit.ts';

export interface ColorButtonProps {
  label: string;
  /** As a style sheet says it. */
  value: string;
  disabled?: boolean | undefined;
  /** With every step of the hand. */
  onChange: (color: string) => void;
  /** The wheel is left. */
  onClose?: (() => void) | undefined;
}

/** Keeps how transparent it was. A colour of the project's brand goes by its name. */
export function ColorButton({ label, value, disabled, onChange, onClose }: ColorButtonProps) {
  // What cannot be turned into hexadecimal is shown to the chooser as black.
  const hex = cssColorToHex(value) ?? '#000000';
  const alpha = parseCssColor(value)?.alpha ?? 1;
  const kit = useProjectKit();
  // Something wholly transparent takes no brand name, even if its digits match one; the button
  // then says "None".
  const own = alpha > 0 && kit?.colours.find((one) => one.hex.toLowerCase() === hex.toLowerCase());
  // The two digits put behind a chosen colour: an alpha of 0.5 gives 128, "80", and 0.02 gives 5,
  // padded to "05". Full opacity needs none. An alpha of 0 gets none either, so that a colour
  // chosen in place of "None" can be seen.
  const tail =
    alpha < 1 && alpha > 0
      ? Math.round(alpha * 255)
          .toString(16)
          .padStart(2, '0')
      : '';
  return (
    <Popover
      aria-label={label}
      align="end"
      onOpenChange={(open) => open || onClose?.()}
      trigger={
        <button
          type="button"
          aria-label={`${label}: ${own ? own.name : hex}`}
          disabled={disabled}
          className="@container flex h-tool min-w-0 flex-1 items-center gap-2 rounded-control bg-field px-[9px] text-left inset-ring inset-ring-line-strong transition-shadow not-disabled:hover:inset-ring-line-control disabled:bg-transparent disabled:text-ink-off"
        >
          <i
            className="size-[13px] flex-none rounded-full inset-ring inset-ring-line-control"
            style={{ background: value }}
          />
          {own ? (
            <span className="min-w-0 flex-1 truncate">{own.name}</span>
          ) : (
            <span className="min-w-0 flex-1 truncate uppercase">{alpha === 0 ? 'None' : hex}</span>
          )}
          {own && <span className="max-w-1/2 truncate text-ink-2 @max-[170px]:hidden">{kit!.name}</span>}
          {tail && <span className="figures text-ink-3">{Math.round(alpha * 100)}%</span>}
        </button>
      }
    >
      <ColorChoice color={hex} onChange={(chosen) => onChange(chosen + tail)} />
    </Popover>
  );
}
