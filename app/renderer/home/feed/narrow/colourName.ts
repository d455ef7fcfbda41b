/*
 * Names a colour by lightness, then by chroma, and only then by its hue, with the limits taken
 * from posterColours.
 */
import { posterColours, type PosterColour } from './posterColours.data.ts';

/** What people would call a colour. Its parts are 0 to 255. */
export function colourName(red: number, green: number, blue: number): PosterColour {
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)];
  const [light, chroma] = [(most + least) / 510, (most - least) / 255];
  if (light < 0.14) return 'black';
  if (chroma < 0.07) return light > 0.82 ? 'white' : 'grey';
  // Never divides by zero: equal parts have chroma 0 and have already returned.
  const sector =
    most === red
      ? (green - blue) / (most - least)
      : most === green
        ? 2 + (blue - red) / (most - least)
        : 4 + (red - green) / (most - least);
  // Lifts negative hues: 140, 40, 62 gives -13.2, so 346.8. That is past the last `until`, 344,
  // and falls back to red.
  const degrees = (sector * 60 + 360) % 360;
  if (degrees >= 12 && degrees < 50 && light < 0.42) return 'brown';
  const names = Object.entries(posterColours);
  // Takes the first limit above the hue, so the entries must stay in rising order of `until`.
  return (names.find(([, colour]) => 'until' in colour && degrees < colour.until)?.[0] ?? 'red') as PosterColour;
}
