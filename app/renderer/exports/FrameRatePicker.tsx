/*
 * Offers the frame rate in a menu, with a field for typing another. The chosen rate belongs to the
 * caller and changes through `onPick`; only the typed text and its error are kept here. "Custom…"
 * opens the field with the current rate in it, and a valid entry, a pick from the menu or Escape
 * closes it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { fieldBox } from '@vantora/kit/controls/fieldLook.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { rateLabel } from '@vantora/studio-contracts/exports/frameRate.ts';
import { useState } from 'react';

const usual = [23.976, 24, 25, 29.97, 30, 50, 59.94, 60];

interface FrameRatePickerProps {
  fps: number;
  /** The film's blends were made for it, so it is always offered. */
  joinRate: number | null;
  onPick: (fps: number) => void;
}

export function FrameRatePicker({ fps, joinRate, onPick }: FrameRatePickerProps) {
  // Undefined means that the field is closed. An empty string is an open field with nothing in it,
  // so the two must not be treated alike.
  const [typed, setTyped] = useState<string>();
  const [error, setError] = useState<string>();
  // Duplicates go by label, so rates that read the same make one row. Without a join rate `fps`
  // stands in, which adds nothing. Sorting is by number, because as text "120" would come before
  // "24".
  const rates = [...new Set([...usual, fps, joinRate ?? fps].map(rateLabel))].toSorted((a, b) => Number(a) - Number(b));

  function close() {
    setTyped(undefined);
    setError(undefined);
  }
  function use() {
    // A decimal comma is taken as well: "29,97" becomes 29.97. Text that is no number becomes NaN.
    const rate = Number((typed ?? '').replace(',', '.'));
    // Written as a negated whole, so NaN, which fails both comparisons, is refused together with
    // blank, 0.5 and 121. The field stays open with its text, to be corrected.
    if (!(typed?.trim() && rate >= 1 && rate <= 120)) return setError('Type a rate from 1 to 120, such as 29.97.');
    onPick(rate);
    close();
  }

  // Returns two siblings without a wrapper, so that both are cells of the caller's two-column grid
  // and the custom field can span a full row.
  return (
    <>
      <span className="flex min-w-0 flex-col gap-1.5">
        <span className="text-ink-2">Frame rate</span>
        <DropdownMenu
          aria-label="Frame rate"
          trigger={
            <button
              type="button"
              data-fps-button
              aria-label={`Frame rate: ${rateLabel(fps)} fps`}
              className={`${fieldBox('plain', 'control')} figures text-left`}
            >
              <span className="flex-1">{rateLabel(fps)} fps</span>
              <Icon name="chevronDown" size={13} />
            </button>
          }
        >
          <MenuRadioGroup
            value={rateLabel(fps)}
            options={rates.map((value) => ({ value, label: `${value} fps` }))}
            onChange={(value) => {
              // A half-typed custom rate is dropped when a listed one is picked.
              close();
              // The label is turned back into a number, so the rate passed on is exactly the one
              // that was read in the menu.
              onPick(Number(value));
            }}
          />
          <MenuSeparator />
          <MenuItem onClick={() => setTyped(rateLabel(fps))}>Custom…</MenuItem>
        </DropdownMenu>
      </span>
      {typed !== undefined && (
        <span className="col-span-2 flex items-start gap-2">
          <Field
            aria-label="Custom frame rate"
            autoFocus
            inputMode="decimal"
            value={typed}
            suffix="fps"
            error={error}
            hint="1 to 120, e.g. 23.976, 29.97 or 59.94."
            onChange={({ target }) => {
              setTyped(target.value);
              // The complaint was about the earlier text, so it goes with the next keystroke.
              setError(undefined);
            }}
            onKeyDown={(event) => {
              if (event.key === 'Enter') use();
              if (event.key !== 'Escape') return;
              // Keeps Escape from handlers further up, so that it closes this field and nothing
              // around it.
              event.stopPropagation();
              close();
            }}
            className="flex-1"
          />
          <Button kind="line" onClick={use}>
            Use
          </Button>
        </span>
      )}
    </>
  );
}
