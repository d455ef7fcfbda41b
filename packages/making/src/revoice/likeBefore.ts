import { abilities } from '@vantora/ffmpeg/abilities.ts';
import { bandLevels } from './bandLevels.ts';

/** Of the samples that are compared. */
export const heardRate = 16_000;
/** A third of an octave each. Hertz. */
const bands = [125, 160, 200, 250, 315, 400, 500, 630, 800, 1000, 1250, 1600, 2000, 2500, 3150, 4000, 5000, 6300];
/** How much of the difference is taken over, so that it stays another voice. */
const strength = 0.6;
/** Decibels. */
const most = { low: 4, high: 6, gain: 18 };
const split = 1000;

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
const powerOf = (decibels: number) => 10 ** (decibels / 10);
const within = (value: number, limit: number) => Math.max(-limit, Math.min(limit, value));

/** Filters that let a new voice sound as the old one did in its room: as bright, and as loud. Both are heard alone. */
export async function likeBefore(before: Float32Array, voice: Float32Array): Promise<string[]> {
  const [old, now] = [before, voice].map((samples) => bandLevels(samples, { bands, rate: heardRate })) as [
    number[],
    number[],
  ];
  const loudness = (levels: readonly number[]) => 10 * Math.log10(mean(levels.map(powerOf)));
  const louder = loudness(old) - loudness(now);
  const differences = old.map((level, at) => level - now[at]! - louder);
  const curve = bands.map((hertz, at) => {
    const wanted = strength * mean(differences.slice(Math.max(0, at - 1), at + 2));
    return within(wanted, hertz < split ? most.low : most.high);
  });
  const shaped = now.map((level, at) => level + curve[at]!);
  const { filters } = await abilities();
  const hasCurve = filters.has('firequalizer');
  const entries = bands.map((hertz, at) => `entry(${hertz},${curve[at]!.toFixed(2)})`).join(';');
  const gain = within(loudness(old) - loudness(hasCurve ? shaped : now), most.gain);
  return [...(hasCurve ? [`firequalizer=gain_entry='${entries}':zero_phase=on`] : []), `volume=${gain.toFixed(2)}dB`];
}
