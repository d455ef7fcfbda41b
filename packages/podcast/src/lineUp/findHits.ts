import type { FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import { correlate, peakOf } from './correlate.ts';
import { type HeardSound, onsetRate, secondsOf, soundRate } from './hearSound.ts';

/** The same moment in two recordings. */
export interface Hit {
  /** In the file that is placed. */
  at: FileSeconds;
  /** By how much later it is in the other one. */
  offset: FileSeconds;
}

/** With the room for its search a window just fills a transform of 2 ** 17. */
const windowSeconds = 7.9;
const room: FileSeconds = 0.25;
/** Voices, without hum and hiss, as shares of the rate. */
const voices: [number, number] = [150 / soundRate, 3200 / soundRate];
/** From here on a likeness is no chance: unrelated sounds come up to 6. */
const leastScore = 8;
const mostWindows = 60;
const stretchSeconds = 300;
/** Looks through the whole other recording take long; a file that fits nowhere must not cost an hour. */
const mostSearches = 12;

/** Moments of a file that are heard in the other recording too, in order; none where it was made elsewhere. */
export function findHits(whole: HeardSound, part: HeardSound, signal?: AbortSignal): Hit[] {
  const seconds = secondsOf(part);
  const length = Math.min(windowSeconds, seconds);
  const step = Math.max(length / 2, (seconds - length) / mostWindows);
  const starts = Array.from({ length: Math.floor((seconds - length) / step) + 1 }, (_, at) => at * step);
  const hits: Hit[] = [];
  let offset: FileSeconds | undefined;
  let searches = 0;
  let searchedUntil = -Infinity;
  for (const start of starts) {
    signal?.throwIfAborted();
    let hit = offset === undefined ? undefined : hitNear(whole, part, start, length, offset);
    // The recording has jumped, or nobody speaks: a longer stretch tells.
    if (!hit && searches < mostSearches && start >= searchedUntil) {
      searches++;
      const stretch = offset === undefined ? stretchSeconds : 60;
      const found = searchOffset(whole, part, start, stretch);
      if (found === undefined) searchedUntil = start + stretch / 2;
      else hit = hitNear(whole, part, start, length, found);
      if (found !== undefined && !hit) offset = found;
    }
    if (!hit) continue;
    hits.push(hit);
    ({ offset } = hit);
  }
  return hits;
}

function searchOffset(whole: HeardSound, part: HeardSound, from: FileSeconds, seconds: FileSeconds) {
  const first = Math.round(from * onsetRate);
  const stretch = part.onsets.subarray(first, first + seconds * onsetRate);
  // At least five seconds must be common to both.
  const least = Math.min(stretch.length, whole.onsets.length, 5 * onsetRate) - 1;
  const found = peakOf(correlate(whole.onsets, stretch), least - stretch.length, whole.onsets.length - least);
  return found.score >= leastScore ? found.at / onsetRate - first / onsetRate : undefined;
}

function hitNear(
  whole: HeardSound,
  part: HeardSound,
  start: FileSeconds,
  length: FileSeconds,
  offset: FileSeconds,
): Hit | undefined {
  const first = Math.round(start * soundRate);
  const heard = part.samples.subarray(first, first + Math.round(length * soundRate));
  const from = first + Math.round((offset - room) * soundRate);
  const begin = Math.max(0, from);
  const end = from + heard.length + 2 * room * soundRate;
  const around = whole.samples.subarray(begin, Math.max(begin, end));
  if (around.length < heard.length / 2) return undefined;
  const missing = begin - from; // the other recording began later
  const place = peakOf(
    correlate(around, heard, { band: voices, whiten: 0.8 }),
    -missing,
    2 * room * soundRate - missing,
  );
  if (place.score < leastScore) return undefined;
  return { at: start + length / 2, offset: (begin + place.at - first) / soundRate };
}
