/*
 * Shows a segmented choice inside a property row, one label naming both. Value, options and the
 * disabled state go straight through to the control, and only the change callback is wrapped.
 */
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import type { ReactNode } from 'react';
import { trackPanelControl } from '../trackPanelControl.ts';

interface FlatSegmentedProps<Value extends string> {
  label: string;
  value: Value | undefined;
  options: readonly { value: Value; label: string; icon?: ReactNode }[];
  own?: boolean | undefined;
  disabled?: boolean | undefined;
  onChange: (value: Value) => void;
}

/** Two to five choices that exclude each other, as a row. */
export function FlatSegmented<Value extends string>({
  label,
  own = false,
  onChange,
  ...choice
}: FlatSegmentedProps<Value>) {
  return (
    <PropertyRow name={label} own={own}>
      <Segmented
        {...choice}
        label={label}
        className="h-[26px] min-w-0 flex-1"
        onChange={(chosen) => {
          // Reported before the caller's handler runs, so the use is passed on even if that
          // handler throws.
          trackPanelControl('segmented', label);
          onChange(chosen);
        }}
      />
    </PropertyRow>
  );
}
