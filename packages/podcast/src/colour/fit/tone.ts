import { clamp, curveThrough, sampleTable } from '@vantora/core/grading/curveTables.ts';
import { type Color, mix } from '@vantora/core/grading/cubeLut.ts';
import { type Grader, lumaOf } from '@vantora/core/grading/gradeColor.ts';
import { fromLab, greyOf, lightnessOf, toLab } from './lab.ts';
import { each, quantiles } from './pictures.ts';

/** Measured and wanted black and white points, the measured middle, and how much contrast and colour is added. */
export interface Tone {
  b0: number;
  w0: number;
  bt: number;
  wt: number;
  mc0: number;
  k: number;
  s: number;
}

const usual = { k: 1.04, s: 1.04 };
/** Footage that was filmed for a grade has its contrast and colours still to come. */
const ofFlat = { k: 1.12, s: 1.25 };
/** A darkest part that is lighter than this is no black. */
const blackLimit = 8;
const blackFloor = 4;
const targetWhite = 92;
/** More light than this brings out the noise. */
const mostLift = 1.3;
const [clipsAt, clipsBelow, mayClip] = [250 / 255, 5 / 255, 0.005];
const [triesToClipLess, step] = [12, 0.01];

export function toneOf(pixels: Float32Array, isFlat: boolean): Tone {
  const [b0, mc0, w0] = quantiles(each(pixels, lumaOf), [0.01, 0.5, 0.99]) as [number, number, number];
  const bt = lightnessOf([b0, b0, b0]) > blackLimit ? greyOf(blackFloor) : b0;
  const wt = Math.max(w0, Math.min(greyOf(targetWhite), w0 * mostLift));
  const tone = { b0, w0, bt, wt, mc0, ...(isFlat ? ofFlat : usual) };
  const before = clippedShares(pixels, (color) => color);
  for (let turn = 0; turn < triesToClipLess && (tone.k > 1 || tone.s > 1); turn += 1) {
    const after = clippedShares(pixels, toner(tone));
    if (after.every((share, end) => share - before[end]! <= mayClip)) break;
    if (tone.k > 1) tone.k = Math.max(1, tone.k - step);
    else tone.s = Math.max(1, tone.s - step);
  }
  return tone;
}

function clippedShares(pixels: Float32Array, map: Grader): [bright: number, dark: number] {
  const largest = each(pixels, (color) => Math.max(...map(color)));
  const share = (is: (value: number) => boolean) =>
    largest.reduce((sum, value) => sum + Number(is(value)), 0) / largest.length;
  return [share((value) => value >= clipsAt), share((value) => value <= clipsBelow)];
}

/** How much more colour than before a light pixel may have. */
const chromaAllowance = 1.35;

export function toner({ b0, bt, k, mc0, s, w0, wt }: Tone): Grader {
  const stretch = (value: number) => bt + ((value - b0) * (wt - bt)) / Math.max(0.02, w0 - b0);
  const middle = stretch(mc0);
  const table = Float32Array.from({ length: 256 }, (_, at) => clamp(middle + (stretch(at / 255) - middle) * k, 0, 1));
  return (color) => {
    const toned = color.map((value) => sampleTable(table, value)) as Color;
    const luma = lumaOf(toned);
    const spread = toned.map((value) => clamp(luma + (value - luma) * s, 0, 1)) as Color;
    // What was nearly grey stays so: stretched shadows would show colours that nobody has seen there.
    const [was, now] = [lumaOf(color), lumaOf(spread)];
    const deviation = (one: Color, from: number) => Math.max(...one.map((value) => Math.abs(value - from)));
    const most = mix(1, chromaAllowance, clamp((lightnessOf(spread) - 15) / 25, 0, 1)) * deviation(color, was);
    const own = deviation(spread, now);
    return own <= most || own === 0 ? spread : (spread.map((value) => now + ((value - now) * most) / own) as Color);
  };
}

type Point = [input: number, output: number];
const [edge, gap, lift] = [1, 12, 6];
const targets = { black: 3, white: 93 };
const guard = { steps: 8, allowance: 0.004, spent: 0.05, back: 0.2 };

