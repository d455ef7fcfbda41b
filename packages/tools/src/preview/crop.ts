import type { Bounds, Size } from '@vantora/studio-contracts/units.ts';

/** Pixels of the film around what is shown closer, and the least that is shown. */
const margin = 24;
const smallest: Size = { width: 320, height: 180 };

/** A part of the frame with the box in its middle, or as near to it as the frame's edge allows. */
export function cropAround({ left, top, width, height }: Bounds, frame: Size): Bounds {
  const fit = (start: number, length: number, least: number, whole: number) => {
    const size = Math.round(Math.min(whole, Math.max(least, length + 2 * margin)));
    return [Math.max(0, Math.min(whole - size, Math.round(start + length / 2 - size / 2))), size] as const;
  };
  const [x, wide] = fit(left, width, smallest.width, frame.width);
  const [y, high] = fit(top, height, smallest.height, frame.height);
  return { left: x, top: y, width: wide, height: high };
}
