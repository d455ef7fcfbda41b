import type { ProjectPath } from '../units.ts';

/** What the person clicked on a picture, in pixels of its preview. */
export interface SelectionPrompts {
  points: [x: number, y: number][];
  /** For each point: 1 belongs to the thing, 0 does not. */
  labels: (0 | 1)[];
  box?: [left: number, top: number, right: number, bottom: number] | null;
}

export interface ProposedSelection {
  prompts: SelectionPrompts;
  /** Which of the three masks, from the smallest. */
  pick: 0 | 1 | 2;
  label: string;
}

/** One byte for each pixel: 0 out, 255 in. */
export interface PictureMask {
  width: number;
  height: number;
  bytes: Uint8Array;
}

export interface PictureElement {
  vnaId: string;
  file: ProjectPath;
}
