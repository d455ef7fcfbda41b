import type { Size } from '@vantora/studio-contracts/units.ts';
import type { PicturePoint } from './selection.ts';

/** A place on an element that shows a picture, in pixels of the element's frame. */
export interface ShownPoint {
  x: number;
  y: number;
  frame: Size;
  /** The element's `object-fit`. */
  fit: string | undefined;
}

/** Which pixel of the picture is seen there; null beside the picture. */
export function pointOnPicture({ x, y, frame, fit }: ShownPoint, { width, height }: Size): PicturePoint | null {
  const [across, down] = [frame.width / width, frame.height / height];
  const even = fit === 'cover' ? Math.max(across, down) : Math.min(across, down);
  const isStretched = fit === 'fill';
  const column = Math.floor((x - frame.width / 2) / (isStretched ? across : even) + width / 2);
  const row = Math.floor((y - frame.height / 2) / (isStretched ? down : even) + height / 2);
  return column >= 0 && column < width && row >= 0 && row < height ? [column, row] : null;
}
