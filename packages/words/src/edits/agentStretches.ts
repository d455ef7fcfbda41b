/** The stretches that an agent names, as the transcripts have them now. One that they have not fails the whole call. */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { WordEdit } from '@vantora/studio-contracts/words/wordStretch.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';
import { isPause, matchPause, matchWords, type SaidWord, silencesNear } from './matchStretch.ts';

export interface AgentStretch {
  src: ProjectPath;
  from: Seconds;
  to: Seconds;
  text: string;
  take?: string | undefined;
  keepSound?: boolean | undefined;
  why?: string | undefined;
  /** How much of a pause is to stay. */
  room?: Seconds | undefined;
}

export interface ResolvedStretch extends Omit<WordEdit, 'kind'> {
  why?: string;
  /** Why this one is not edited, where the others can be. */
  refuse?: string;
}

/** Words: what is told of a transcript that has something else. */
const mostNear = 40;

/** `wordsOf` answers nothing for what is no recording with words. */
export function resolveStretches(
  stretches: readonly AgentStretch[],
  kind: WordEdit['kind'],
  wordsOf: (recording: ProjectPath) => readonly SaidWord[],
): ResolvedStretch[] {
  const resolved = stretches.map((stretch, at): ResolvedStretch => {
    const { src, take, keepSound, why } = stretch;
    const words = wordsOf(src);
    const more = { src, ...(take !== undefined && { take }), ...(why !== undefined && { why }) };
    if (!isPause(stretch)) {
      const found = matchWords(words, stretch);
      if (!found) throw new Refusal(notThere(stretch, at, words));
      return { ...more, ...found };
    }
    const room = stretch.room === undefined ? {} : { room: stretch.room };
    const found = matchPause(words, { ...stretch, ...room });
    if (found === null || (found === 'spoken' && kind !== 'restore')) throw new Refusal(notThere(stretch, at, words));
    const pause = { ...more, purpose: 'pause' as const, ...(keepSound !== undefined && { keepSound }) };
    if (typeof found === 'object') return { ...pause, ...found };
    const named = { from: roundTime(stretch.from), to: roundTime(stretch.to), text: 'pause' };
    const refuse =
      found === 'spoken'
        ? 'A word is spoken in this pause: name that word to put it back.'
        : `The pause is no longer than the ${stretch.room ?? 0.4} s that are to stay of it.`;
    return { ...pause, ...named, refuse };
  });
  // A take is cut from its end, so that what is named of it stays where it was.
  const withTake = resolved.filter(({ take }) => take !== undefined).toSorted((a, b) => b.from - a.from);
  return resolved.map((one) => (one.take === undefined ? one : withTake.shift()!));
}

function notThere({ src, text, from, to }: AgentStretch, at: number, words: readonly SaidWord[]): string {
  const label = `stretch ${at + 1}: ${src} "${text}" from ${from} to ${to} s`;
  if (words.length === 0)
    return `${label} has no transcript: ${src} is not a transcribed recording of this project. Name a recording from the project's transcripts (its src as the transcript has it).`;
  const near = words.filter(({ start, end }) => end > from - 1 && start < to + 1).slice(0, mostNear);
  const told = near.map((word) => `"${word.text}" ${roundTime(word.start)}-${roundTime(word.end)}`).join(', ');
  const there = near.length > 0 ? `Its words there now: ${told}. ` : 'It has no words near there. ';
  const hint = isPause({ text }) ? pauseHint(words, { from, to }) : '';
  return `${label} is not what its transcript has (it may have changed since you read it). ${there}${hint}Read the transcript again and name the words as it has them now. Nothing was changed.`;
}

function pauseHint(words: readonly SaidWord[], near: { from: Seconds; to: Seconds }): string {
  const list = silencesNear(words, near).map(({ from, to }) => `${from}-${to}`);
  const silences = list.length > 0 ? `The transcript's silences near there: ${list.join(', ')}. ` : '';
  return `A pause is the silence between two words, named from the end of one to the start of the next, and no word may be spoken inside it. ${silences}`;
}
