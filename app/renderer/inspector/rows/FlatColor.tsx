/*
 * Puts a colour button into a property row under the same label; while the button is disabled the
 * row is handed no reset callback.
 */
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { ColorButton, type ColorButtonProps } from '../../stage/ColorButton.tsx';

interface FlatColorProps extends ColorButtonProps {
  own: boolean;
  onReset?: (() => void) | undefined;
}

/** A colour with its wheel, as a row. */
export function FlatColor({ label, own, onReset, ...choice }: FlatColorProps) {
  return (
    <PropertyRow name={label} own={own} onReset={choice.disabled ? undefined : onReset}>
      <ColorButton label={label} {...choice} />
    </PropertyRow>
  );
}
