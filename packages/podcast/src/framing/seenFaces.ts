import type { FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** Its box as shares of the camera's picture. */
export interface SeenFace {
  x: number;
  y: number;
  w: number;
  h: number;
  /** How sure the look was that it is one, up to 1. */
  score: number;
  /** Alike for the same person; empty where it could not be told. */
  embedding: number[];
}

export interface FaceSample {
  t: FileSeconds;
  faces: SeenFace[];
}

/** The faces of a file at one moment of it. Nothing where it has no picture there. */
export type LookAtFaces = (rel: string, t: FileSeconds) => Promise<SeenFace[] | undefined>;

/** From one look to the next. */
export const lookEvery: Seconds = 2;

/** Moments on a grid of the file, so that another cut finds them looked at; a short piece gets the one nearest to it. */
export function lookTimes({ duration, mediaStart }: { mediaStart: FileSeconds; duration: Seconds }): FileSeconds[] {
  const [first, last] = [Math.ceil(mediaStart / lookEvery), Math.floor((mediaStart + duration) / lookEvery)];
  if (last < first) return [Math.round((mediaStart + duration / 2) / lookEvery) * lookEvery];
  return Array.from({ length: last - first + 1 }, (_, at) => (first + at) * lookEvery);
}

/** The middle one; nothing of none. */
export const medianOf = (values: readonly number[]): number | undefined =>
  values.toSorted((a, b) => a - b)[values.length >> 1];
