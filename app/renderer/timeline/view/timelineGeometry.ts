import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { layOutTracks, type TrackLayout } from '../../studio/tracks/rowGeometry.ts';
import { useOpenLanes } from '../lanes/openLanes.ts';

/**
 * Where things stand on the screen, in the window's pixels. Gestures and whatever is drawn over the timeline ask here, so that
 * the page is measured once for all of them.
 */

export const timelineViewport = () => document.querySelector<HTMLElement>('[data-timeline-scroll-viewport]');

/** Pixels for one second, as they are drawn now; a zoom may be on its way. */
export const scaleNow = (): number => Number(timelineViewport()?.style.getPropertyValue('--pps')) || 1;

export function trackLayout(): TrackLayout {
  const { elements, collapsedGroupIds } = useStudio.getState();
  return layOutTracks(elements, collapsedGroupIds, useOpenLanes.getState().lanes);
}

const RULER = 24;

/** How many rows or lanes a page key passes: as many as are in sight from the one at `at` on. `sign`: -1 upwards. */
export function pageSize(tops: readonly number[], at: number, sign: -1 | 1): number {
  const room = (timelineViewport()?.clientHeight ?? 0) - RULER;
  return tops.filter((top) => sign * (top - tops[at]!) >= 0 && sign * (top - tops[at]!) < room).length;
}

interface Origin {
  /** Of the film's beginning, however far the view is scrolled. */
  left: number;
  /** Of the first row or head. */
  top: number;
}

let measured: Origin | undefined;

function origin(): Origin {
  if (measured) return measured;
  const [lanes, rows] = ['lanes', 'rows'].map((part) => document.querySelector(`[data-timeline-${part}]`));
  measured = { left: lanes?.getBoundingClientRect().left ?? 0, top: rows?.getBoundingClientRect().top ?? 0 };
  requestAnimationFrame(forgetPlaces);
  return measured;
}

/** For whoever scrolls or zooms, and asks again in the same frame. */
export function forgetPlaces(): void {
  measured = undefined;
}

export function timeAt({ clientX }: Pick<PointerEvent, 'clientX'>): Seconds {
  return Math.max(0, (clientX - origin().left) / scaleNow());
}

/** With the share of the row that lies above: half way down row 3 is 3.5. */
export function rowAt({ clientY }: Pick<PointerEvent, 'clientY'>): number {
  return trackLayout().geometry.getRowFromY(clientY - origin().top);
}

/** The row that a drop means: on the head of a group, its first one. */
export function dropRowAt(pointer: Pick<PointerEvent, 'clientY'>): number {
  const headed = trackLayout().geometry.getGroupFromY(pointer.clientY - origin().top);
  return headed === undefined ? rowAt(pointer) : headed + 0.5;
}
