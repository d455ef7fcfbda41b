import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import type { ReactNode } from 'react';
import { trackPanelControl } from '../trackPanelControl.ts';

interface FlatSliderProps {
  label: string;
  /** What stands before it, where that is shorter. */
  name?: string | undefined;
  mark?: ReactNode;
  value: number;
  min: number;
  max: number;
  step?: number | undefined;
  unit?: string | undefined;
  /** Set by hand: its name is in full ink, and the default can be put back. */
  own: boolean;
  /** The range goes both ways from its middle. */
  centerTick?: boolean | undefined;
  disabled?: boolean | undefined;
  /** While it moves: show it, save nothing. */
  onPreview?: ((value: number) => void) | undefined;
  onCommit: (value: number) => void;
  onReset?: (() => void) | undefined;
}

/** A number that is slid, typed, or dragged by its name. What is typed may lie outside of the slider's range. */
export function FlatSlider({
  label,
  name = label,
  mark,
  own,
  onReset,
  centerTick,
  unit,
  onCommit,
  ...range
}: FlatSliderProps) {
  const { min, max, step, value, disabled, onPreview } = range;
  const commit = (next: number) => {
    trackPanelControl('slider', label);
    onCommit(next);
  };
  return (
    <PropertyRow name={name} mark={mark} own={own} onReset={disabled ? undefined : onReset}>
      <Slider
        label={label}
        min={min}
        max={max}
        step={step}
        value={Math.max(min, Math.min(max, value))}
        valueText={(now) => `${now}${unit ?? ''}`}
        centerTick={centerTick}
        disabled={disabled}
        onPreview={onPreview}
        onCommit={commit}
      />
      <NumberField
        label={label}
        showLabel={false}
        className="w-[52px]"
        value={value}
        unit={unit}
        step={step}
        disabled={disabled}
        onPreview={onPreview}
        onCommit={commit}
      />
    </PropertyRow>
  );
}
