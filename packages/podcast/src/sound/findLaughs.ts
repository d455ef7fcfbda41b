import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { silencesBetween } from '../plan/pauses.ts';

/** Values are told this far apart. */
export const laughHop: Seconds = 0.02;
const shortestGap: Seconds = 0.6;
/** "Ha ha ha": bursts so far apart, and about equally so. */
const [closest, furthest]: [Seconds, Seconds] = [0.12, 0.34];
const mostUneven = 0.35;
const leastBursts = 4;
/** A burst stands out of its valleys by so much: 3 dB, as a logarithm of energy. */
const leastRise = 0.7;

/**
 * Where people laugh: between words, nearly as loud as these, in even bursts. `levels`: logarithms of energy on the
 * recording's clock. Quiet laughs, and those under words, are not heard.
 */
export function findLaughs(levels: Float32Array, words: readonly Span[]): RecordingSpan[] {
  const duration = levels.length * laughHop;
  const at = (time: Seconds) => Math.max(0, Math.min(levels.length, Math.round(time / laughHop)));
  const said = words.flatMap(({ end, start }) => Array.from(levels.subarray(at(start), at(end))));
  const usual = said.toSorted((a, b) => a - b)[said.length >> 1];
  if (usual === undefined) return [];
  return silencesBetween(words, duration, shortestGap).flatMap(({ end, start }) =>
    laughsIn(burstsIn(levels.subarray(at(start), at(end)), usual - 2.3).map((burst) => start + burst * laughHop)),
  );
}

/** Peaks of at least that level, each with a valley before and behind it. */
function burstsIn(levels: Float32Array, least: number): number[] {
  const bursts: number[] = [];
  let [peak, valley] = [-1, Infinity];
  for (const [at, level] of levels.entries()) {
    if (peak < 0) {
      valley = Math.min(valley, level);
      if (level >= least && level - valley >= leastRise) peak = at;
    } else if (level > levels[peak]!) peak = at;
    else if (levels[peak]! - level >= leastRise) {
      bursts.push(peak);
      [peak, valley] = [-1, level];
    }
  }
  return bursts;
}

function laughsIn(bursts: readonly Seconds[]): RecordingSpan[] {
  const laughs: RecordingSpan[] = [];
  let run: Seconds[] = [];
  const close = () => {
    if (run.length >= leastBursts) laughs.push({ start: run[0]! - closest, end: run.at(-1)! + closest });
    run = [];
  };
  for (const burst of bursts) {
    const step = burst - (run.at(-1) ?? burst);
    const usual = run.length > 1 ? (run.at(-1)! - run[0]!) / (run.length - 1) : step;
    const isEven = step >= closest && step <= furthest && Math.abs(step - usual) <= usual * mostUneven;
    if (run.length && !isEven) close();
    run.push(burst);
  }
  close();
  return laughs;
}
