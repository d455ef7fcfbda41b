/*
 * Helps an agent judge a selection, by sight and by a check of its box. One function tints the
 * picture by the mask and encodes it as a JPEG; the other counts selected pixels just inside the
 * box's sides. Both expect a mask with one byte per pixel, in the size of the picture it belongs
 * to.
 */
import type { SelectionPrompts } from '@vantora/studio-contracts/media/pictureSelection.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import type { Rgb } from './raster.ts';

const leftOut = [255, 0, 255];

/** For an agent's eyes: what is left out is magenta. */
export async function drawOverlay({ data, height, width }: Rgb, alpha: Uint8Array | undefined): Promise<Uint8Array> {
  const drawn = Uint8Array.from(data);
  for (let at = 0; alpha && at < alpha.length; at++) {
    // Fully left out means 70 percent magenta, so the picture still shows through: a green of 200
    // falls to 60.
    const out = (1 - alpha[at]! / 255) * 0.7;
    for (let channel = 0; channel < 3; channel++)
      drawn[at * 3 + channel] = Math.round(drawn[at * 3 + channel]! * (1 - out) + leftOut[channel]! * out);
  }
  return (await openPicture(drawn, { raw: { width, height, channels: 3 } })).jpeg({ quality: 80 }).toBuffer();
}

const band = 3;
const leastPixels = 15;

/** The sides of the box that seem to cut through what is selected. */
export function clippedSides(
  alpha: Uint8Array,
  { height, width }: Size,
  box: NonNullable<SelectionPrompts['box']>,
): string[] {
  const [left, top, right, bottom] = box.map(Math.round) as [number, number, number, number];
  const count = (fromX: number, fromY: number, toX: number, toY: number) => {
    let kept = 0;
    for (let y = Math.max(0, fromY); y < Math.min(height, toY); y++)
      for (let x = Math.max(0, fromX); x < Math.min(width, toX); x++) if (alpha[y * width + x]! > 127) kept++;
    return kept >= leastPixels;
  };
  // A side on the picture's own edge is passed over, as nothing lies beyond it. Strips are three
  // pixels deep, so a selection touching a side along five pixels reaches 15 and is reported,
  // while four give only 12.
  return [
    top > 0 && count(left, top, right, top + band) && 'top',
    right < width - 1 && count(right - band, top, right, bottom) && 'right',
    bottom < height - 1 && count(left, bottom - band, right, bottom) && 'bottom',
    left > 0 && count(left, top, left + band, bottom) && 'left',
  ].filter((side) => side !== false);
}