/** A curve for the lightness that sets black and white without losing what is in them. Nothing where all is well. */
export function levelsMap(pixels: Float32Array): Grader | undefined {
  const lights = each(pixels, lightnessOf);
  const [p1, p50, p99] = quantiles(lights, [0.01, 0.5, 0.995]) as [number, number, number];
  const source = endsOf(lights, (light) => light);
  let [white, black] = [1, 1];
  let points: Point[] = [];
  for (let turn = 0; turn <= guard.steps; turn += 1) {
    points = [[0, 0]];
    if (p1 >= edge && p1 <= p50 - gap && p50 - lift > 0) points.push([p1, mix(p1, clamp(targets.black, 0, p1), black)]);
    if (p50 > edge && p50 < 100 - edge) points.push([p50, p50]);
    if (p99 >= p50 + gap && p99 <= 100 - edge)
      points.push([p99, mix(p99, Math.max(p99, Math.min(targets.white, p99 * mostLift)), white)]);
    points.push([100, 100]);
    const clipped = endsOf(lights, curveThrough(points));
    const [isBright, isDark] = clipped.map((share, end) => share > source[end]! + guard.allowance) as [
      boolean,
      boolean,
    ];
    if ((!isBright || white <= guard.spent) && (!isDark || black <= guard.spent)) break;
    if (isBright) white = Math.max(0, white - guard.back);
    if (isDark) black = Math.max(0, black - guard.back);
  }
  // Half of the way: a room is as bright as it is.
  const halved = points.map(([input, output]): Point => [input, input + (output - input) / 2]);
  return halved.every(([input, output]) => Math.abs(input - output) < 0.5)
    ? undefined
    : lightnessMap(curveThrough(halved));
}

const endsOf = (lights: Float32Array, curve: (light: number) => number): [number, number] => {
  let [bright, dark] = [0, 0];
  for (const light of lights) {
    const now = curve(light);
    if (now >= 99) bright += 1;
    if (now <= 1) dark += 1;
  }
  return [bright / lights.length, dark / lights.length];
};

/** Changes how light a colour is, and nothing else of it. */
export const lightnessMap =
  (curve: (light: number) => number, chroma = 1): Grader =>
  (color) => {
    const [light, a, b] = toLab(color);
    return fromLab([clamp(curve(clamp(light, 0, 100)), 0, 100), a * chroma, b * chroma]);
  };

const log = {
  shares: [0.02, 0.25, 0.5, 0.75, 0.97],
  lights: [6, 30, 47, 65, 88],
  cluster: { share: 0.08, width: 3 },
  whiteFloor: 90,
  gap: 2,
  ceiling: 98,
  chroma: { base: 18, own: 0.4, least: 1, most: 2.2 },
};

/** Brings footage that was recorded as a logarithm to what a screen shows. */
export function logMap(pixels: Float32Array): Grader {
  const lights = each(pixels, lightnessOf);
  const found = quantiles(lights, log.shares);
  const top = quantiles(lights, [0.995])[0]!;
  const cluster = lights.reduce((sum, light) => sum + Number(light >= top - log.cluster.width), 0) / lights.length;
  const points: Point[] = [[0, 0]];
  const add = (input: number, output: number) => {
    const last = points.at(-1)!;
    if (input <= last[0] + log.gap || input >= log.ceiling) return;
    points.push([input, Math.min(log.ceiling, Math.max(output, last[1] + log.gap))]);
  };
  if (cluster >= log.cluster.share) {
    // A window or a wall is the white: all else lies on the way to it.
    const [from, at] = [found[0]!, log.lights[0]!];
    const white = Math.max(top, log.whiteFloor);
    for (const input of [...found, top]) add(input, at + ((input - from) * (white - at)) / Math.max(1, top - from));
  } else for (const [at, input] of found.entries()) add(input, log.lights[at]!);
  points.push([100, 100]);
  const colours = each(pixels, (color) => {
    const [, a, b] = toLab(color);
    return Math.hypot(a, b);
  });
  const own = Math.max(0.001, quantiles(colours, [0.75])[0]!);
  const { base, least, most, own: kept } = log.chroma;
  return lightnessMap(curveThrough(points), clamp((base + kept * own) / own, least, most));
}

/** Nothing is black or white in it, and little has colour. */
export function readsAsLog(pixels: Float32Array): boolean {
  const [p1, p99] = quantiles(each(pixels, lightnessOf), [0.01, 0.99]) as [number, number];
  const [colour] = quantiles(
    each(pixels, (color) => Math.max(...color) - Math.min(...color)),
    [0.9],
  );
  return p1 > 14 && p99 < 82 && colour! < 0.2;
}
