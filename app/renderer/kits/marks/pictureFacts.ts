import { create } from 'zustand';
import { brightnessOf } from '../colour.ts';

/** What a loaded picture tells about the ground that it wants. */
export interface PictureFacts {
  width: number;
  height: number;
  /** Opaque to its corners: a tile of its own. */
  tile: boolean;
  /** From 0 to 255; null where a foreign site keeps its pixels to itself. */
  light: number | null;
}

const SIDE = 16;
const corners = [0, SIDE - 1, SIDE * (SIDE - 1), SIDE * SIDE - 1];

export function loadedPictureFacts(picture: HTMLImageElement): PictureFacts {
  const size = { width: picture.naturalWidth || SIDE, height: picture.naturalHeight || SIDE };
  const pixels = readPixels(picture, SIDE, SIDE);
  if (!pixels) return { ...size, tile: false, light: null };
  return { ...size, tile: corners.every((corner) => pixels[corner * 4 + 3]! >= 250), light: lightness(pixels) };
}

export function readPixels(picture: HTMLImageElement, width: number, height: number): Uint8ClampedArray | null {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  try {
    const context = canvas.getContext('2d', { willReadFrequently: true });
    context?.drawImage(picture, 0, 0, width, height);
    return context?.getImageData(0, 0, width, height).data ?? null;
  } catch {
    return null;
  }
}

/** Of what can be seen of it; null where there is nothing. */
function lightness(pixels: Uint8ClampedArray): number | null {
  let [sum, weight] = [0, 0];
  for (let at = 0; at < pixels.length; at += 4) {
    const alpha = pixels[at + 3]! / 255;
    sum += alpha * brightnessOf(pixels[at]!, pixels[at + 1]!, pixels[at + 2]!);
    weight += alpha;
  }
  return weight > 0 ? sum / weight : null;
}

/** Square enough to stand in a small tile. */
export const suitsTile = ({ height, width }: PictureFacts): boolean =>
  Math.max(width, height) / Math.min(width, height) <= 1.5;

/** Under a mark: what it was drawn for, so that it can be read on any ground. Nothing for one that brings its own. */
export function plateFor({ light, tile }: PictureFacts, surface: number): string | undefined {
  if (tile || light === null || Math.abs(light - surface) >= 70) return undefined;
  return light > 128 ? '#1d1d1b' : '#fff';
}

/** By a mark's path, for all tiles of the page; null for one that did not load. */
export const useFacts = create<Readonly<Record<string, PictureFacts | null>>>(() => ({}));

/** What did not load may load for whoever shows it next: the network was away. */
export function forgetFailures(paths: readonly string[]): void {
  const all = useFacts.getState();
  const failed = paths.filter((path) => all[path] === null);
  if (failed.length > 0)
    useFacts.setState(Object.fromEntries(Object.entries(all).filter(([path]) => !failed.includes(path))), true);
}

export const keepFacts = (path: string, facts: PictureFacts | null): void => useFacts.setState({ [path]: facts });
