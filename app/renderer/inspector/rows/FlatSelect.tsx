import { Select } from '@vantora/kit/controls/Select.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';

interface FlatSelectProps<Value extends string> {
  label: string;
  /** What stands before it, where that is shorter. */
  name?: string | undefined;
  value: Value;
  options: readonly { value: Value; label: string }[];
  own: boolean;
  disabled?: boolean | undefined;
  onChange: (value: Value) => void;
  onReset?: (() => void) | undefined;
}

/** One of several, as a row. */
export function FlatSelect<Value extends string>({
  label,
  name = label,
  value,
  options,
  own,
  disabled,
  onChange,
  onReset,
}: FlatSelectProps<Value>) {
  // What a film has set in a way of its own is shown all the same.
  const isOffered = value === '' || options.some((option) => option.value === value);
  return (
    <PropertyRow name={name} own={own} onReset={disabled ? undefined : onReset}>
      <Select
        label={label}
        size="tool"
        className="min-w-0 flex-1"
        value={value}
        options={isOffered ? options : [{ value, label: value }, ...options]}
        disabled={disabled}
        onChange={(chosen) => {
          trackPanelControl('select', label);
          onChange(chosen);
        }}
      />
    </PropertyRow>
  );
}
