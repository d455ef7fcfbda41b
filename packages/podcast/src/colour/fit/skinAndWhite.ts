/*
 * Measures how far the white of a room and the skin of faces are off in colour, and builds graders
 * that correct them. whiteOf picks wall pixels from the source, sends them through the tone grader
 * and answers gains, or the reason why it holds back; whitener turns that answer into a grader.
 * The gains and their brightness points belong to colours after tone, so that grader has to run
 * behind the same chain. For skin, skinIn chooses pixels, skinFixOf decides on a turn and a gain,
 * and skinMap applies them to nearby hues.
 */
import { clamp } from '@vantora/core/grading/curveTables.ts';
import { type Color, mix } from '@vantora/core/grading/cubeLut.ts';
import { type Grader, lumaOf } from '@vantora/core/grading/gradeColor.ts';
import { chromaOf, fromLab, fromLinear, lightnessOf, toLab, toLinear } from './lab.ts';
import { colorAt, each, meanOf, quantiles } from './pictures.ts';

/** Gains for the dark and the bright third of what is white in the room; or why they are left alone. */
export type White = { dark: Color; bright: Color; at: [number, number]; backoff: number } | { held: string };

/**
 * `lights` bounds the L* and `chroma` the C* of a single wall pixel; `least` is the share of
 * pixels needed; `coloured` and `neutral` are held against the C* of the mean, before and after
 * tone.
 */
const wall = { least: 0.06, lights: [32, 92], chroma: 22, coloured: 16, neutral: 1.5 };
const mostGain = 0.35;
/** Of skin, as C*. */
const skinLimit = 32;

function wallOf(pixels: Float32Array): Float32Array {
  const found: number[] = [];
  for (let at = 0; at < pixels.length / 3; at += 1) {
    const color = colorAt(pixels, at);
    const light = lightnessOf(color);
    if (light > wall.lights[0]! && light < wall.lights[1]! && !isSkin(color) && chromaOf(color) < wall.chroma)
      found.push(...color);
  }
  return Float32Array.from(found);
}

const linear = (color: Color) => color.map(toLinear) as Color;

/** `source`: as it was shot; `chain`: after tone. `skin`: skin of the faces, after tone. */
export function whiteOf(source: Float32Array, chain: Grader, skin: Float32Array): White {
  const samples = wallOf(source);
  // An empty source gives 0 / 3, which is below `least`; past that check there are samples, so
  // their mean exists.
  const share = samples.length / Math.max(3, source.length);
  const percent = (value: number) => (value * 100).toFixed(1);
  if (share < wall.least) return { held: `white covers ${percent(share)}% < ${percent(wall.least)}%` };
  const own = chromaOf(meanOf(samples)!);
  if (own > wall.coloured) {
    return { held: `source wall C* ${own.toFixed(2)} > ${wall.coloured}: a colored surface (paint/gel/screen)` };
  }
  const colours = Array.from({ length: samples.length / 3 }, (_, at) => linear(chain(colorAt(samples, at))));
  const chained = chromaOf(meanOf(Float32Array.from(colours.flat()))!.map(fromLinear) as Color);
  if (chained <= wall.neutral)
    return { held: `chain wall already neutral (C* ${chained.toFixed(2)} <= ${wall.neutral})` };
  const [low, high] = quantiles(Float32Array.from(colours, lumaOf), [0.33, 0.67]) as [number, number];
  const gainsOf = (part: readonly Color[]): Color => {
    const mean = meanOf(Float32Array.from((part.length ? part : colours).flat()))!;
    // The limit is on the logarithm: a channel at twice the luma asks for 0.5, whose log of -0.69
    // is cut to -0.35, a gain of about 0.70.
    const gains = mean.map((value) =>
      Math.exp(clamp(Math.log(lumaOf(mean) / Math.max(value, 1e-4)), -mostGain, mostGain)),
    );
    // The largest gain becomes 1, so gains only take away; whitener gives the lost light back.
    return gains.map((gain) => gain / Math.max(...gains)) as Color;
  };
  const white = {
    dark: gainsOf(colours.filter((color) => lumaOf(color) <= low)),
    bright: gainsOf(colours.filter((color) => lumaOf(color) >= high)),
    at: [low, high] as [number, number],
    backoff: 1,
  };
  const face = meanOf(skin);
  if (!face) return white;
  const limit = Math.max(skinLimit, chromaOf(face) + 0.5);
  // The gains are raised to `backoff`, so shrinking it draws them towards 1. Each round builds a
  // new whitener, because one reads `backoff` when it is made. After at most 14 rounds it is near
  // 0.044 and the loop ends, even if the face is still over the limit.
  while (white.backoff > 0.05 && chromaOf(whitener(white)(face)) > limit) white.backoff *= 0.8;
  return white;
}

