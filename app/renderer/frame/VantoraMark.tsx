/*
 * Draws the sign as an inline SVG whose gradient takes its colours from CSS variables, with the
 * name as text beside it unless `named` is false.
 */
import { useId } from 'react';

/** The product's sign, with its name where there is room. */
export function VantoraMark({ size = 20, named = true }: { size?: number; named?: boolean }) {
  // `url(#…)` looks an id up in the whole document, so each mark on a page needs its own.
  const gradient = useId();
  // The SVG carries the spoken name and the text is hidden from screen readers, so it is read
  // once. The text scales with the sign: size 20 gives 12.2 pixels.
  return (
    <span className="inline-flex items-center gap-[7px]">
      <svg width={size} height={size} viewBox="0 0 100 100" role="img" aria-label="Vantora" className="flex-none">
        <defs>
          <linearGradient id={gradient} gradientUnits="userSpaceOnUse" x1="10" y1="14" x2="84" y2="84">
            <stop stopColor="var(--mark-from)" />
            <stop offset="1" stopColor="var(--mark-to)" />
          </linearGradient>
        </defs>
        <path
          fill={`url(#${gradient})`}
          d="M7.4 25.8Q5.0 17.0 14.2 17.0L27.7 17.0Q33.0 17.0 34.4 22.2L48.6 74.2Q51.0 83.0 41.8 83.0L28.3 83.0Q23.0 83.0 21.6 77.8ZM92.9 24.6Q95.0 17.0 87.1 17.0L72.6 17.0Q68.0 17.0 66.8 21.4L57.0 57.2Q56.6 58.8 57.0 60.4L62.0 78.6Q63.2 83.0 67.8 83.0L72.4 83.0Q77.0 83.0 78.2 78.6Z"
        />
      </svg>
      {named && (
        <b aria-hidden className="cut-wide tracking-[-0.02em]" style={{ fontSize: size * 0.61 }}>
          Vantora
        </b>
      )}
    </span>
  );
}
