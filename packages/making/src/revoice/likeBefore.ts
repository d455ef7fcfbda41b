import { abilities } from '@vantora/ffmpeg/abilities.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { METER, readLoudness } from '@vantora/studio-server/media/loudness.ts';
import { bandLevels } from './bandLevels.ts';

const rate = 16_000;
/** A third of an octave each. Hertz. */
const bands = [125, 160, 200, 250, 315, 400, 500, 630, 800, 1000, 1250, 1600, 2000, 2500, 3150, 4000, 5000, 6300];
/** The bands that say how loud the whole is. */
const middle = { from: 315, to: 3150 };
/** How much of the difference is taken over, so that it stays another voice. */
const strength = 0.6;
const most = { low: 4, high: 6, gain: 18 };
const split = 1000;

/** Filters that let a new voice sound as the old one did in its room: as bright, and as loud. Both are heard alone. */
export async function likeBefore(before: string, voice: string, signal: AbortSignal): Promise<string[]> {
  const { filters } = await abilities();
  const curve = filters.has('firequalizer') ? matchCurve(await levels(before), await levels(voice)) : [];
  const bright = curve.map(({ gain, hertz }) => `entry(${hertz},${gain.toFixed(2)})`).join(';');
  const shaped = bright ? [`firequalizer=gain_entry='${bright}':zero_phase=on`] : [];
  const [old, now] = await Promise.all([loudness(before, []), loudness(voice, shaped)]);
  const gain = old === undefined || now === undefined ? 0 : Math.max(-most.gain, Math.min(most.gain, old - now));
  return [...shaped, `volume=${gain.toFixed(2)}dB`];

  async function levels(file: string) {
    const { output } = await runFfmpeg([...fileInput(file), '-ac', '1', '-ar', String(rate), '-f', 'f32le', 'pipe:1'], {
      signal,
    });
    const samples = new Float32Array(output.buffer.slice(output.byteOffset, output.byteOffset + (output.length & ~3)));
    return bandLevels(samples, { bands, rate });
  }
  async function loudness(file: string, by: readonly string[]): Promise<number | undefined> {
    const meter = ['-loglevel', 'info', '-af', [...by, METER].join(), '-f', 'null', '-'];
    const { log } = await runFfmpeg([...fileInput(file), ...meter], { signal });
    const { integratedLufs } = readLoudness(log);
    return integratedLufs > -70 ? integratedLufs : undefined;
  }
}

/** How much louder each band was in the old voice, but for the loudness of the whole. */
function matchCurve(old: readonly number[], now: readonly number[]): { hertz: number; gain: number }[] {
  const differences = old.map((level, at) => level - now[at]!);
  const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
  const whole = mean(differences.filter((_, at) => bands[at]! >= middle.from && bands[at]! <= middle.to));
  return bands.map((hertz, at) => {
    const wanted = strength * (mean(differences.slice(Math.max(0, at - 1), at + 2)) - whole);
    const limit = hertz < split ? most.low : most.high;
    return { hertz, gain: Math.max(-limit, Math.min(limit, wanted)) };
  });
}
