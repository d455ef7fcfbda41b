/*
 * Lays the chosen stretch over the track as three sliders: its two ends and the body between them.
 * A drag or an arrow key is turned into seconds and passed through changedCut to onCut, with
 * onGrab before and onRelease after. If there is a carrier, the body can also be pulled off the
 * track, and from then on the carrier gets the pointer instead.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { KeyboardEvent, PointerEvent } from 'react';
import { changedCut, keyStep, type Cut, type CutPart } from './cut.ts';

/** Takes the cut out of the track. -1: nothing is dropped. */
export interface CutCarrier {
  move: (x: number, y: number) => void;
  drop: (x: number, y: number) => void;
}

interface CutSelectionProps {
  cut: Cut;
  duration: Seconds;
  /**
   * A function, since the element exists only after the first render.
   */
  track: () => HTMLElement;
  carrier: CutCarrier | undefined;
  onCut: (cut: Cut) => void;
  onGrab: () => void;
  onRelease: () => void;
}

/** Pixels up or down until the cut leaves the track. */
const carriedAfter = 36;
/**
 * Width of an end in pixels. The ends are centred on their times, so the scrims below reach half
 * of it, 6 pixels, further in.
 */
const handle = 12;
const tenths = (seconds: Seconds) => Math.round(seconds * 10) / 10;

/** The stretch that is chosen: its ends are dragged, and all of it too. */
export function CutSelection(props: CutSelectionProps) {
  const { carrier, cut, duration, onCut, onGrab, onRelease, track } = props;
  const share = (seconds: Seconds) => `${(seconds / duration) * 100}%`;

  function startCutDrag(event: PointerEvent<HTMLElement>, part: CutPart) {
    if (event.button !== 0) return;
    // Neither does the video go there, nor is text chosen.
    event.stopPropagation();
    event.preventDefault();
    const { clientX, clientY, pointerId } = event;
    const grip: HTMLElement = event.currentTarget;
    // The arrow keys can then go on with the part that was just dragged.
    grip.focus({ preventScroll: true });
    // Moves keep arriving here even when the pointer is far outside the narrow grip.
    grip.setPointerCapture(pointerId);
    onGrab();
    // Measured once for each drag: 120 seconds on 600 pixels is 0.2 a pixel, so 50 pixels are 10
    // seconds.
    const perPixel = duration / track().getBoundingClientRect().width;
    // One abort takes away all three listeners.
    const over = new AbortController();
    const how = { signal: over.signal };
    let isCarried = false;
    grip.addEventListener(
      'pointermove',
      ({ clientX: x, clientY: y }) => {
        // Only the body can be carried, and once it is, it stays so until the drag ends, even back
        // over the track.
        if (carrier && part === 'move' && !isCarried && Math.abs(y - clientY) > carriedAfter) {
          isCarried = true;
          // Puts the cut back to where it was grabbed, undoing the sideways slip on the way down.
          onCut(cut);
        }
        if (isCarried) carrier!.move(x, y);
        else onCut(changedCut(cut, part, (x - clientX) * perPixel, duration));
      },
      how,
    );
    const end = (x: number, y: number) => {
      over.abort();
      if (isCarried) carrier!.drop(x, y);
      onRelease();
    };
    grip.addEventListener('pointerup', ({ clientX: x, clientY: y }) => end(x, y), how);
    // Cancelled: the point outside tells the carrier to drop nothing, yet the player is still
    // released.
    grip.addEventListener('pointercancel', () => end(-1, -1), how);
  }
  const byKeys = (part: CutPart) => ({
    onKeyDown(event: KeyboardEvent) {
      const step = keyStep(event.key, event.shiftKey);
      // Other keys go on to the dialog, which picks moments by digit.
      if (step === undefined) return;
      event.preventDefault();
      event.stopPropagation();
      onGrab();
      onCut(changedCut(cut, part, step, duration));
    },
    // Shift may be let go before the arrow, so it does not count here; the question is only
    // whether the key is one that steps.
    onKeyUp: ({ key }: KeyboardEvent) => keyStep(key, false) !== undefined && onRelease(),
  });
  const slider = { role: 'slider', tabIndex: 0, 'aria-valuemin': 0, 'aria-valuemax': tenths(duration) } as const;
  const end = (part: 'from' | 'to', label: string) => (
    <span
      {...slider}
      aria-label={label}
      aria-valuenow={tenths(cut[part])}
      aria-valuetext={filmTime(cut[part])}
      data-cut-handle={part}
      onPointerDown={(event) => startCutDrag(event, part)}
      {...byKeys(part)}
      className="absolute inset-y-0 grid -translate-x-1/2 cursor-ew-resize touch-none place-items-center rounded-clip bg-film text-on-film"
      style={{ left: share(cut[part]), width: handle }}
    >
      <i className="h-3.5 w-0.5 rounded-pill bg-current" />
    </span>
  );
  const dimmed = 'pointer-events-none absolute inset-y-0 bg-scrim-film';
  // The ends come after the body, so they lie above it and get the pointer where they overlap.
  return (
    <>
      <span className={`${dimmed} left-0`} style={{ width: `calc(${share(cut.from)} + ${handle / 2}px)` }} />
      <span className={`${dimmed} right-0`} style={{ left: `calc(${share(cut.to)} - ${handle / 2}px)` }} />
      <span
        {...slider}
        aria-label="Cut: drag along the clip to move it, or down into a block"
        aria-valuenow={tenths(cut.from)}
        aria-valuetext={`${filmTime(cut.from)} to ${filmTime(cut.to)}`}
        data-cut-body
        onPointerDown={(event) => startCutDrag(event, 'move')}
        {...byKeys('move')}
        className="absolute inset-y-0 cursor-grab touch-none border-y-2 border-film active:cursor-grabbing"
        style={{ left: share(cut.from), width: share(cut.to - cut.from) }}
      />
      {end('from', 'Start of the cut')}
      {end('to', 'End of the cut')}
    </>
  );
}
