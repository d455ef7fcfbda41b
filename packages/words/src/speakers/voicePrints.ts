import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { soundOf } from '../sound/energies.ts';
import { bell, transform } from '../sound/fourier.ts';
import type { VoiceOf } from './numberSpeakers.ts';
import { type HeardWord, speakerTurns } from './speakerTurns.ts';
import type { Voice } from './splitVoices.ts';

const rate = 16_000;
const size = 512;
const hop = 256;
/** More of one voice tells nothing new. */
const mostHeard: Seconds = 40;
const mostTurns = 10;
const bands = 20;
const [lowest, highest] = [120, 6500];
/** Voices are as deep as their owners: it counts as much as the whole colour of a voice. */
const pitchWeight = 6;
const pitchEvery = 4;

const weights = bell(size);
const melOf = (hertz: number) => Math.log1p(hertz / 700);
/** For each line of the spectrum, its band. */
const bandOf = Array.from({ length: size / 2 }, (_, line) => {
  const hertz = (line * rate) / size;
  if (hertz < lowest || hertz >= highest) return -1;
  return Math.floor(((melOf(hertz) - melOf(lowest)) / (melOf(highest) - melOf(lowest))) * bands);
});

/** The colour and the pitch of what is said, without how loud it is. Nothing where nobody speaks. */
function voicePrint(samples: Float32Array): Voice | null {
  const frames: { energy: number; colour: number[]; pitch: number | undefined }[] = [];
  const [real, imaginary] = [new Float64Array(size), new Float64Array(size)];
  for (let from = 0; from + size <= samples.length; from += hop) {
    for (let at = 0; at < size; at += 1) real[at] = samples[from + at]! * weights[at]!;
    imaginary.fill(0);
    transform(real, imaginary);
    const power = Array.from({ length: bands }, () => 1e-9);
    let energy = 0;
    for (const [line, band] of bandOf.entries()) {
      const value = real[line]! ** 2 + imaginary[line]! ** 2;
      if (band >= 0) power[band]! += value;
      if (band >= 0) energy += value;
    }
    const logs = power.map(Math.log);
    const mean = logs.reduce((sum, value) => sum + value, 0) / bands;
    // A voice keeps its pitch for longer than a frame, and to find it is what takes time.
    const pitch = frames.length % pitchEvery === 0 ? pitchOf(samples, from) : undefined;
    frames.push({ energy, colour: logs.map((value) => value - mean), pitch });
  }
  const loud = frames.map(({ energy }) => energy).toSorted((a, b) => b - a)[Math.floor(frames.length / 3)];
  const spoken = frames.filter(({ energy }) => loud !== undefined && energy >= loud / 10);
  const pitches = spoken.flatMap(({ pitch }) => pitch ?? []).toSorted((a, b) => a - b);
  if (spoken.length < 20 || pitches.length < 5) return null;
  const colour = Array.from(
    { length: bands },
    (_, band) => spoken.reduce((sum, frame) => sum + frame.colour[band]!, 0) / spoken.length,
  );
  return [...colour, pitchWeight * Math.log2(pitches[pitches.length >> 1]! / 150)];
}

/** In hertz; nothing where the sound does not repeat itself as a voice does. */
function pitchOf(samples: Float32Array, from: number): number | undefined {
  const longest = Math.floor(rate / 75);
  if (from + size + longest > samples.length) return undefined;
  let own = 1e-9;
  for (let at = 0; at < size; at += 2) own += samples[from + at]! ** 2;
  let best = { lag: 0, like: 0 };
  for (let lag = Math.floor(rate / 350); lag <= longest; lag += 1) {
    let [product, other] = [0, 1e-9];
    for (let at = 0; at < size; at += 2) {
      product += samples[from + at]! * samples[from + at + lag]!;
      other += samples[from + at + lag]! ** 2;
    }
    const like = product / Math.sqrt(own * other);
    if (like > best.like + 0.02) best = { lag, like };
  }
  return best.like > 0.6 ? rate / best.lag : undefined;
}

async function hear(file: string, turns: readonly Span[], signal: AbortSignal): Promise<Voice | null> {
  const parts: Buffer[] = [];
  let heard = 0;
  // The longest say most about a voice.
  const longest = turns.toSorted((a, b) => b.end - b.start - (a.end - a.start)).slice(0, mostTurns);
  for (const { start, end } of longest) {
    if (heard >= mostHeard) break;
    const seconds = Math.min(end - start, mostHeard - heard);
    heard += seconds;
    const sound = soundOf([file], '-ss', String(start), '-t', String(seconds));
    const { output } = await runFfmpeg([...sound, '-ac', '1', '-ar', String(rate), '-f', 'f32le', 'pipe:1'], {
      signal,
    });
    parts.push(output);
  }
  const bytes = Buffer.concat(parts);
  return voicePrint(new Float32Array(new Uint8Array(bytes).buffer, 0, bytes.length >> 2));
}

/** In semitones. The pitch of one person changes by less from one moment to the next, that of two people often by more. */
const samePitch = 1.8;

/**
 * Knows voices by a few seconds each. In so little only the pitch can be relied on: people who speak equally high are not
 * told apart, and nobody is torn in two.
 */
export const createPitchPrints =
  (file: string, signal: AbortSignal): VoiceOf =>
  async (turns) => {
    const octaves = (await hear(file, turns, signal))?.at(-1);
    if (octaves === undefined) return null;
    const pitch = (12 * octaves) / pitchWeight;
    // Like a key and its neighbours on a piano: the further apart two are, the less they have in common.
    return Array.from({ length: 40 }, (_, key) => Math.exp(-((key - 16 - pitch) ** 2) / (2 * samePitch ** 2)));
  };

/**
 * Knows the voices of a recording from each other. The room and the microphone colour them all alike, so each is told by how
 * it differs from the others; where nobody else speaks, by itself.
 */
export function createVoicePrints(file: string, words: readonly HeardWord[], signal: AbortSignal): VoiceOf {
  let usual: Promise<Voice | undefined> | undefined;
  const heard = new Map<string, Promise<Voice | null>>();
  const hearOnce = (turns: readonly Span[]) => {
    const key = JSON.stringify(turns);
    const voice = heard.get(key) ?? hear(file, turns, signal);
    heard.set(key, voice);
    return voice;
  };

  async function hearUsual(): Promise<Voice | undefined> {
    const parts = speakerTurns(words);
    if (parts.every(({ turns }) => turns.size < 2)) return undefined;
    const voices: Voice[] = [];
    for (const turns of parts.flatMap((part) => [...part.turns.values()])) {
      const voice = await hearOnce(turns);
      if (voice) voices.push(voice);
    }
    return voices[0]?.map((_, at) => voices.reduce((sum, voice) => sum + voice[at]!, 0) / voices.length);
  }

  return async (turns) => {
    const middle = await (usual ??= hearUsual());
    const voice = await hearOnce(turns);
    return voice && middle ? voice.map((value, at) => value - middle[at]!) : voice;
  };
}
