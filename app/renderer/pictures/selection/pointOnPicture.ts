import { offsetOf } from '@vantora/core/runtime/looks/fitPicture.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import type { PicturePoint } from './selection.ts';

/** A place on an element that shows a picture, in pixels of the element's frame. */
export interface ShownPoint {
  x: number;
  y: number;
  frame: Size;
  /** The element's `object-fit`. */
  fit: string | undefined;
  /** The element's `object-position`. */
  position?: string | undefined;
}

/** Which pixel of the picture is seen there; null beside the picture. */
export function pointOnPicture(
  { x, y, frame, fit = 'fill', position = '50% 50%' }: ShownPoint,
  { width, height }: Size,
): PicturePoint | null {
  const [across, down] = [frame.width / width, frame.height / height];
  const even: Record<string, number> = {
    contain: Math.min(across, down),
    cover: Math.max(across, down),
    none: 1,
    'scale-down': Math.min(1, across, down),
  };
  const [wide, high] = [even[fit] ?? across, even[fit] ?? down];
  const [left = '50%', top = '50%'] = position.split(' ');
  const column = Math.floor((x - offsetOf(left, frame.width - width * wide)) / wide);
  const row = Math.floor((y - offsetOf(top, frame.height - height * high)) / high);
  return column >= 0 && column < width && row >= 0 && row < height ? [column, row] : null;
}
