import type { GraphicsLook } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import { chromaOf, contrast, hexOf, type Lab, labOf, labOfHex, withChroma } from './lab.ts';

export type Palette = Pick<GraphicsLook, 'panel' | 'text' | 'accent'>;

/** Red, green and blue, a byte each. */
export interface Frame extends Size {
  rgb: Uint8Array;
}

export const defaultPanel = '#16181d';
const defaultAccent = '#e5a93b';
const texts = ['#f7f4ee', '#17181c'] as const;

const clusters = 6;
const rounds = 10;
const mostSamples = 6000;
/** A panel is nearly grey, and so dark or light that words on it are read at a glance. */
const panel = { chroma: 8, dark: 13, light: 95 };
const leastAccentChroma = 12;
const accentChroma = 58;
/** Of large words and bars. */
const accentContrast = 4.5;

export const readableOn = (ground: string): string =>
  contrast(texts[1], ground) > contrast(texts[0], ground) ? texts[1] : texts[0];

/** The colours of the room, so that graphics belong to it; nobody's skin. `faces`: shares of each frame. */
export function paletteOf(frames: readonly Frame[], faces: readonly (readonly Box[])[]): Palette {
  if (!frames.length) throw new Error('There are no frames to take colors from.');
  const outside = frames.flatMap((frame, at) => samplesOf(frame, faces[at] ?? []));
  const all = outside.length ? outside : frames.flatMap((frame) => samplesOf(frame, []));
  const samples = all.filter((_, at) => at % Math.ceil(all.length / mostSamples) === 0);
  const lights = samples.map(({ l }) => l).toSorted((a, b) => a - b);
  const isDark = lights[lights.length >> 1]! < 50;
  const found = clusterColours(samples).toSorted((a, b) => a.l - b.l);

  const ground = isDark ? found[0]! : found.at(-1)!;
  const soft = withChroma(ground, Math.min(chromaOf(ground), panel.chroma));
  const colour = hexOf({ ...soft, l: isDark ? Math.min(soft.l, panel.dark) : Math.max(soft.l, panel.light) });
  const strongest = found.reduce((best, one) => (chromaOf(one) > chromaOf(best) ? one : best));
  const own = chromaOf(strongest) < leastAccentChroma ? labOfHex(defaultAccent) : withChroma(strongest, accentChroma);
  return { panel: colour, text: readableOn(colour), accent: readableAccent(hexOf(own), colour) };
}

/** The accent, lighter or darker until it can be read on the panel. */
export function readableAccent(accent: string, ground: string): string {
  const step = labOfHex(ground).l < 50 ? 2 : -2;
  let colour = labOfHex(accent);
  let hex = accent;
  while (contrast(hex, ground) < accentContrast && (step > 0 ? colour.l < 100 : colour.l > 0)) {
    colour = { ...colour, l: colour.l + step };
    hex = hexOf(colour);
  }
  return hex;
}

function samplesOf({ height, rgb, width }: Frame, faces: readonly Box[]): Lab[] {
  const samples: Lab[] = [];
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [((at % width) + 0.5) / width, (Math.floor(at / width) + 0.5) / height];
    const isFace = faces.some(
      (face) => x >= face.x && x <= face.x + face.width && y >= face.y && y <= face.y + face.height,
    );
    if (!isFace) samples.push(labOf(rgb.subarray(at * 3, at * 3 + 3) as unknown as number[]));
  }
  return samples;
}

const distance = (one: Lab, other: Lab) => (one.l - other.l) ** 2 + (one.a - other.a) ** 2 + (one.b - other.b) ** 2;

/** The middles of groups of like colours. They begin spread over light and dark, so that the same frames give the same. */
function clusterColours(samples: readonly Lab[]): Lab[] {
  const byLight = samples.toSorted((a, b) => a.l - b.l);
  let middles = Array.from(
    { length: clusters },
    (_, at) => byLight[Math.floor(((at + 0.5) * byLight.length) / clusters)]!,
  );
  for (let round = 0; round < rounds; round++) {
    const sums = middles.map(() => ({ l: 0, a: 0, b: 0, count: 0 }));
    for (const sample of samples) {
      let nearest = 0;
      for (let at = 1; at < middles.length; at++)
        if (distance(sample, middles[at]!) < distance(sample, middles[nearest]!)) nearest = at;
      const sum = sums[nearest]!;
      sum.l += sample.l;
      sum.a += sample.a;
      sum.b += sample.b;
      sum.count++;
    }
    middles = sums.map(({ a, b, count, l }, at) =>
      count ? { l: l / count, a: a / count, b: b / count } : middles[at]!,
    );
  }
  return middles;
}
