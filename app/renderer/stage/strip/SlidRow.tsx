/*
 * Joins a label, a slider and the value as text in one row. While the slider moves, the row keeps
 * the moving number itself and reports it as a preview; on release it forgets the number and
 * reports a commit.
 */
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { useState } from 'react';

interface SlidRowProps {
  label: string;
  value: number;
  min: number;
  /**
   * Gives way to a value beyond it: with a maximum of 24 and a value of 30, the slider runs to 30.
   */
  max: number;
  step?: number;
  disabled?: boolean;
  /**
   * Makes both the text beside the slider and the slider's own value text.
   */
  write: (value: number) => string;
  onPreview: (value: number) => void;
  onCommit: (value: number) => void;
}

/** A value that is slid in a small panel. What the film has already is never outside of its range. */
export function SlidRow({ label, value, min, max, write, onPreview, onCommit, ...rest }: SlidRowProps) {
  // Undefined when nothing moves. The fallback to value uses ??, so a moving 0 still shows as 0.
  const [moving, setMoving] = useState<number>();
  return (
    <div className="flex h-7 items-center gap-2">
      <span className="w-[84px] flex-none truncate text-ink-2">{label}</span>
      <Slider
        {...rest}
        label={label}
        value={value}
        min={Math.min(min, value)}
        max={Math.max(max, value)}
        valueText={write}
        onPreview={(next) => {
          setMoving(next);
          onPreview(next);
        }}
        onCommit={(next) => {
          // From here on the text follows the value prop again, so it shows what the parent passes
          // down after the commit.
          setMoving(undefined);
          onCommit(next);
        }}
      />
      <span className="figures w-11 flex-none text-right text-ink-2">{write(moving ?? value)}</span>
    </div>
  );
}
