/*
 * Edits one colour in two ways: as typed hex, or on a wheel behind a round button. The parent
 * holds the colour, and both ways hand it a lower-case string through the same callback.
 */
import { ColorWheel } from '@vantora/kit/colour/ColorWheel.tsx';
import { CommitInput } from '@vantora/kit/controls/CommitInput.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { hexFrom } from './themes.ts';

interface ColorFieldProps {
  label: string;
  value: string;
  onChange: (colour: string) => void;
}

export function ColorField({ label, value, onChange }: ColorFieldProps) {
  return (
    <CommitInput
      label={label}
      aria-label={`${label} hex`}
      size="home"
      spellCheck={false}
      autoComplete="off"
      icon={<ColorDot label={`${label} color`} value={value} onChange={onChange} />}
      value={value.toUpperCase()}
      onCommit={(text) => {
        // Three or six digits count, with or without "#": "ABC" becomes "#aabbcc". For other text
        // hexFrom gives undefined, and the held colour stays as it was.
        const colour = hexFrom(text);
        if (colour) onChange(colour);
      }}
    />
  );
}

/**
 * Paint alters the button alone; the wheel still starts from the value.
 */
interface ColorDotProps extends ColorFieldProps {
  /** What it is painted with, where that is not its colour. */
  paint?: string;
  className?: string;
}

/** Opens the wheel; every step of the hand counts. */
export function ColorDot({ label, value, onChange, paint = value, className = 'size-[18px]' }: ColorDotProps) {
  return (
    <Popover
      aria-label={label}
      align="start"
      trigger={
        <button
          type="button"
          aria-label={label}
          title={label}
          className={`flex-none rounded-full inset-ring inset-ring-line-control ${className}`}
          style={{ background: paint }}
        />
      }
    >
      <ColorWheel color={value} onChange={(colour) => onChange(colour.toLowerCase())} />
    </Popover>
  );
}
