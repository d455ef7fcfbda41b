/**
 * The beats of music: how sharply its sound rises, how fast that repeats, and the way through those rises that keeps best
 * to it. Takes a second for some minutes of music: for a worker.
 */
import { createSpectrum } from './spectrum.ts';

/** Sound is best given at this rate. Hertz. */
export const BEAT_RATE = 22_050;
const FPS = 100;
const WINDOW = 1024;
const BANDS = 12;
/** Hertz: where the bands lie, and below which drums and basses are. */
const RANGE = [40, 10_000] as const;
const LOW = 250;
/** Beats a minute. */
const TEMPO = { slowest: 55, usual: 120, fastest: 210 };
/** How dear a beat is that comes too early or too late. */
const TIGHTNESS = 60;
/** Seconds. */
const SHORTEST = 4;
const LOCAL_WINDOW = 8;
const LEAST_CONFIDENCE = 0.15;
const HIGH_CONFIDENCE = 0.45;

export interface DecodedSound {
  /** One array for each channel, all of one length. */
  channels: Float32Array[];
  sampleRate: number;
}

export interface BeatAnalysis {
  /** Seconds. */
  beatTimes: number[];
  /** From 0 to 1, one for each beat. */
  beatStrengths: number[];
  bpm: number | null;
  bpmConfidence: 'uncertain' | 'high' | 'low';
}

export function analyzeBeats({ channels, sampleRate }: DecodedSound): BeatAnalysis {
  const envelope = onsetEnvelope(bandSpectrogram(channels, sampleRate), sampleRate);
  const { times, confidence } = trackBeats(envelope.broad);
  const bpm = tempoOf(times);
  const loudest = envelope.low.reduce((most, value) => Math.max(most, value), 1e-9);
  const strengthAt = (time: number) => {
    const at = Math.round(time * FPS);
    return Math.min(1, Math.max(0, ...envelope.low.slice(Math.max(0, at - 4), at + 5)) / loudest);
  };
  return {
    beatTimes: times,
    beatStrengths: times.map((time) => Math.round(strengthAt(time) * 100) / 100),
    bpm,
    bpmConfidence: bpm === null ? 'uncertain' : confidence >= HIGH_CONFIDENCE ? 'high' : 'low',
  };
}

function bandSpectrogram(channels: Float32Array[], rate: number): Float64Array[] {
  const spectrum = createSpectrum(WINDOW);
  const width = Math.log(RANGE[1] / RANGE[0]) / BANDS;
  const bandOf = Array.from({ length: WINDOW / 2 + 1 }, (_, bin) =>
    Math.floor(Math.log((bin * rate) / WINDOW / RANGE[0]) / width),
  );
  const hop = rate / FPS;
  return Array.from({ length: Math.ceil((channels[0]?.length ?? 0) / hop) }, (_, frame) => {
    const bands = new Float64Array(BANDS);
    for (const channel of channels) {
      const power = spectrum(channel, Math.round(frame * hop) - WINDOW / 2);
      for (let bin = 0; bin < power.length; bin += 1) {
        const band = bandOf[bin]!;
        if (band >= 0 && band < BANDS) bands[band]! += Math.sqrt(power[bin]!);
      }
    }
    return bands;
  });
}

function onsetEnvelope(frames: Float64Array[], rate: number) {
  const width = Math.log(RANGE[1] / RANGE[0]) / BANDS;
  const lowBands = Math.ceil(Math.log(Math.min(LOW, rate / 2) / RANGE[0]) / width);
  const rises = (count: number) =>
    frames.map((bands, frame) => {
      let rise = 0;
      for (let band = 0; frame > 0 && band < count; band += 1)
        rise += Math.max(0, bands[band]! - frames[frame - 1]![band]!);
      return rise;
    });
  return { broad: sharpened(rises(BANDS)), low: sharpened(rises(lowBands)) };
}

/** Keeps what stands out from its surroundings, in units of its own spread. */
function sharpened(values: number[]): number[] {
  const reach = Math.round(0.2 * FPS);
  const sums = [0];
  for (const value of values) sums.push(sums.at(-1)! + value);
  const peaks = values.map((value, at) => {
    const [from, to] = [Math.max(0, at - reach), Math.min(values.length, at + reach + 1)];
    return Math.max(0, value - (sums[to]! - sums[from]!) / (to - from));
  });
  const spread = Math.sqrt(peaks.reduce((sum, value) => sum + value ** 2, 0) / Math.max(1, peaks.length));
  return spread > 0 ? peaks.map((value) => value / spread) : peaks;
}

