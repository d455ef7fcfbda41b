import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { ZoomAnchor } from './timelineScale.ts';

/** Share of the lanes' width behind which the playhead takes the view along. */
const FOLLOW = 0.75;
/** Pixels that stay free beside what was brought into sight. */
const MARGIN = 24;

/** Where the view must stand for the anchor to keep its place. */
export function anchoredScroll({ time, x }: ZoomAnchor, pixelsPerSecond: number): number {
  return Math.max(0, time * pixelsPerSecond - x);
}

interface Follow {
  scrollLeft: number;
  /** The last place that the view can reach. */
  most: number;
  /** Pixels of the lanes in sight. */
  room: number;
  /** The playhead's distance from the film's beginning. */
  playhead: number;
}

/** The playhead runs up to the follow line, then the film passes below it. */
export function followPlayhead({ scrollLeft, most, room, playhead }: Follow): number {
  const within = (left: number) => Math.min(Math.max(0, left), Math.max(0, most));
  if (!Number.isFinite(playhead) || !(room > 0)) return within(scrollLeft);
  if (playhead > scrollLeft + room * FOLLOW) return within(playhead - room * FOLLOW);
  return within(playhead < scrollLeft ? playhead : scrollLeft);
}

/** The nearest place of the view from which a stretch is seen; its beginning where it is longer than the view. */
export function scrollToShow(scroll: number, room: number, from: number, to: number): number {
  if (from - MARGIN < scroll || to - from > room - 2 * MARGIN) {
    return from >= scroll && to <= scroll + room ? scroll : Math.max(0, from - MARGIN);
  }
  return to + MARGIN > scroll + room ? to + MARGIN - room : scroll;
}

/** A scale and anchor by which a stretch fills the view. */
export function scaleOfRange(start: Seconds, end: Seconds, room: number) {
  const scale = (room - 2 * MARGIN) / Math.max(end - start, 0.05);
  return { scale, anchor: { time: start, x: MARGIN } };
}

/**
 * The way from one scale to another about the one point that stands still: equal steps multiply the scale by equal factors.
 * With equal scales it is a pan.
 */
export function zoomPath(from: ZoomAnchor & { scale: number }, to: ZoomAnchor & { scale: number }) {
  const isPan = Math.abs(from.scale - to.scale) < 1e-6;
  // Both views show this moment at the same place.
  const still = isPan ? 0 : (to.time - from.time) / (1 / from.scale - 1 / to.scale);
  return (progress: number) => {
    const eased = 1 - (1 - progress) ** 3;
    const scale = from.scale * (to.scale / from.scale) ** eased;
    if (isPan) return { scale, anchor: { time: from.time + (to.time - from.time) * eased, x: to.x } };
    return { scale, anchor: { time: from.time + still / from.scale, x: to.x + still } };
  };
}
