import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** Frames of a re-performance are counted at this rate, whatever its files have. */
export const planRate = 24;

/** From one frame until before another. */
export interface Stretch {
  start: number;
  end: number;
}

/** What one take is made for. Those of a shot overlap, so that there is room for a seam. */
export interface PieceCut extends Stretch {
  name: string;
  /** Number of its shot. */
  shot: number;
  /** How much of a take is used, from `start` on. */
  use: number;
}

export const framesIn = (seconds: Seconds): number => Math.round(seconds * planRate);
export const secondsOf = (frames: number): Seconds => frames / planRate;
