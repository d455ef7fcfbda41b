import type { Seconds, Size, Span } from '@vantora/studio-contracts/units.ts';

/** In pixels of the frame that was looked at. */
export interface Face {
  x: number;
  y: number;
  w: number;
  h: number;
  /** Alike for the same person, of length 1; empty where only places were asked for. */
  embedding: number[];
  /** How sure the look is that this is one, up to 1. */
  score?: number;
}

export interface FaceLook {
  size: Size;
  faces: Face[];
}

/** Finds the faces in a frame. Answers nothing where the file has none at that second. */
export type LookAt = (file: string, at: Seconds, signal?: AbortSignal) => Promise<FaceLook | undefined>;

/** Where faces are along a stretch, `rate` looks a second, read in one pass: whose they are is not told. */
export type LookAlong = (file: string, stretch: Span & { rate: number }, signal?: AbortSignal) => Promise<FaceLook[]>;

/** From -1 to 1; higher for faces that are more alike. */
export const similarity = (a: readonly number[], b: readonly number[]) =>
  a.reduce((sum, value, at) => sum + value * (b[at] ?? 0), 0);

export function normalized(vector: readonly number[]): number[] {
  const length = Math.hypot(...vector);
  return length > 0 ? vector.map((value) => value / length) : [...vector];
}

/** From here on two faces are one person's. Strangers come up to 0.94, one person in another light down to 0.965. */
export const samePerson = 0.95;

export const largestOf = (faces: readonly Face[]): Face | undefined =>
  faces.reduce<Face | undefined>((best, face) => (best && best.w * best.h >= face.w * face.h ? best : face), undefined);
