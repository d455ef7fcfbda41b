/*
 * Lays a band on the timeline that starts at the seam and is as wide as the transition lasts.
 * While its right end is dragged, the length lives here alone and the band follows it; the film
 * gets it through `edits` once, on release. The button in the middle carries what the popover
 * around it hands down, so a press there opens the picker.
 */
import { TRANSITIONS, type TransitionName } from '@vantora/core/transitions/transitions.data.ts';
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useState, type ComponentPropsWithRef, type PointerEvent } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import type { Seam } from '../../studio/tracks/seams.ts';
import { scaleNow } from '../view/timelineGeometry.ts';

interface TransitionMarkProps extends ComponentPropsWithRef<'button'> {
  seam: Seam;
  transition: { name: TransitionName; seconds: Seconds };
  /** Why it cannot be changed now. */
  blocked: string | null;
  /** Clips are on their way, and it may no longer lie between them. */
  faded: boolean;
}

const SHORTEST: Seconds = 0.1;
/**
 * One decimal, though a drag goes in twentieths: 0.75 and 0.8 both read “0.8 s”.
 */
const seconds = (time: Seconds) => `${time.toFixed(1)} s`;

/** How long two clips are seen together. Its end is drawn to another length; pressed, it offers other transitions. */
export function TransitionMark({ seam, transition, blocked, faded, ...trigger }: TransitionMarkProps) {
  const { edits } = useFilm();
  const [drawn, setDrawn] = useState<Seconds | null>(null);
  const { name, seconds: written } = transition;
  const shown = drawn ?? written;

  function stretch(press: PointerEvent) {
    // Comes before the check, so that a press which draws nothing does not reach the row beneath
    // either.
    press.stopPropagation();
    if (press.button !== 0 || blocked !== null) return;
    // A plain variable, as `onEnd` would still see the `drawn` of the render in which the press
    // began.
    let wanted = written;
    followPointer(press, {
      onMove({ x }) {
        // Steps of 0.05 s: from 0.8 s, 33 pixels at 100 pixels a second make 1.13, which becomes
        // 1.15.
        const reached = Math.round((written + x / scaleNow()) * 20) / 20;
        // The upper limit is applied last and wins: where `longest` is 0.05, the result is 0.05
        // and not `SHORTEST`.
        wanted = Math.min(Math.max(reached, SHORTEST), seam.longest);
        setDrawn(wanted);
      },
      async onEnd(kept) {
        // Awaited before `drawn` is cleared, or the band would jump back to the old length until
        // the edit is through.
        if (kept && wanted !== written) await edits.onSetTransition(seam.right, { name, seconds: wanted });
        setDrawn(null);
      },
    });
  }

  return (
    <span
      data-transition-mark={name}
      className="pointer-events-none absolute top-[15px] bottom-0 z-4 border-x border-ink/50 bg-ground/45 data-faded:opacity-0"
      data-faded={faded ? '' : undefined}
      style={{ left: `calc(var(--pps) * ${seam.time} * 1px)`, width: `calc(var(--pps) * ${shown} * 1px)` }}
    >
      <button
        {...trigger}
        type="button"
        disabled={blocked !== null}
        aria-label={`${TRANSITIONS[name]}, ${seconds(shown)}`}
        title={blocked ?? `${TRANSITIONS[name]}, ${seconds(shown)}`}
        className="pointer-events-auto absolute top-1/2 left-1/2 grid size-[22px] -translate-1/2 place-items-center rounded-full bg-ink text-ground disabled:opacity-45"
        onPointerDown={(press) => press.stopPropagation()}
      >
        <Icon name="transition" size={14} />
      </button>
      <i
        data-transition-end
        className="pointer-events-auto absolute inset-y-0 -right-1 w-2 cursor-ew-resize touch-none"
        onPointerDown={stretch}
      />
      {drawn !== null && (
        <span className="figures absolute top-0.5 left-full ml-1.5 rounded-[3px] bg-ink px-1 text-micro whitespace-nowrap text-ground">
          {seconds(drawn)}
        </span>
      )}
    </span>
  );
}
