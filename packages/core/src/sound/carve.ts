/** How a sound makes room for a voice: where and when it is cut, and when all of it is lowered. */
import type { LanePoint } from '../lanes/automation.ts';
import type { CarveParameters } from './carveSettings.ts';
import { createSpectrum } from './spectrum.ts';

const FRAME = 4096;
/** A long clip is looked at in as many places as this, never closer than a frame. */
const MOST_FRAMES = 2_000;
/** Seconds in which the cut comes and goes. */
const ATTACK = 0.06;
const CARVE_RELEASE = 0.3;
const DUCK_RELEASE = 0.6;
/** What is this much softer than the loudest counts as silence. Decibels, like the next two. */
const RANGE = 36;
const SILENT = 0.05;
const TOLERANCE = 0.4;
/** Hertz. Voices have most of their sound, and all that makes words clear, in these places. */
const CENTRES = [200, 350, 550, 850, 1300, 2000, 3000, 4500, 6500];
const CLEAREST = 2500;

export interface CarveBand {
  freq: number;
  gainDb: number;
  q: number;
}

/** One signal from several, each at its place; what lies before the start is left out. */
export function mixSamplesAt(
  buffers: readonly { samples: Float32Array; offsetSeconds: number }[],
  rate: number,
): Float32Array {
  const placed = buffers.map(({ samples, offsetSeconds }) => ({ samples, from: Math.round(offsetSeconds * rate) }));
  const mixed = new Float32Array(Math.max(0, ...placed.map(({ samples, from }) => from + samples.length)));
  for (const { samples, from } of placed) {
    for (let i = Math.max(0, -from); i < samples.length; i += 1) mixed[from + i]! += samples[i]!;
  }
  return mixed;
}

function averagePowerSpectrum(samples: Float32Array, rate: number) {
  const spectrum = createSpectrum(FRAME);
  const power = new Float64Array(FRAME / 2 + 1);
  let frames = 0;
  for (let from = 0; from === 0 || from + FRAME <= samples.length; from += FRAME) {
    for (const [bin, value] of spectrum(samples, from).entries()) power[bin]! += value;
    frames += 1;
  }
  return { freqs: Float64Array.from(power, (_, bin) => (bin * rate) / FRAME), power: power.map((sum) => sum / frames) };
}

/** Half an octave around a place. */
function bandPower(power: Float64Array, rate: number, centre: number): number {
  const bin = (frequency: number) => Math.min(power.length - 1, Math.round((frequency * FRAME) / rate));
  let sum = 0;
  for (let at = bin(centre / 2 ** 0.25); at <= bin(centre * 2 ** 0.25); at += 1) sum += power[at]!;
  return sum;
}

export function pickCarveBands(voice: Float32Array, rate: number, parameters: CarveParameters): CarveBand[] {
  if (voice.length === 0) return [];
  const { power } = averagePowerSpectrum(voice, rate);
  const scored = CENTRES.filter((centre) => centre < rate / 2.4).map((freq) => ({
    freq,
    score:
      10 * Math.log10(bandPower(power, rate, freq)) -
      parameters.intelligibilityBias * 6 * Math.abs(Math.log2(freq / CLEAREST)),
  }));
  const kept = scored
    .toSorted((one, other) => (other.score === one.score ? 0 : other.score - one.score))
    .slice(0, Math.max(1, parameters.bands))
    .filter(({ score }) => Number.isFinite(score));
  const best = kept[0]?.score ?? 0;
  const { maxCutDb, q } = parameters;
  return kept
    .map(({ freq, score }) => {
      const cut = Math.min(maxCutDb, Math.max(maxCutDb / 2, maxCutDb * 10 ** ((score - best) / 10)));
      return { freq, gainDb: -Math.round(cut * 100) / 100, q };
    })
    .toSorted((one, other) => one.freq - other.freq);
}

const hopOf = (voice: Float32Array) => Math.max(FRAME, Math.ceil(voice.length / MOST_FRAMES));
const shareIn = (seconds: number, time: number) => 1 - Math.exp(-seconds / time);

