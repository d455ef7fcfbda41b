import type { Size } from '@vantora/studio-contracts/units.ts';
import { cpus, freemem, totalmem } from 'node:os';

/** Bytes that a page may come to hold, for each pixel of its pictures and besides. */
const LANE_BYTES = { perPixel: 120, besides: 100e6 };

/** As many pages as there are cores and memory for: a film that needs them all leaves the encoder little to do. */
export function mostFramePages({ width, height }: Size): number {
  // macOS counts what it could free at once as used.
  const room = process.platform === 'darwin' ? totalmem() / 2 : freemem() * 0.7;
  const fit = Math.floor(room / (width * height * LANE_BYTES.perPixel + LANE_BYTES.besides));
  return Math.max(1, Math.min(cpus().length, fit));
}

/** Those that draw at once when a film begins. With as many, most films leave the encoder no pause. */
export function usualFramePages(size: Size): number {
  return Math.min(mostFramePages(size), Math.max(1, Math.round((cpus().length * 3) / 8)));
}
