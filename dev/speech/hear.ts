import { fileInput, pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { bell, transform } from '@vantora/words/sound/fourier.ts';
import { rate, type ToneWord } from './speak.ts';

const windowSize = 1024;
const hop = 80;
/** What is quieter than this part of the loudest is no word. */
const floor = 0.05;
/** A word that was cut off is heard from 50 ms on. */
const fewestSteps = 0.05 / (hop / rate);

interface Heard {
  key: string;
  word: number;
  speaker: 0 | 1;
  loud: number;
  at: number;
}

/** The words of a recording, or of an exported film, with their times to some 5 ms. Takes a file's path or its bytes. */
export async function hear(sound: string | Uint8Array): Promise<ToneWord[]> {
  const input = typeof sound === 'string' ? fileInput(sound) : pipeInput();
  const { output } = await runFfmpeg(
    [...input, '-vn', '-ac', '1', '-ar', String(rate), '-f', 'f32le', 'pipe:1'],
    typeof sound === 'string' ? {} : { input: sound },
  );
  return hearSamples(new Float32Array(output.buffer.slice(output.byteOffset, output.byteOffset + output.length)));
}

function hearSamples(samples: Float32Array): ToneWord[] {
  const steps: Heard[] = [];
  const padded = new Float32Array(samples.length + windowSize);
  padded.set(samples, windowSize / 2);
  for (let at = 0; at < samples.length; at += hop) {
    const { pitch, loud } = loudestTone(padded.subarray(at, at + windowSize));
    const tone = toneOf(pitch);
    if (tone) steps.push({ ...tone, key: `${tone.word}/${tone.speaker}`, loud, at: at / rate });
  }
  const loudest = steps.reduce((most, { loud }) => Math.max(most, loud), 0);
  const runs: Heard[][] = [];
  for (const step of steps) {
    if (step.loud < loudest * floor) continue;
    const last = runs.at(-1)?.at(-1);
    if (last?.key === step.key && step.at - last.at < 2.5 * (hop / rate)) runs.at(-1)!.push(step);
    else runs.push([step]);
  }
  return runs.flatMap((run) => {
    // A window whose middle lies on a word's edge holds half of its tone.
    const most = Math.max(...run.map(({ loud }) => loud));
    const inside = run.filter(({ loud }) => loud >= most / 2);
    const [first, last] = [inside[0]!, inside.at(-1)!];
    if (inside.length < fewestSteps) return [];
    const end = Math.round((last.at + hop / rate) * 1000) / 1000;
    return [{ word: first.word, speaker: first.speaker, start: Math.round(first.at * 1000) / 1000, end }];
  });
}

/** The second speaker's tones lie between those of the first one, so each pitch is one word by one speaker. */
function toneOf(pitch: number): Pick<ToneWord, 'word' | 'speaker'> | undefined {
  for (const speaker of [0, 1] as const) {
    const exact = (pitch / 2 ** speaker - 300) / 40;
    const word = Math.round(exact);
    if (word >= 1 && word <= 90 && Math.abs(exact - word) * 40 * 2 ** speaker < 8) return { word, speaker };
  }
  return undefined;
}

const weights = bell(windowSize);

function loudestTone(samples: Float32Array): { pitch: number; loud: number } {
  const real = Float64Array.from(samples, (sample, at) => sample * weights[at]!);
  const imaginary = new Float64Array(windowSize);
  transform(real, imaginary);
  const power = (bin: number) => Math.hypot(real[bin]!, imaginary[bin]!);
  let best = 1;
  for (let bin = 2; bin < windowSize / 2 - 1; bin++) if (power(bin) > power(best)) best = bin;
  // The top of the parabola through the three loudest lies on the tone.
  const [before, top, after] = [power(best - 1), power(best), power(best + 1)].map((value) =>
    Math.log(value + 1e-12),
  ) as [number, number, number];
  const aside = before + after - 2 * top === 0 ? 0 : (before - after) / (2 * (before + after - 2 * top));
  return { pitch: ((best + aside) * rate) / windowSize, loud: power(best) };
}
