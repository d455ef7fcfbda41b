import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { isFiller } from '@vantora/studio-contracts/words/fillers.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import type { WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';
import { stretchOver } from './selectionStretch.ts';

/** Shorter ones are how people speak. */
export const pauseFloor: Seconds = 1;
/** What is left of a pause that is cut, half of it on either side. */
const pauseRoom: Seconds = 0.4;

export interface Cleanup {
  stretches: WordStretch[];
  /** Words. */
  fillers: number;
  pauses: number;
  seconds: Seconds;
}

export const stretchKey = ({ src, from, to }: WordStretch): string => `${src} ${from} ${to}`;

/** The silence between two words, less what speech needs; null for a short one. */
export function pauseBetween(word: ScriptWord, next: ScriptWord, floor = pauseFloor): WordStretch | null {
  const [silence, room] = [next.source.start - word.source.end, pauseRoom / 2];
  if (word.src !== next.src || silence < floor || silence <= pauseRoom) return null;
  const [from, to] = [roundTime(word.source.end + room), roundTime(next.source.start - room)];
  return { src: word.src, from, to, text: 'pause', purpose: 'pause' };
}

/** Fillers and long pauses that are still in the film. `skipped` holds the keys of stretches that are not offered. */
export function cleanupStretches(words: readonly ScriptWord[], skipped: ReadonlySet<string>): Cleanup {
  const found: Cleanup = { stretches: [], fillers: 0, pauses: 0, seconds: 0 };
  const offer = (stretch: WordStretch): boolean => {
    if (skipped.has(stretchKey(stretch))) return false;
    found.stretches.push(stretch);
    found.seconds += stretch.to - stretch.from;
    return true;
  };
  const heard = words.filter(({ cut }) => !cut);
  const isNext = (word: ScriptWord, next: ScriptWord | undefined): next is ScriptWord =>
    next !== undefined && next.src === word.src && next.index === word.index + 1;
  for (let at = 0; at < heard.length; at += 1) {
    let last = at;
    if (isFiller(heard[at]!.text)) {
      while (isNext(heard[last]!, heard[last + 1]) && isFiller(heard[last + 1]!.text)) last += 1;
      const count = last - at + 1;
      if (offer(stretchOver(heard.slice(at, last + 1)))) found.fillers += count;
    }
    const next = heard[last + 1];
    const pause = isNext(heard[last]!, next) && pauseBetween(heard[last]!, next);
    if (pause && offer(pause)) found.pauses += 1;
    at = last;
  }
  return found;
}
