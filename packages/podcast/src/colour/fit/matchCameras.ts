import { clamp } from '@vantora/core/grading/curveTables.ts';
import type { Color } from '@vantora/core/grading/cubeLut.ts';

/**
 * Cameras that film one room see much the same colours, in other places of their pictures. A white balance or an exposure
 * of its own moves all of them by one factor for each channel. The factor that counts is the one by which the colours of
 * two cameras lie on each other best, whatever each is pointed at; those tried are the ones that bring an even surface of
 * one camera exactly to an even surface of the other.
 */
export type Gains = Color;

export const noGains: Gains = [1, 1, 1];

/** Darker is noise, and brighter has lost its colour. */
const [darkest, brightest] = [0.06, 0.97];
/** As natural logarithms, where a factor is a shift. */
const most = { colour: 0.8, light: 0.6 };
const cell = 0.08;
const side = 40;
const surfaces = 16;
const looks = 2500;
/** With less in common the cameras do not show the same room. */
const leastShared = 0.3;
/** By how much a shift must be better than none. */
const worthIt = 0.04;
/** A small shift is likelier than a large one; and an even surface that turns out grey is likely to be grey. */
const perShift = 0.12;
const forGrey = { most: 0.2, perShare: 6, chroma: 0.025 };
/** Less than this nobody sees. */
const seen = 0.008;

/** How a camera's colours lie in the room of logarithms. */
export interface ColourCloud {
  density: Float32Array;
  /** Even surfaces, the largest first. */
  peaks: { at: Color; share: number }[];
  /** Some of the colours, with what each stands for. */
  points: { at: Color; weight: number }[];
}

const cellOf = ([r, g, b]: Color): number => {
  const [x, y, z] = [r, g, b].map((value) => Math.round(-value / cell) + 2) as Color;
  return x < 1 || y < 1 || z < 1 || x >= side - 1 || y >= side - 1 || z >= side - 1 ? -1 : (x * side + y) * side + z;
};

/** Nothing of a picture that is black, white or gone. */
export function cloudOf(pixels: Float32Array): ColourCloud | undefined {
  const logs: Color[] = [];
  for (let at = 0; at < pixels.length; at += 3) {
    const [r, g, b] = [pixels[at]!, pixels[at + 1]!, pixels[at + 2]!];
    if (Math.min(r, g, b) >= darkest && Math.max(r, g, b) <= brightest)
      logs.push([Math.log(r), Math.log(g), Math.log(b)]);
  }
  if (logs.length < 500) return undefined;
  const density = spreadOut(logs);
  const step = Math.max(1, Math.floor(logs.length / looks));
  const points = logs
    .filter((_, at) => at % step === 0)
    .map((at) => ({ at, weight: 1 / Math.sqrt(density[cellOf(at)] || 1) }));
  return { density, points, peaks: peaksOf(logs) };
}

/** Shares of all colours by cell, a little of each in the cells around it. */
function spreadOut(logs: readonly Color[]): Float32Array {
  const counts = new Float32Array(side ** 3);
  for (const log of logs) {
    const at = cellOf(log);
    if (at >= 0) counts[at]! += 1 / logs.length;
  }
  let blurred = counts;
  for (const way of [1, side, side * side]) {
    const before = blurred;
    blurred = before.map((value, at) => value / 2 + ((before[at - way] ?? 0) + (before[at + way] ?? 0)) / 4);
  }
  return blurred;
}

