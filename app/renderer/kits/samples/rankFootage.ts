import { useEffect } from 'react';
import { create } from 'zustand';
import { brightnessOf } from '../colour.ts';
import { readPixels } from '../marks/pictureFacts.ts';

const SIDE = 48;

/** What the pixels of a picture say of it: shares from 0 to 1, and how colourful it is. */
export function pictureStats(pixels: Uint8ClampedArray) {
  const count = pixels.length / 4;
  const colours = new Uint32Array(4096);
  let [clear, pale] = [0, 0];
  const opponents = [
    { sum: 0, squares: 0 },
    { sum: 0, squares: 0 },
  ];
  for (let at = 0; at < pixels.length; at += 4) {
    const [red, green, blue] = [pixels[at]!, pixels[at + 1]!, pixels[at + 2]!];
    [red - green, (red + green) / 2 - blue].forEach((value, axis) => {
      opponents[axis]!.sum += value;
      opponents[axis]!.squares += value ** 2;
    });
    if (pixels[at + 3]! < 128) {
      clear += 1;
      continue;
    }
    colours[((red >> 4) << 8) | ((green >> 4) << 4) | (blue >> 4)]! += 1;
    if (brightnessOf(red, green, blue) > 200) pale += 1;
  }
  const means = opponents.map(({ sum }) => sum / count);
  const spreads = opponents.map(({ squares }, axis) => Math.sqrt(Math.max(0, squares / count - means[axis]! ** 2)));
  return {
    clear: clear / count,
    flat: Math.max(...colours) / count,
    pale: pale / count,
    color: Math.hypot(...spreads) + 0.3 * Math.hypot(...means),
  };
}

/** Mean step in brightness from one pixel to the next: words are hard to read on a busy picture. */
function unrest(pixels: Uint8ClampedArray): number {
  let sum = 0;
  for (let at = 4; at < pixels.length; at += 4) {
    const light = (place: number) => brightnessOf(pixels[place]!, pixels[place + 1]!, pixels[place + 2]!);
    sum += Math.abs(light(at) - light(at - 4));
  }
  return sum / (pixels.length / 4 - 1);
}

interface Measured {
  score: number;
  busy: boolean;
}

/** Null for what no words can lie on: a sign, a text, a tiny picture. */
function measurePicture(picture: HTMLImageElement): Measured | null {
  const { naturalHeight: height, naturalWidth: width } = picture;
  const pixels = readPixels(picture, SIDE, SIDE);
  if (!pixels || Math.min(width, height) < 200) return null;
  const { clear, color, flat, pale } = pictureStats(pixels);
  // A page of a website has words of its own, and one ground.
  if (clear > 0.05 || flat > 0.3) return null;
  const isWide = width / height >= 1.2 && width / height <= 2.4;
  return { score: color - 60 * flat - 40 * pale + (isWide ? 30 : 0), busy: unrest(pixels) > 22 };
}

/** By path, for as long as the page is open; null for what is no footage. */
const useMeasured = create<Readonly<Record<string, Measured | null>>>(() => ({}));
const measuring = new Set<string>();

function measure(path: string) {
  if (path in useMeasured.getState() || measuring.has(path)) return;
  measuring.add(path);
  const keep = (result: Measured | null) => {
    measuring.delete(path);
    useMeasured.setState({ [path]: result });
  };
  desktop.brandKits.media(path).then(
    (address) => {
      if (!address) return keep(null);
      const picture = new Image();
      picture.crossOrigin = 'anonymous';
      picture.onload = () => keep(measurePicture(picture));
      picture.onerror = () => keep(null);
      picture.src = address;
    },
    () => keep(null),
  );
}

export interface RankedFootage {
  path: string;
  busy: boolean;
}

/** The best pictures first; nothing while one is still being measured. */
export function useRankedFootage(paths: readonly string[]): RankedFootage[] | undefined {
  const measured = useMeasured();
  const key = paths.join('\n');
  useEffect(() => {
    if (key) key.split('\n').forEach(measure);
  }, [key]);
  if (paths.some((path) => !(path in measured))) return undefined;
  return paths
    .flatMap((path) => (measured[path] ? [{ path, ...measured[path] }] : []))
    .toSorted((one, other) => other.score - one.score)
    .map(({ busy, path }) => ({ path, busy }));
}
