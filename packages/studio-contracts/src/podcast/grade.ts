import type { ProjectPath } from '../units.ts';

export const gradeControls = [
  ...(['exposure', 'shadows', 'highlights', 'blacks', 'whites'] as const),
  ...(['temperature', 'tint', 'contrast', 'vibrance', 'saturation'] as const),
];

/** Each from -1 to 1; what is missing is 0. */
export type GradeControls = Partial<Record<(typeof gradeControls)[number], number>>;

export interface CameraGrade extends GradeControls {
  /** The cube in use. */
  lut?: ProjectPath;
  /** The cube that was fitted to this camera's pictures. */
  base?: ProjectPath;
  /** How much of the fitted cube is used, from 0 to 1. */
  strength?: number;
  /** Baked over the fitted cube. */
  after?: GradeControls;
}

export interface GradeProgress {
  step: 'stills' | 'fit' | 'set';
  done: number;
  total: number;
  camera: string | null;
}

export interface Graded {
  cameras: number;
  /** Of these, how many are left as they were shot. */
  asShot: number;
  entryId: string | null;
  look?: string;
  byCamera?: { camera: string; graded: boolean; reason: string | null }[];
}
