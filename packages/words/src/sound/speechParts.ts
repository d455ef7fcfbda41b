import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** Energies are measured for windows of this length. */
export const windowSeconds: Seconds = 0.05;
/** The logarithm of -60 dB: below it there is no voice. */
const silence = Math.log(1e-6);
const room: Seconds = 0.5;
/**
 * The service tells voices apart within one part only, so a recording is sent whole up to this length. A longer one is cut
 * at the quietest moment of the part's last minute.
 */
const longestPart: Seconds = 3600;
const cutWithin: Seconds = 60;

export interface SpeechPart {
  start: Seconds;
  seconds: Seconds;
}

/** The parts in which a recording is sent: silence before the first and after the last word stays here. */
export function planParts(energies: Float32Array, seconds: Seconds, longest = longestPart): SpeechPart[] {
  const first = energies.findIndex((energy) => energy > silence);
  const heard = first >= 0;
  const end = heard
    ? Math.min(seconds, (energies.findLastIndex((energy) => energy > silence) + 1) * windowSeconds + room)
    : seconds;
  const parts: SpeechPart[] = [];
  for (let start = heard ? Math.max(0, first * windowSeconds - room) : 0; start < end;) {
    const until =
      end - start <= longest
        ? end
        : quietest(energies, start + longest - Math.min(cutWithin, longest / 2), start + longest);
    parts.push({ start, seconds: until - start });
    start = until;
  }
  return parts;
}

/** In the middle of the longest pause, if there are several as quiet. */
function quietest(energies: Float32Array, from: Seconds, to: Seconds): Seconds {
  const [first, last] = [from, to].map((time) => Math.floor(time / windowSeconds)) as [number, number];
  const near = energies.subarray(first, last);
  const low = near.reduce((least, energy) => Math.min(least, energy), Infinity) + 1;
  let best = { at: near.length, length: 0 };
  for (let at = 0, length = 0; at <= near.length; at++) {
    if (at < near.length && near[at]! <= low) length++;
    else {
      if (length > best.length) best = { at, length };
      length = 0;
    }
  }
  return (first + best.at - best.length / 2) * windowSeconds;
}
