import { parseCssColor } from '@vantora/kit/colour/cssColour.ts';
import { contrast } from '../frame/appearance/themeColours.ts';

/** "rgb(29 59 83)" is "#1d3b53"; null for what is no colour. */
export function hexOf(colour: string): string | null {
  const read = parseCssColor(colour);
  return read && `#${[read.red, read.green, read.blue].map((part) => part.toString(16).padStart(2, '0')).join('')}`;
}

/** How bright a colour looks, from 0 to 255; null for what is no colour. */
export function brightness(colour: string): number | null {
  const read = parseCssColor(colour);
  return read && brightnessOf(read.red, read.green, read.blue);
}

export const brightnessOf = (red: number, green: number, blue: number): number =>
  0.299 * red + 0.587 * green + 0.114 * blue;

const [DARK, LIGHT] = ['#1d1d1b', '#ffffff'];

/** What is best read on a colour of a kit. */
export function inkOn(colour: string): string {
  const ground = hexOf(colour) ?? LIGHT;
  return contrast(ground, DARK) >= contrast(ground, LIGHT) ? DARK : LIGHT;
}

/** How far a colour is from grey, from 0 to 255. */
export const colourfulness = (red: number, green: number, blue: number): number =>
  Math.max(red, green, blue) - Math.min(red, green, blue);
