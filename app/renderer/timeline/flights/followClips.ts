import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { between, easeInOut, within } from '../../guide/easings.ts';
import { forFrames } from '../../guide/frames.ts';
import { pixelsPerSecond, seesWhole, useScale, type Zoom } from '../../studio/tracks/timelineScale.ts';
import { scrollToShow } from '../../studio/tracks/timelineScroll.ts';
import { scaleNow, timelineViewport, trackLayout } from '../view/timelineGeometry.ts';
import { zoomToRange } from '../view/zoomToRange.ts';

const RULER = 24;
/** Milliseconds for a way of any length. */
const LASTS = { least: 120, most: 420 };
/** Pixels beside what fills the view. */
const MARGIN = 64;

interface View {
  zoom: Zoom;
  second: Seconds;
  top: number;
}

/** The view is on its way back to this one; whoever follows clips meanwhile returns there as well. */
let returning: { to: View; stop: AbortController } | undefined;

/**
 * Takes the timeline to clips that change, and back to where the person had left it. Whoever scrolls or presses there
 * meanwhile keeps the view that they have chosen.
 */
export function followClips(duration: Seconds, signal: AbortSignal) {
  const viewport = timelineViewport();
  let left = returning?.to;
  returning?.stop.abort();
  returning = undefined;
  let isPersons = false;
  const take = () => {
    isPersons = true;
    returning?.stop.abort();
  };
  const touches = ['wheel', 'pointerdown', 'keydown'] as const;
  for (const type of touches) viewport?.addEventListener(type, take, { passive: true });

  const origin = () => Number(viewport?.dataset.timelineContentOrigin);
  const leave = () => {
    left ??= { zoom: useScale.getState().zoom, second: viewport!.scrollLeft / scaleNow(), top: viewport!.scrollTop };
  };
  async function scroll(to: { left: number; top: number }, over = signal) {
    const from = { left: viewport!.scrollLeft, top: viewport!.scrollTop };
    const distance = Math.hypot(to.left - from.left, to.top - from.top);
    if (distance < 1) return;
    leave();
    await forFrames(within(distance, LASTS.least, LASTS.most), over, (progress) => {
      if (isPersons) return;
      const way = easeInOut(progress);
      viewport!.scrollTo({ left: between(from.left, to.left, way), top: between(from.top, to.top, way) });
    });
  }

  return {
    /** All of them where they fit; else as much from the first on. */
    async show(clips: readonly Pick<TimelineElement, 'start' | 'duration' | 'track'>[]): Promise<void> {
      if (!viewport || isPersons || signal.aborted || clips.length === 0) return;
      const [from, to] = [
        Math.min(...clips.map(({ start }) => start)),
        Math.max(...clips.map(({ duration: length, start }) => start + length)),
      ];
      const room = viewport.clientWidth - origin();
      if ((to - from) * scaleNow() > room - MARGIN && !seesWhole(useScale.getState(), duration)) {
        leave();
        await zoomToRange(from, to, { duration, signal });
      }
      const { geometry } = trackLayout();
      const tracks = clips.map(({ track }) => track);
      const [first, last] = [Math.min(...tracks), Math.max(...tracks)];
      const bottom = geometry.getRowTop(last) + geometry.getRowHeight(last);
      await scroll({
        left: scrollToShow(viewport.scrollLeft, room, from * scaleNow(), to * scaleNow()),
        top: scrollToShow(viewport.scrollTop, viewport.clientHeight - RULER, geometry.getRowTop(first), bottom),
      });
    },
    /** Back; at once where the person has ended the show. `isLookedAt`: the pointer is over the timeline, so it stays. */
    async end(isLookedAt: boolean): Promise<void> {
      if (left && !isPersons && !isLookedAt && viewport?.isConnected) {
        const { second, top, zoom } = left;
        const mine = { to: left, stop: new AbortController() };
        if (!signal.aborted) {
          returning = mine;
          const over = mine.stop.signal;
          const scale = pixelsPerSecond({ zoom, width: useScale.getState().width }, duration);
          const until = second + (viewport.clientWidth - origin()) / scale;
          if (Math.abs(scale / scaleNow() - 1) > 0.01) await zoomToRange(second, until, { duration, signal: over });
          else await scroll({ left: second * scaleNow(), top }, over);
          if (returning === mine) returning = undefined;
        }
        if (!mine.stop.signal.aborted && viewport.isConnected) {
          useScale.setState({ zoom, anchor: { time: second, x: 0 } });
          viewport.scrollTo({ left: second * scaleNow(), top });
        }
      }
      for (const type of touches) viewport?.removeEventListener(type, take);
    },
  };
}