/** The light stays: what one channel loses, all together get back. */
export function whitener(white: White): Grader {
  if ('held' in white) return (color) => color;
  const { at, backoff, bright, dark } = white;
  return (color) => {
    const given = linear(color);
    const part = clamp((lumaOf(given) - at[0]) / Math.max(1e-4, at[1] - at[0]), 0, 1);
    const gained = given.map((value, way) => value * mix(dark[way]!, bright[way]!, part) ** backoff) as Color;
    const back = lumaOf(given) / Math.max(1e-5, lumaOf(gained));
    return gained.map((value) => fromLinear(clamp(value * back, 0, 1))) as Color;
  };
}

function isSkin([red, green, blue]: Color): boolean {
  const luma = lumaOf([red, green, blue]);
  return red > green && green > blue && red - blue > 0.05 && luma > 0.25 && luma < 0.9;
}

/** Skin among the pixels of faces. `strict`: neither hair nor light that has lost its colour. */
export function skinIn(pixels: Float32Array, strict = true): Float32Array {
  const found: number[] = [];
  for (let at = 0; at < pixels.length / 3; at += 1) {
    const color = colorAt(pixels, at);
    const most = Math.max(...color);
    if (strict ? isSkin(color) && most < 250 / 255 : color[0] > color[2] && most >= 8 / 255) found.push(...color);
  }
  return Float32Array.from(found);
}

export interface SkinFix {
  gain: number;
  /** Degrees. */
  rotate: number;
  hue: number;
  chroma: number;
}

/** In daylight and under lamps; as hue and C* in which people look well. */
const kinds = { day: { pale: 13, strong: 34, hue: 52 }, lamp: { pale: 16, strong: 38, hue: 56 } };
const fewest = 120;
const [hueThreshold, hueReach, gainReach] = [9, 7, 0.18];

/** Nothing where skin looks like skin. */
export function skinFixOf(skin: Float32Array): SkinFix | undefined {
  const mean = skin.length / 3 >= fewest ? meanOf(skin) : undefined;
  if (!mean) return undefined;
  const [, a, b] = toLab(mean);
  const [hue, chroma] = [(Math.atan2(b, a) * 180) / Math.PI, Math.hypot(a, b)];
  const { pale, strong, hue: wanted } = hue > 62 ? kinds.lamp : kinds.day;
  const target = clamp(chroma, pale, strong);
  const turn = wanted - hue;
  // Hue is turned only by what exceeds the threshold: 40 by day is 12 short of 52 and turns by 3,
  // while 75 under lamps is 19 past 56 and turns by -7, the limit.
  const rotate = Math.abs(turn) < hueThreshold ? 0 : clamp(turn - Math.sign(turn) * hueThreshold, -hueReach, hueReach);
  const gain = clamp(target / Math.max(chroma, 1), 1 - gainReach, 1 + gainReach);
  return rotate === 0 && Math.abs(gain - 1) < 0.03 ? undefined : { gain, rotate, hue, chroma };
}

/** Only what is near to the skin's own hue changes. */
export function skinMap({ chroma, gain, hue, rotate }: SkinFix): Grader {
  return (color) => {
    const [light, a, b] = toLab(color);
    const own = Math.hypot(a, b);
    // Adding 540 keeps the remainder positive, so the distance goes the short way round: -170
    // against 50 is 140 degrees, not 220.
    const away = Math.abs((((Math.atan2(b, a) * 180) / Math.PI - hue + 540) % 360) - 180);
    // Full up to 12.5 degrees away and gone at 37.5; it also fades towards grey, from half of the
    // skin's chroma down.
    const gate = clamp(1.5 - away / 25, 0, 1) * clamp(own / Math.max(1, chroma / 2), 0, 1);
    if (gate === 0) return color;
    const [turn, grow] = [(rotate * gate * Math.PI) / 180, mix(1, gain, gate)];
    const [sin, cos] = [Math.sin(turn), Math.cos(turn)];
    return fromLab([light, (a * cos - b * sin) * grow, (a * sin + b * cos) * grow]);
  };
}

/** How light faces are, as L*; nothing without skin. */
export const faceLight = (skin: Float32Array): number | undefined =>
  skin.length ? quantiles(each(skin, lightnessOf), [0.5])[0] : undefined;