function trackBeats(envelope: number[]): { times: number[]; confidence: number } {
  if (envelope.length < SHORTEST * FPS || !envelope.some((value) => value > 0)) return { times: [], confidence: 0 };
  const { period, clarity } = periodOf(envelope, (60 * FPS) / TEMPO.fastest, (60 * FPS) / TEMPO.slowest);
  const periodAt = localPeriods(envelope, period);
  const beats = bestPath(envelope, periodAt);
  const gaps = beats.slice(1).map((beat, at) => Math.abs((beat - beats[at]!) / periodAt(beat) - 1));
  const unsteadiness = gaps.reduce((sum, gap) => sum + gap, 0) / Math.max(1, gaps.length);
  const confidence = clarity * Math.max(0, 1 - 4 * unsteadiness);
  if (beats.length < 4 || confidence < LEAST_CONFIDENCE) return { times: [], confidence };
  return { times: beats.map((beat) => Math.round((beat / FPS) * 1000) / 1000), confidence };
}

/** The distance at which the rises repeat best, in frames, and how much of them does. */
function periodOf(envelope: number[], shortest: number, longest: number): { period: number; clarity: number } {
  const middle = envelope.reduce((sum, value) => sum + value, 0) / envelope.length;
  const likeness = (lag: number) => {
    let sum = 0;
    for (let at = lag; at < envelope.length; at += 1) sum += envelope[at]! * blurredAt(envelope, at - lag);
    return sum / (envelope.length - lag) - middle ** 2; // so much alike is any noise
  };
  const whole = Math.max(1e-9, likeness(0));
  const usual = (60 * FPS) / TEMPO.usual;
  let best = { lag: Math.round(shortest), worth: -Infinity, like: 0 };
  for (let lag = Math.max(1, Math.round(shortest)); lag <= Math.min(longest, envelope.length / 2); lag += 1) {
    const like = likeness(lag);
    const worth = like * Math.exp(-0.5 * (Math.log2(lag / usual) / 0.9) ** 2);
    if (worth > best.worth) best = { lag, worth, like };
  }
  const [before, after] = [likeness(best.lag - 1), likeness(best.lag + 1)];
  const bend = before - 2 * best.like + after;
  const nudge = bend < 0 ? (0.5 * (before - after)) / bend : 0;
  return {
    period: best.lag + Math.max(-0.5, Math.min(0.5, nudge)),
    clarity: Math.min(1, Math.max(0, best.like / whole)),
  };
}

/** Beats do not fall on whole frames. */
const blurredAt = (values: number[], at: number) =>
  values[at]! * 0.5 + ((values[at - 1] ?? 0) + (values[at + 1] ?? 0)) * 0.25;

/** Music played by people breathes: the tempo is looked at anew every second, near that of the whole. */
function localPeriods(envelope: number[], period: number): (frame: number) => number {
  const length = LOCAL_WINDOW * FPS;
  const found: number[] = [];
  for (let from = 0; from === 0 || from + length <= envelope.length; from += FPS)
    found.push(periodOf(envelope.slice(from, from + length), Math.floor(period * 0.9), Math.ceil(period * 1.1)).period);
  const smooth = found.map((_, at) => {
    const near = found.slice(Math.max(0, at - 2), at + 3).toSorted((one, other) => one - other);
    return near[Math.floor(near.length / 2)]!;
  });
  return (frame) => smooth[Math.min(smooth.length - 1, Math.max(0, Math.round((frame - length / 2) / FPS)))]!;
}

function bestPath(envelope: number[], periodAt: (frame: number) => number): number[] {
  const scores = new Float64Array(envelope.length);
  const back = new Int32Array(envelope.length).fill(-1);
  for (let at = 0; at < envelope.length; at += 1) {
    const period = periodAt(at);
    let best = 0;
    for (let from = Math.max(0, Math.round(at - 2 * period)); from <= at - Math.round(period / 2); from += 1) {
      const worth = scores[from]! - TIGHTNESS * Math.log((at - from) / period) ** 2;
      if (worth > best) {
        best = worth;
        back[at] = from;
      }
    }
    scores[at] = envelope[at]! + best;
  }
  const tail = Math.max(0, envelope.length - Math.round(periodAt(envelope.length)));
  let last = tail;
  for (let at = tail; at < envelope.length; at += 1) if (scores[at]! > scores[last]!) last = at;
  const beats: number[] = [];
  for (let at = last; at !== -1; at = back[at]!) beats.unshift(at);
  // Nothing is heard before the music begins and after it has ended.
  const isHeard = (beat: number) => envelope.slice(Math.max(0, beat - 5), beat + 6).some((value) => value > 0.3);
  return beats.slice(beats.findIndex(isHeard), beats.findLastIndex(isHeard) + 1);
}

function tempoOf(times: number[]): number | null {
  if (times.length < 4) return null;
  const gaps = times.slice(1).map((time, at) => time - times[at]!);
  const middle = gaps.toSorted((one, other) => one - other)[Math.floor(gaps.length / 2)]!;
  // Gaps are whole frames; many of them together tell it better than any one.
  const steady = gaps.filter((gap) => Math.abs(gap / middle - 1) < 0.15);
  if (steady.length < gaps.length * 0.6) return null;
  return Math.round((600 * steady.length) / steady.reduce((sum, gap) => sum + gap, 0)) / 10;
}
