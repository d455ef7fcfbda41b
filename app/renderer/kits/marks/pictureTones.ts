/*
 * Reduces RGBA pixels to three hex colours by counting them in coarse bins and averaging each bin.
 * Pixels that are mostly clear, near white or near black are left out first, so a picture of
 * nothing else gives null. The fullest bin is the dominant colour, from which the dark tone is
 * mixed.
 */
import { colourfulness } from '../colour.ts';

type Rgb = [red: number, green: number, blue: number];

const hexOf = (colour: Rgb) => `#${colour.map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')}`;
const toward = (colour: Rgb, end: number, share: number) => colour.map((part) => part + (end - part) * share) as Rgb;
const distance = (one: Rgb, other: Rgb) => Math.hypot(...one.map((part, at) => part - other[at]!));

/** The colour that a picture has most of, a dark one beside it and an accent; null for one that is clear, white or black. */
export function pictureTones(pixels: Uint8ClampedArray): [dominant: string, dark: string, accent: string] | null {
  const bins = new Map<number, { count: number; sums: Rgb }>();
  let counted = 0;
  for (let at = 0; at < pixels.length; at += 4) {
    const colour: Rgb = [pixels[at]!, pixels[at + 1]!, pixels[at + 2]!];
    const isNearWhite = colour.every((part) => part > 235);
    const isNearBlack = colour.every((part) => part < 25);
    if (pixels[at + 3]! < 128 || isNearWhite || isNearBlack) continue;
    // The top three bits of each channel make the key, so there are at most 512 bins: (200, 40,
    // 90) gives 6, 1 and 2, and the key 394.
    const key = ((colour[0] >> 5) << 6) | ((colour[1] >> 5) << 3) | (colour[2] >> 5);
    const bin = bins.get(key) ?? { count: 0, sums: [0, 0, 0] };
    bin.count += 1;
    bin.sums = bin.sums.map((sum, part) => sum + colour[part]!) as Rgb;
    bins.set(key, bin);
    counted += 1;
  }
  const means = [...bins.values()]
    .toSorted((one, other) => other.count - one.count)
    .map(({ count, sums }) => ({ share: count / counted, colour: sums.map((sum) => sum / count) as Rgb }));
  const dominant = means[0]?.colour;
  if (!dominant) return null;
  // Bins run from the fullest down, so the commonest that passes is taken. The share is of the
  // counted pixels, not of the whole picture.
  const accent = means.find(
    ({ colour, share }) => share >= 0.08 && colourfulness(...colour) > 48 && distance(colour, dominant) > 120,
  );
  // With no accent found, the dominant is lightened halfway to white: a part of 200 becomes 228,
  // and 80 in the dark tone.
  return [hexOf(dominant), hexOf(toward(dominant, 0, 0.6)), hexOf(accent?.colour ?? toward(dominant, 255, 0.5))];
}