/** How each cut follows the voice. */
export function buildCarveLanes(voice: Float32Array, rate: number, bands: readonly CarveBand[]) {
  if (voice.length === 0 || bands.length === 0) return [];
  const hop = hopOf(voice);
  const spectrum = createSpectrum(FRAME);
  const powers = bands.map(() => [] as number[]);
  for (let from = 0; from < voice.length; from += hop) {
    const power = spectrum(voice, from);
    for (const [index, { freq }] of bands.entries()) powers[index]!.push(bandPower(power, rate, freq));
  }
  const [attack, release] = [shareIn(hop / rate, ATTACK), shareIn(hop / rate, CARVE_RELEASE)];
  return bands.map(({ freq, gainDb }, index) => {
    const strongest = Math.max(...powers[index]!);
    let envelope = 0;
    const points = powers[index]!.map((power, frame) => {
      const level = power > 0 ? Math.max(0, 1 + (10 * Math.log10(power / strongest)) / RANGE) : 0;
      envelope += (level - envelope) * (level > envelope ? attack : release);
      return point((frame * hop + FRAME / 2) / rate, gainDb * envelope);
    });
    return { freq, points: ended(thinned(points), voice.length / rate) };
  });
}

/** How far all of a sound goes down while the voice speaks. `offset`: seconds of the sound at which the voice begins. */
export function buildDuckLane(
  voice: Float32Array,
  bed: Float32Array,
  rate: number,
  { duckDb, headroomDb }: CarveParameters,
  offset = 0,
): LanePoint[] {
  if (voice.length === 0 || duckDb <= 0) return [];
  const hop = hopOf(voice);
  const shift = Math.round(offset * rate);
  const frames = Array.from({ length: Math.ceil(voice.length / hop) }, (_, frame) => frame * hop);
  const levels = frames.map((from) => ({ voice: levelOf(voice, from), bed: levelOf(bed, from + shift) }));
  const gate = levels.reduce((loudest, level) => Math.max(loudest, level.voice), -Infinity) - RANGE;
  const [attack, release] = [shareIn(hop / rate, ATTACK), shareIn(hop / rate, DUCK_RELEASE)];
  let envelope = 0;
  const points = levels.map((level, frame) => {
    const speaks = level.voice > gate && Number.isFinite(level.bed);
    const wanted = speaks ? Math.min(duckDb, Math.max(0, level.bed - (level.voice - headroomDb))) : 0;
    envelope += (wanted - envelope) * (wanted > envelope ? attack : release);
    return point((frame * hop + FRAME / 2) / rate, -envelope);
  });
  for (let frame = frames.length; envelope >= SILENT; frame += 1) {
    envelope *= 1 - release;
    points.push(point((frame * hop + FRAME / 2) / rate, -envelope));
  }
  return ended(thinned(points), voice.length / rate);
}

function levelOf(samples: Float32Array, from: number): number {
  let sum = 0;
  for (let i = Math.max(0, from); i < Math.min(samples.length, from + FRAME); i += 1) sum += samples[i]! ** 2;
  return 10 * Math.log10(sum / FRAME);
}

function point(seconds: number, decibels: number): LanePoint {
  const v = Math.abs(decibels) < SILENT ? 0 : Math.round(decibels * 10) / 10;
  return { t: Math.round(seconds * 1000) / 1000, v: v + 0 };
}

function ended(points: LanePoint[], seconds: number): LanePoint[] {
  const last = points.at(-1);
  if (last && last.v === 0 && last.t >= seconds) return points;
  return [...points, { t: Math.max(Math.round(seconds * 1000) / 1000, last?.t ?? 0), v: 0 }];
}

/** Leaves out every point that the line between its neighbours tells well enough. */
export function thinned(points: readonly LanePoint[], tolerance = TOLERANCE): LanePoint[] {
  if (points.length < 3) return [...points];
  const kept = new Set([0, points.length - 1]);
  const open: [number, number][] = [[0, points.length - 1]];
  for (let part = open.pop(); part; part = open.pop()) {
    const [from, to] = part;
    const [a, b] = [points[from]!, points[to]!];
    let farthest = tolerance;
    let split = -1;
    for (let at = from + 1; at < to; at += 1) {
      const { t, v } = points[at]!;
      const away = Math.abs(v - (a.v + ((b.v - a.v) * (t - a.t)) / (b.t - a.t || 1)));
      if (away > farthest) [farthest, split] = [away, at];
    }
    if (split === -1) continue;
    kept.add(split);
    open.push([from, split], [split, to]);
  }
  return points.filter((_, at) => kept.has(at));
}
