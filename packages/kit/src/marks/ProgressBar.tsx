/*
 * Draws a bar filled to a fraction and gives assistive technology the same amount as a whole
 * percentage.
 */
import { classNames } from '../classNames.ts';

interface ProgressBarProps {
  /** What goes on, for those who cannot see it. */
  label: string;
  /** 0 to 1. */
  fraction: number;
  className?: string | undefined;
}

export function ProgressBar({ label, fraction, className }: ProgressBarProps) {
  // 1.3 fills the bar and -0.2 leaves it empty. NaN passes through both bounds, so callers check
  // first, as Loader does.
  const done = Math.min(1, Math.max(0, fraction));
  return (
    <span
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(done * 100)}
      className={classNames('block h-[3px] overflow-hidden rounded-[2px] bg-line-strong', className)}
    >
      <span
        className="block h-full origin-left bg-running transition-transform duration-(--time-move)"
        style={{ transform: `scaleX(${done})` }}
      />
    </span>
  );
}
