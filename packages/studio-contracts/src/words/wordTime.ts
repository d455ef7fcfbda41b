import { roundForSource } from '../roundForSource.ts';
import type { Seconds } from '../units.ts';

/** Times closer than this are the same moment: far below a frame, above what rounding to milliseconds moves. */
export const SAME_MOMENT: Seconds = 0.0015;

/** How far the edges of spoken words may be off: recognisers hear them within about a frame. */
export const SNAP_S: Seconds = 0.04;

/** Clip times are written in whole milliseconds. */
export const roundTime: (time: Seconds) => Seconds = roundForSource;
