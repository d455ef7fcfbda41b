/*
 * Shows a row of round radio buttons filled with their own colours; the caller holds the choice
 * and hears of a new one through `onChange`.
 */
import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';

interface SwatchesProps<Value extends string> {
  label: string;
  /**
   * Undefined while none is chosen. It is replaced by a string below, because an undefined value
   * would leave the group uncontrolled, with a choice of its own.
   */
  value: Value | undefined;
  options: readonly { value: Value; label: string; color: string }[];
  onChange: (value: Value) => void;
}

/** A few colours, of which one holds. */
export function Swatches<Value extends string>({ label, value, options, onChange }: SwatchesProps<Value>) {
  return (
    <RadioGroup
      aria-label={label}
      value={value ?? ''}
      onValueChange={(chosen) => onChange(chosen as Value)}
      className="flex gap-3"
    >
      {options.map((option) => (
        <Radio.Root
          key={option.value}
          value={option.value}
          aria-label={option.label}
          title={option.label}
          className="size-5 flex-none rounded-full inset-ring inset-ring-line ring-offset-[2.5px] ring-offset-ground hover:inset-ring-line-control data-checked:ring-2 data-checked:ring-ink"
          style={{ background: option.color }}
        />
      ))}
    </RadioGroup>
  );
}
