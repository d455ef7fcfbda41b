/*
 * Turns drags and arrow keys on the right edge of a place into new lengths in seconds, keeping no
 * length of its own: it shows the one it is given and reports wanted ones through onLength.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { scaleNow } from '../view/timelineGeometry.ts';

interface SlotLengthHandleProps {
  start: Seconds;
  seconds: Seconds;
  onLength: (seconds: Seconds) => void;
}

/** The right edge of a place: how long what is made for it will be. */
export function SlotLengthHandle({ onLength, seconds, start }: SlotLengthHandleProps) {
  const steps: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 };
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label="Length"
      aria-valuenow={seconds}
      aria-valuetext={`${seconds} seconds`}
      title={`${filmTime(start)} to ${filmTime(start + seconds)}`}
      data-slot-edge
      className="pointer-events-auto absolute inset-y-0 -right-1 grid w-2 cursor-ew-resize touch-none place-items-center outline-offset-1"
      onPointerDown={(press) => {
        press.stopPropagation();
        press.preventDefault();
        followPointer(press, {
          // The length from the moment of the press is the base, so moves don't add up. At 50
          // pixels a second, 100 pixels to the right of a 3 second place give 5.
          onMove: ({ x }) => onLength(seconds + x / scaleNow()),
          // A drag that isn't kept reports the length it began with, which undoes its moves.
          onEnd: (kept) => !kept && onLength(seconds),
        });
      }}
      onKeyDown={(event) => {
        const step = steps[event.key];
        // Other keys, Tab among them, keep their usual effect.
        if (step === undefined) return;
        event.preventDefault();
        event.stopPropagation();
        onLength(seconds + step);
      }}
    >
      <i className="h-[18px] w-[5px] rounded-[3px] bg-accent-ink ring-[1.5px] ring-sunk" />
    </div>
  );
}
