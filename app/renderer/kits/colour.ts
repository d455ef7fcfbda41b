import { parseCssColor } from '@vantora/kit/colour/cssColour.ts';

/** How bright a colour looks, from 0 to 255; null for what is no colour. */
export function brightness(colour: string): number | null {
  const read = parseCssColor(colour);
  return read && brightnessOf(read.red, read.green, read.blue);
}

export const brightnessOf = (red: number, green: number, blue: number): number =>
  0.299 * red + 0.587 * green + 0.114 * blue;

/** Words on a colour of a kit. */
export const inkOn = (colour: string): string => ((brightness(colour) ?? 255) > 153 ? '#1d1d1b' : '#fff');

/** How far a colour is from grey, from 0 to 255. */
export const colourfulness = (red: number, green: number, blue: number): number =>
  Math.max(red, green, blue) - Math.min(red, green, blue);
