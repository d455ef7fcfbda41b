/*
 * Works out how fast a cut talks and changes speaker, and at which moments to compare pictures for
 * motion. The functions are pure and return 0, or no times, where there is nothing to measure.
 */
import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { Cut } from '../readCut.ts';

/** Between the two pictures of a pair, and left free at the edges of a shot. */
export const pairStep: Seconds = 0.25;
const edge: Seconds = 0.1;
/** A shorter pause is part of speaking. */
const breath: Seconds = 0.6;

export function wordsPerMinute(words: readonly EpisodeSpan[]): number {
  const spoken = words
    .filter(({ end, start }) => Number.isFinite(start) && Number.isFinite(end) && end >= start)
    .toSorted((one, other) => one.start - other.start);
  let [until, seconds] = [-Infinity, 0];
  for (const { end, start } of spoken) {
    // Words at 0–0.4, 0.5–1 and 3–3.5 count 0.4, 0.6 and 0.5 s: the short gap is included, the
    // long one is not. That is 3 words in 1.5 s, or 120 a minute. A word inside an earlier one
    // adds no time.
    seconds += start - until < breath ? Math.max(0, end - until) : end - start;
    until = Math.max(until, end);
  }
  return seconds > 0 ? (spoken.length * 60) / seconds : 0;
}

export function turnsPerMinute({ duration, seats }: Pick<Cut, 'duration' | 'seats'>): number {
  // Seats that are not numbers are skipped first, so a speaker who returns after such a gap makes
  // no turn.
  const known = seats.filter((seat) => typeof seat === 'number');
  const turns = known.filter((seat, at) => at > 0 && seat !== known[at - 1]).length;
  return duration > 0 ? (turns * 60) / duration : 0;
}

/** Spread over the cut, each pair within one shot. */
export function motionTimes(shots: readonly EpisodeSpan[], duration: Seconds, count: number): Seconds[] {
  const room = pairStep + edge;
  const within = (shot: EpisodeSpan) => ({ start: Math.max(0, shot.start), end: Math.min(duration, shot.end) });
  // The whole cut goes last as a fallback; the next line drops it once any shot is long enough.
  const long = [...shots.map(within), { start: 0, end: duration }].filter(({ end, start }) => end - start >= room);
  const usable = long.length > 1 ? long.slice(0, -1) : long;
  if (!usable.length) return [];
  return Array.from({ length: count }, (_, place) => {
    const ideal = ((place + 0.5) * duration) / count;
    const away = ({ end, start }: EpisodeSpan) => Math.max(0, start - ideal, ideal - end);
    const nearest = usable.reduce((best, shot) => (away(shot) < away(best) ? shot : best));
    // A shot ending at 4 with an ideal of 5 gives 3.65: the second picture then falls at 3.9,
    // still inside the shot.
    return Math.max(nearest.start, Math.min(ideal, nearest.end - room));
  });
}
