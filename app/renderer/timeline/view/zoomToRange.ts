/*
 * Moves the timeline's scale and anchor, frame by frame, from what is shown now to a given stretch
 * of film. One zoom runs at a time, and its promise settles once, as done or cancelled.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { fittingScale, useScale } from '../../studio/tracks/timelineScale.ts';
import { scaleOfRange, zoomPath } from '../../studio/tracks/timelineScroll.ts';
import { scaleNow, timelineViewport } from './timelineGeometry.ts';

/** Milliseconds. */
const LASTS = 320;

let stopRunning: (() => void) | undefined;

interface ZoomOptions {
  duration: Seconds;
  smooth?: boolean;
  signal?: AbortSignal;
}

/** Fills the view with a stretch of the film. A newer zoom ends one that is under way. */
export function zoomToRange(
  start: Seconds,
  end: Seconds,
  { duration, smooth = true, signal }: ZoomOptions,
): Promise<'done' | 'cancelled'> {
  stopRunning?.();
  const viewport = timelineViewport();
  // The older zoom has been stopped by now, even if this one is refused. The negated comparison
  // turns away NaN as well as an empty or reversed stretch.
  if (!viewport || signal?.aborted || !(end > start)) return Promise.resolve('cancelled');
  const room = viewport.clientWidth - Number(viewport.dataset.timelineContentOrigin);
  const { scale: wanted, anchor } = scaleOfRange(start, end, room);
  const scale = Math.max(wanted, fittingScale(room, duration));
  // The film time now under the target anchor: scrolled by 300 with the anchor at 100 and a scale
  // of 50, it is 8 seconds.
  const from = { scale: scaleNow(), x: anchor.x, time: (viewport.scrollLeft + anchor.x) / scaleNow() };
  const path = zoomPath(from, { scale, ...anchor });
  const show = (progress: number) => {
    const { scale: zoom, anchor: still } = path(progress);
    useScale.setState({ zoom, anchor: still });
  };

  return new Promise((settle) => {
    let request = 0;
    const end = (how: 'done' | 'cancelled') => {
      cancelAnimationFrame(request);
      signal?.removeEventListener('abort', cancel);
      viewport.removeEventListener('wheel', cancel);
      if (stopRunning === cancel) stopRunning = undefined;
      settle(how);
    };
    const cancel = () => end('cancelled');
    stopRunning = cancel;
    signal?.addEventListener('abort', cancel);
    // A hand that zooms meanwhile has the last word.
    viewport.addEventListener('wheel', cancel, { once: true, passive: true });

    const begun = performance.now();
    const step = (now: number) => {
      // After 80 of the 320 milliseconds progress is 0.25. A frame's timestamp can lie before the
      // start, hence the lower bound. Without motion the first frame goes straight to 1.
      const progress = smooth && !reducedMotion() ? Math.min(1, Math.max(0, now - begun) / LASTS) : 1;
      show(progress);
      if (progress < 1) request = requestAnimationFrame(step);
      else end('done');
    };
    request = requestAnimationFrame(step);
  });
}
