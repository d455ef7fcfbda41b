import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

/** Room behind the film's end, as a share of its length. */
const TAIL = 0.04;
const MOST_PIXELS_PER_SECOND = 600;

interface ScaleState {
  /** Pixels for one second of the film; "fit": the whole film in sight. */
  zoom: 'fit' | number;
  /** Pixels that the lanes have in the window. */
  width: number;
}

export const useScale = create<ScaleState>(() => ({ zoom: 'fit', width: 800 }));

function fittingScale(width: number, duration: Seconds): number {
  return width / Math.max(1, duration * (1 + TAIL));
}

export function pixelsPerSecond({ zoom, width }: ScaleState, duration: Seconds): number {
  const fitting = fittingScale(width, duration);
  return zoom === 'fit' ? fitting : Math.min(Math.max(zoom, fitting), Math.max(MOST_PIXELS_PER_SECOND, fitting));
}

/** Where the scale stands between the whole film and the closest look: 0 to 1, each step the same factor. */
export function zoomShare(state: ScaleState, duration: Seconds): number {
  const fitting = fittingScale(state.width, duration);
  const whole = Math.log(MOST_PIXELS_PER_SECOND / fitting);
  return whole > 0 ? Math.log(pixelsPerSecond(state, duration) / fitting) / whole : 0;
}

export function zoomTo(share: number, duration: Seconds): void {
  const fitting = fittingScale(useScale.getState().width, duration);
  const zoom = fitting * (MOST_PIXELS_PER_SECOND / fitting) ** Math.min(1, Math.max(0, share));
  useScale.setState({ zoom: share <= 0.001 ? 'fit' : zoom });
}
