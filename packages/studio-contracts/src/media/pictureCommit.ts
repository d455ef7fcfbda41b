import type { Folder, ProjectPath } from '../units.ts';
import type { PictureMask, SelectionPrompts } from './pictureSelection.ts';

/** Laid over a cut-out. */
export interface CutoutTexture {
  id: string;
  projectPath: ProjectPath;
  /** From 0 to 1. */
  strength: number;
  /** A blend mode of CSS. */
  blend: string;
  /** 1: as large as it is. */
  scale: number;
  /** "#" and six digits. */
  tint: string | null;
}

export interface CutoutStyles {
  outline: boolean;
  shadow: boolean;
  texture: CutoutTexture | null;
}

/** A picture without the thing that was on it, as `image:fill` has made it. */
export interface FilledPicture {
  workSize: number;
  /** By how many pixels the hole was grown. */
  dilate: number;
  png: Uint8Array;
}

interface PictureChange {
  projectId: Folder;
  assetPath: ProjectPath;
  imageKey: string;
  /** The element that shows the picture. Without one the result is a file of the project, and no more. */
  targetVnaId: string | null;
  targetSelector: string | null;
  targetFile?: ProjectPath;
  /** What the thing is called. */
  label: string | null;
  /** What is kept, or, for a removed object, what went. */
  mask: PictureMask;
  prompts: SelectionPrompts;
  /** An earlier result that this one replaces. */
  corrects?: ProjectPath;
}

export type PictureCommit = PictureChange &
  (
    | { verb: 'removeObject'; fill: FilledPicture }
    | { verb: 'cutOut' | 'removeBackground'; styles?: CutoutStyles; replacesVnaId?: string | null }
  );

export type PictureVerb = PictureCommit['verb'];

export interface PictureCommitted {
  /** The new picture first. */
  files: ProjectPath[];
  /** The element that shows the result, when one does. */
  vnaId?: string;
  elementId?: string;
  historyEntryId: string;
}
