import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

/** Room behind the film's end, as a share of its length. */
export const TAIL = 0.04;
const MOST_PIXELS_PER_SECOND = 600;

/** A moment that stays at its place while the scale changes around it. `x`: pixels from the left edge of the lanes. */
export interface ZoomAnchor {
  time: Seconds;
  x: number;
}

/** Pixels for one second of the film; "fit": the whole film in sight, or one of the length that it had before edits. */
export type Zoom = 'fit' | { fitted: Seconds } | number;

interface ScaleState {
  zoom: Zoom;
  /** Pixels that the lanes have in the window. */
  width: number;
  /** Of the latest change; none: the playhead, or the middle of the view where that is out of sight. */
  anchor: ZoomAnchor | null;
}

export const useScale = create<ScaleState>(() => ({ zoom: 'fit', width: 800, anchor: null }));

type Scale = Pick<ScaleState, 'zoom' | 'width'>;

export function fittingScale(width: number, duration: Seconds): number {
  return width / Math.max(1, duration * (1 + TAIL));
}

export const pixelsPerSecond = ({ zoom, width }: Scale, duration: Seconds): number =>
  typeof zoom === 'number' ? zoom : fittingScale(width, zoom === 'fit' ? duration : zoom.fitted);

/** Such a view has nowhere to scroll to. */
export const seesWhole = ({ zoom }: Pick<Scale, 'zoom'>, duration: Seconds): boolean =>
  zoom === 'fit' || (typeof zoom === 'object' && duration <= zoom.fitted);

/** Where the scale stands between the whole film and the closest look: 0 to 1, each step the same factor. */
export function zoomShare(state: Scale, duration: Seconds): number {
  const fitting = fittingScale(state.width, duration);
  const whole = Math.log(MOST_PIXELS_PER_SECOND / fitting);
  return whole > 0 ? Math.min(1, Math.max(0, Math.log(pixelsPerSecond(state, duration) / fitting) / whole)) : 0;
}

export function zoomTo(share: number, duration: Seconds, anchor: ZoomAnchor | null = null): void {
  const fitting = fittingScale(useScale.getState().width, duration);
  const zoom = fitting * (MOST_PIXELS_PER_SECOND / fitting) ** Math.min(1, Math.max(0, share));
  useScale.setState({ zoom: share <= 0.001 ? 'fit' : zoom, anchor });
}

/** Before an edit that may change the film's length: what the person sees does not shrink or grow by it. */
export function pinScale(duration: Seconds): void {
  if (useScale.getState().zoom === 'fit') useScale.setState({ zoom: { fitted: duration }, anchor: null });
}

/** After such an edit: a film that has become less than half as long is seen whole, not small in a corner. */
export function fitShorter(duration: Seconds): void {
  const state = useScale.getState();
  const isSmall = duration > 0 && pixelsPerSecond(state, duration) < fittingScale(state.width, duration) / 2;
  if (isSmall) useScale.setState({ zoom: 'fit', anchor: null });
}
