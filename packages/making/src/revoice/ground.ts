import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { mixEnergies } from '@vantora/words/sound/energies.ts';
import { bandLevels } from './bandLevels.ts';

/** What is heard under the words. */
export interface Ground {
  /** A room, a fan, a street: it sounds the same in the pauses. Else the words stand over music. */
  isEven: boolean;
  isLoud: boolean;
  /** When nobody speaks; none where that is too short to tell anything. */
  pauses: Span[];
}

const rate = 16_000;
const step: Seconds = 0.05;
/** So far from any words nothing of them is heard. */
const away: Seconds = 0.3;
/** What lies so far below the words is not missed under them, whatever it is. Decibels. */
const inaudible = 24;
const shortestPause: Seconds = 0.25;
/** Less of it would be heard to repeat. */
const leastPauses: Seconds = 1;
const bands = [100, 160, 250, 400, 630, 1000, 1600, 2500, 4000];
/** Below the loudest band, what changes there is not heard. Decibels. */
const masked = 30;
/** Of a second; music has changed by then. */
const look: Seconds = 0.5;
/** By how much each band comes and goes in noise. Decibels. */
const mostChange = 3;

const median = (values: readonly number[]) => values.toSorted((one, other) => one - other)[values.length >> 1]!;
const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

/** `turns`: when anybody speaks. */
export async function groundOf(file: string, turns: readonly Span[], signal: AbortSignal): Promise<Ground> {
  const { energies } = await mixEnergies([file], [rate * step], { sr: rate, signal });
  const levels = [...energies[0]!];
  const isIn = (at: number, by: Seconds) =>
    turns.some(({ end, start }) => at * step > start - by && at * step < end + by);
  const spoken = levels.filter((_, at) => isIn(at, 0));
  const quiet = levels.map((_, at) => !isIn(at, away));
  const pauses = runsOf(quiet).filter(({ end, start }) => end - start >= shortestPause);
  const isKnown = pauses.reduce((sum, { end, start }) => sum + end - start, 0) >= leastPauses;
  // Who never pauses for long does so between words.
  const ground = isKnown
    ? median(levels.filter((_, at) => quiet[at]))
    : levels.toSorted((one, other) => one - other)[Math.floor(levels.length / 20)]!;
  // Natural logarithms of a power.
  const isLoud = (median(spoken) - ground) * (10 / Math.LN10) < inaudible;
  const isSame = isLoud ? isKnown && (await isEven(file, pauses, signal)) : true;
  return { isEven: isSame, isLoud, pauses: isKnown ? pauses : [] };
}

function runsOf(quiet: readonly boolean[]): Span[] {
  const runs: Span[] = [];
  quiet.forEach((is, at) => {
    if (!is) return;
    const last = runs.at(-1);
    const [start, end] = [at * step, (at + 1) * step];
    if (last && Math.abs(last.end - start) < step / 2) last.end = end;
    else runs.push({ start, end });
  });
  return runs;
}

/** Only what is heard in the spans, one after the other. */
export const heardIn = (spans: readonly Span[]): string =>
  `aselect='${spans.map(({ end, start }) => `between(t,${start.toFixed(3)},${end.toFixed(3)})`).join('+')}',asetpts=N/SR/TB`;

async function isEven(file: string, pauses: readonly Span[], signal: AbortSignal): Promise<boolean> {
  const { output } = await runFfmpeg(
    [...fileInput(file), '-af', heardIn(pauses), '-ac', '1', '-ar', String(rate), '-f', 'f32le', 'pipe:1'],
    { signal },
  );
  const samples = new Float32Array(new Uint8Array(output).buffer, 0, output.length >> 2);
  const size = rate * look;
  const loud = Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);
  // However faint it is, it is compared with itself.
  for (let at = 0; at < samples.length; at++) samples[at]! *= 0.1 / (loud || 1);
  const looks = Array.from({ length: Math.floor(samples.length / size) }, (_, at) =>
    bandLevels(samples.subarray(at * size, (at + 1) * size), { bands, rate }),
  );
  const heard = bands.map((_, band) => looks.map((levels) => levels[band]!));
  const loudest = Math.max(...heard.map(mean));
  const changes = heard
    .filter((levels) => mean(levels) > loudest - masked)
    .map((levels) => mean(levels.map((level) => Math.abs(level - mean(levels)))));
  return mean(changes) < mostChange;
}
