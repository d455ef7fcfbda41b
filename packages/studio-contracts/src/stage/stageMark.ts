import type { ProjectPath } from '../units.ts';

/** x and y, pixels of the composition's declared size unless the owner says otherwise. */
export type Points = [x: number, y: number][];

/** Something the person drew on the picture: a pin, an arrow, a circle … */
export interface StageMark {
  kind: string;
  points: Points;
  strokes?: Points[];
  colors?: string[];
  sizes?: string[];
}

/** A picture of the film, kept with the request it was taken for. */
export interface Still {
  path: ProjectPath;
  width: number;
  height: number;
  label?: string;
}

/** A number on such a picture, where something was pointed at: shares of its width and height. */
export interface StillMark {
  number: number;
  at: [x: number, y: number];
}
