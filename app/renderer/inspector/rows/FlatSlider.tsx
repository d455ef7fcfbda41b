import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { fitNumber, readNumber } from '@vantora/kit/controls/numberText.ts';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import type { ComponentProps, ReactNode } from 'react';
import { shareOf, valueAt } from '../../timeline/lanes/envelope.ts';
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
  /** Where each doubling takes the same way: of frequencies and speeds. */
  scale?: 'linear' | 'log' | undefined;
  /** How it is written and read, where that is not as a number with its unit. */
  form?: ComponentProps<typeof NumberField>['form'];
  /** What may be typed at most, and at least, where that is not more than can be slid. */
  limits?: { min?: number; max?: number } | undefined;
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

/** Steps of a slider whose scale is not even. */
const WAY = 200;

/** Which way from the middle. */
const signed = (unit = ''): FlatSliderProps['form'] => ({
  write: (value) => `${value > 0 ? '+' : value < 0 ? '−' : ''}${fitNumber(Math.abs(value), {})}${unit}`,
  read: readNumber,
});

/** A number that is slid, typed, or dragged by its name. What is typed may lie outside of the slider's range. */
export function FlatSlider({
  label,
  name = label,
  mark,
  own,
  onReset,
  centerTick,
  unit,
  scale = 'linear',
  form: givenForm,
  limits,
  onCommit,
  ...range
}: FlatSliderProps) {
  const { min, max, step, value, disabled, onPreview } = range;
  const form = givenForm ?? (centerTick && min < 0 ? signed(unit) : undefined);
  const commit = (next: number) => {
    trackPanelControl('slider', label);
    onCommit(next);
  };
  const seen = Math.max(min, Math.min(max, value));
  const valueText = (now: number) => form?.write(now) ?? `${now}${unit ?? ''}`;
  const slide =
    scale === 'linear'
      ? { min, max, step, value: seen, valueText, onPreview, onCommit: commit }
      : {
          min: 0,
          max: WAY,
          value: shareOf(seen, { min, max, scale }) * WAY,
          valueText: (place: number) => valueText(at(place)),
          onPreview: onPreview && ((place: number) => onPreview(at(place))),
          onCommit: (place: number) => commit(at(place)),
        };
  function at(place: number) {
    const exact = valueAt(place / WAY, { min, max, scale });
    // Two digits are as fine as the hand is.
    return Number(exact.toPrecision(exact < 1 ? 2 : 3));
  }
  return (
    <PropertyRow name={name} mark={mark} own={own} onReset={disabled ? undefined : onReset}>
      <Slider label={label} centerTick={centerTick} disabled={disabled} {...slide} />
      <NumberField
        label={label}
        showLabel={false}
        className="w-[52px]"
        value={value}
        unit={unit}
        form={form}
        step={step}
        {...limits}
        disabled={disabled}
        onPreview={onPreview}
        onCommit={commit}
      />
    </PropertyRow>
  );
}
