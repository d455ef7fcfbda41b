import type { ProjectPath } from '../units.ts';

/** What the person marked on a picture, in its own pixels, turned as pages show it. */
export interface SelectionPrompts {
  points: [x: number, y: number][];
  /** For each point: 1 belongs to the thing, 0 does not. */
  labels: (0 | 1)[];
  box: [left: number, top: number, right: number, bottom: number] | null;
}

/** Of what a single click may mean: 0 is the largest. */
export type SelectionPick = 0 | 1 | 2;

export interface ProposedSelection {
  prompts: SelectionPrompts;
  pick: SelectionPick;
  /** What the thing is called; empty when nobody knows. */
  label: string;
}

export interface PictureMask {
  width: number;
  height: number;
  /** A byte for each pixel, row by row: 0 out, 255 in. */
  alpha: Uint8Array;
  /** How many pixels are kept, by half or more. */
  area: number;
}

/** `preview` is smaller than the picture, and its edge is rough; `image:finalize` makes the mask for a `token`. */
export interface PictureSelection {
  token: string;
  preview: PictureMask;
}

export interface PictureElement {
  vnaId: string;
  file?: ProjectPath;
}
