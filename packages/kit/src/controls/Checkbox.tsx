/*
 * Draws a checkbox with three states, whose state the caller holds, either bare or inside a label
 * with words. The one `checked` prop is split into the two flags that the base checkbox knows.
 */
import { Checkbox as BaseCheckbox } from '@base-ui/react/checkbox';
import IconCheck from '@tabler/icons-react/icons/IconCheck';
import IconMinus from '@tabler/icons-react/icons/IconMinus';
import type { ReactNode } from 'react';
import type { PreviewState } from '../previewState.ts';

interface CheckboxProps extends PreviewState {
  /** The words beside the box; pressing them checks it too. */
  children?: ReactNode;
  /** Its name where no words stand beside it. */
  label?: string | undefined;
  /**
   * "some" sets `indeterminate` and leaves `checked` false, so the two flags are not true
   * together; it also swaps the tick for a minus.
   */
  checked: boolean | 'some';
  onChange: (checked: boolean) => void;
  disabled?: boolean | undefined;
}

export function Checkbox({ children, label, checked, onChange, disabled, ...rest }: CheckboxProps) {
  // `rest` is spread first, so the props named after it win.
  const box = (
    <BaseCheckbox.Root
      {...rest}
      aria-label={label}
      checked={checked === true}
      indeterminate={checked === 'some'}
      disabled={disabled}
      onCheckedChange={onChange}
      className="grid size-4 flex-none place-items-center rounded-[4.5px] bg-field text-ground inset-ring inset-ring-line-control transition-colors hover:inset-ring-ink-2 data-checked:bg-accent-ink data-checked:inset-ring-accent-ink data-disabled:opacity-40 data-indeterminate:bg-accent-ink data-indeterminate:inset-ring-accent-ink"
    >
      <BaseCheckbox.Indicator>
        {checked === 'some' ? <IconMinus size={12} stroke={2.25} /> : <IconCheck size={12} stroke={2.25} />}
      </BaseCheckbox.Indicator>
    </BaseCheckbox.Root>
  );
  // Without words there is no label element around the box, and `label` has to name it. With
  // words, the wrapping label passes a press on them to the box.
  if (!children) return box;
  return (
    <label className={disabled ? 'inline-flex items-center gap-2 text-ink-off' : 'inline-flex items-center gap-2'}>
      {box}
      {children}
    </label>
  );
}