function peaksOf(logs: readonly Color[]): ColourCloud['peaks'] {
  const fine = 0.03;
  const cells = new Map<number, { count: number; sum: Color }>();
  for (const log of logs) {
    const key = log.reduce((sum, value) => sum * 256 + Math.round(-value / fine), 0);
    const found = cells.get(key) ?? { count: 0, sum: [0, 0, 0] };
    cells.set(key, found);
    found.count += 1;
    for (const channel of [0, 1, 2] as const) found.sum[channel] += log[channel];
  }
  const peaks: ColourCloud['peaks'] = [];
  for (const { count, sum } of [...cells.values()].toSorted((a, b) => b.count - a.count).slice(0, surfaces * 6)) {
    const at = sum.map((value) => value / count) as Color;
    const isNew = peaks.every(
      (peak) => Math.max(...peak.at.map((value, way) => Math.abs(value - at[way]!))) > fine * 1.5,
    );
    if (isNew) peaks.push({ at, share: count / logs.length });
    if (peaks.length === surfaces) break;
  }
  return peaks;
}

const shared = ({ points }: ColourCloud, { density }: ColourCloud, by: Color): number => {
  let sum = 0;
  for (const { at, weight } of points) {
    const there = cellOf([at[0] + by[0], at[1] + by[1], at[2] + by[2]]);
    if (there >= 0) sum += weight * Math.sqrt(density[there]!);
  }
  return sum / points.length;
};

/** How much two cameras look alike as they were shot, from 0 to 1. */
export const likeness = (one: ColourCloud, other: ColourCloud): number => shared(one, other, [0, 0, 0]);

const isGrey = (at: Color) => Math.max(...at) - Math.min(...at) < forGrey.chroma;

/** Skin of every shade has nearly this colour, as logarithms of red and of blue against green. */
const ofSkin = { red: 0.39, blue: -0.38 };

/**
 * How likely the white balance of a camera is wrong. Skin tells it best: a wall can be of any colour, and look grey only for
 * the camera that is wrong. Without a face, rooms are a little warm, and an even surface that is exactly grey is no accident.
 */
export function castOf({ peaks, points }: ColourCloud, skin: Color | undefined): number {
  if (skin) {
    const [red, green, blue] = skin.map((value) => Math.log(Math.max(value, 0.01))) as Color;
    return Math.hypot(red - green - ofSkin.red, blue - green - ofSkin.blue);
  }
  const mean = (of: (at: Color) => number) => points.reduce((sum, { at }) => sum + of(at), 0) / points.length;
  const away = Math.hypot(mean(([red, green]) => red - green) - 0.15, mean(([, green, blue]) => blue - green) + 0.15);
  const grey = peaks.reduce((sum, { at, share }) => sum + (isGrey(at) ? share : 0), 0);
  return away / 2 - Math.min(0.3, grey * forGrey.perShare * 2);
}

/** The factors that bring the colours of one camera to those of another. Nothing where they show different things. */
export function gainsBetween(from: ColourCloud, to: ColourCloud): Gains | undefined {
  const still = likeness(from, to);
  let best = { by: [0, 0, 0] as Color, score: still + worthIt, shared: still };
  for (const ours of from.peaks)
    for (const theirs of to.peaks) {
      const by = theirs.at.map((value, way) => value - ours.at[way]!) as Color;
      const [red, blue] = [by[0] - by[1], by[2] - by[1]];
      if (Math.max(Math.abs(red), Math.abs(blue)) > most.colour || Math.abs(by[1]) > most.light) continue;
      const both = Math.min(ours.share, theirs.share);
      const grey = isGrey(theirs.at) ? Math.min(forGrey.most, both * forGrey.perShare) : 0;
      const overlap = shared(from, to, by);
      const score = overlap + grey - perShift * Math.hypot(red, blue, by[1]);
      if (score > best.score) best = { by, score, shared: overlap };
    }
  if (best.shared < leastShared) return undefined;
  return best.by.every((value) => Math.abs(value) < seen) ? noGains : (best.by.map(Math.exp) as Gains);
}

/** Keeps white white: what has lost its colour gets none by the factor. */
export const withGains =
  (gains: Gains) =>
  (color: Color): Color =>
    color.map((value, channel) => {
      const gain = gains[channel]!;
      return clamp((value * gain) / (1 + (gain - 1) * value ** 12), 0, 1);
    }) as Color;
