/*
 * Turns the pixels around a picked place into ranges of hue, saturation and light for a
 * correction. One pass over a square window gathers sums weighted by opacity, and the means of
 * these become the centres of the ranges. Hue is averaged as a direction, since its numbers start
 * again at 360.
 */
import { hueAndSaturation, lumaOf } from '@vantora/core/grading/gradeColor.ts';
import type { SecondaryCorrection } from '@vantora/core/grading/normalizeGrading.ts';

/** Below it, what is picked is grey, which has no hue. */
const LEAST_SATURATION = 0.02;
/** How far from the picked colour a correction reaches. */
const REACH = 0.2;

/** The colours around a place in a picture, as what a correction is about. Nothing where the picture is transparent. */
export function sampleSecondaryKey(
  pixels: Uint8ClampedArray,
  width: number,
  height: number,
  x: number,
  y: number,
  radius = 2,
): SecondaryCorrection['key'] | undefined {
  const sum = { east: 0, north: 0, saturation: 0, luma: 0, alpha: 0 };
  const [column, row] = [Math.floor(x), Math.floor(y)];
  // The window is cut at the picture's edges; without that, an index could run into the
  // neighbouring row or out of the array.
  for (let down = Math.max(0, row - radius); down <= Math.min(height - 1, row + radius); down += 1) {
    for (let right = Math.max(0, column - radius); right <= Math.min(width - 1, column + radius); right += 1) {
      const at = (down * width + right) * 4;
      const [red, green, blue, alpha] = [0, 1, 2, 3].map((channel) => pixels[at + channel]! / 255) as Pixel;
      const { hue, saturation } = hueAndSaturation([red, green, blue]);
      const angle = (hue * Math.PI) / 180;
      // Hues are added as arrows, as long as they are saturated. 350° and 10° thus meet at 0°,
      // where a plain mean would say 180°, and near-greys hardly turn the result.
      sum.east += Math.cos(angle) * saturation * alpha;
      sum.north += Math.sin(angle) * saturation * alpha;
      sum.saturation += saturation * alpha;
      sum.luma += lumaOf([red, green, blue]) * alpha;
      sum.alpha += alpha;
    }
  }
  // Also keeps the divisions below from dividing by zero.
  if (sum.alpha === 0) return undefined;
  // A mean of 0.9 gives 0.7 to 1, because the upper end, 1.1, is cut.
  const around = (value: number) => ({
    min: rounded(Math.max(0, value - REACH)),
    max: rounded(Math.min(1, value + REACH)),
    softness: 0.1,
  });
  const saturation = sum.saturation / sum.alpha;
  // `atan2` answers from −180 to 180; adding 360 and taking the remainder turns −10 into 350.
  const center = ((Math.atan2(sum.north, sum.east) * 180) / Math.PI + 360) % 360;
  return {
    hue:
      saturation < LEAST_SATURATION
        ? { center: 0, range: 180, softness: 0 }
        : { center: rounded(center), range: 18, softness: 12 },
    saturation: around(saturation),
    luma: around(sum.luma / sum.alpha),
  };
}

const rounded = (value: number) => Math.round(value * 1_000) / 1_000;

type Pixel = [red: number, green: number, blue: number, alpha: number];
