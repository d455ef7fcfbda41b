/*
 * Draws the marquee's box and an outline around each thing in `taken`, all placed by `onScreen`.
 * It holds no state and lets the pointer through, so the drag itself is handled elsewhere.
 */
import type { Box } from '@vantora/studio-contracts/units.ts';
import type { CSSProperties } from 'react';
import type { MarqueeDrawing } from './marquee.ts';

/** The rectangle that the hand draws, and outlines of what it would take. */
export function MarqueeLayer({
  box,
  mode,
  taken,
  onScreen,
}: MarqueeDrawing & { onScreen: (box: Box) => CSSProperties }) {
  // Subtracting is shown in the danger colour; every other mode shares the accent.
  const colour = mode === 'subtract' ? 'outline-danger' : 'outline-accent';
  return (
    <div aria-hidden className="pointer-events-none absolute inset-0">
      {taken.map((one, at) => (
        <i key={at} data-marquee-taken className={`absolute outline-[1.5px] ${colour}`} style={onScreen(one)} />
      ))}
      <i
        data-marquee-mode={mode}
        className={`absolute outline outline-dashed ${colour} ${mode === 'subtract' ? 'bg-danger/10' : 'bg-accent/10'}`}
        style={onScreen(box)}
      />
    </div>
  );
}
