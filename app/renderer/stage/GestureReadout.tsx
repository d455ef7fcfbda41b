import type { Box } from '@vantora/studio-contracts/units.ts';
import { useSight } from './zoom/stageView.ts';

/** Half of its width. */
const HALF = 60;

interface GestureReadoutProps {
  /** Each a name and a value: `X 120`. */
  parts: readonly string[];
  /** Of the thing. Screen pixels, from the film's corner. */
  box: Box;
}

/** What the hand makes of a thing, in numbers, under its box; in it, where nothing under it is in sight. */
export function GestureReadout({ parts, box }: GestureReadoutProps) {
  const sight = useSight();
  const middle = box.x + box.width / 2;
  const left = Math.min(Math.max(middle, sight.x + HALF), sight.x + sight.width - HALF);
  const top = Math.min(box.y + box.height + 10, sight.y + sight.height - 30);
  return (
    <div
      aria-hidden
      data-dom-edit-gesture-readout="true"
      className="pointer-events-none absolute z-2 flex -translate-x-1/2 divide-x divide-line rounded-control bg-raised py-1 text-tool whitespace-nowrap text-ink shadow-pop"
      style={{ left, top }}
    >
      {parts.map((part) => {
        const [name, ...value] = part.split(' ');
        return (
          <span key={name} className="flex gap-1.5 px-2">
            <span className="text-ink-3">{name}</span>
            <span className="min-w-[4ch] text-right tabular-nums">{value.join(' ')}</span>
          </span>
        );
      })}
    </div>
  );
}
