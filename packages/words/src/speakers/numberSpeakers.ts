import type { Span } from '@vantora/studio-contracts/units.ts';
import { type HeardWord, speakerTurns, speechWindows } from './speakerTurns.ts';
import { centreOf, likeness, splitVoices, type Voice, type VoiceSample } from './splitVoices.ts';

/** Below this a voice is somebody new. */
const sameVoice = 0.4;

/** The voice of whoever speaks in these stretches; null where it cannot be told. */
export type VoiceOf = (turns: readonly Span[]) => Promise<Voice | null>;

interface Likeness {
  best: number;
  second: number | null;
}

export interface NumberedSpeakers<Word> {
  words: (Word & { seat?: number })[];
  /** How sure it is who each voice of a part is. */
  closest: (Likeness & { chunk: number; label: string })[];
  /** For the person. */
  note?: string;
}

interface Seat {
  voice: Voice | null;
}

/** Gives the voices of one part their seats, each to another one; `seats` learn from them. */
export function matchSeats(
  voices: ReadonlyMap<string, Voice | null>,
  seats: Seat[],
): { matched: Map<string, number>; closest: Map<string, Likeness> } {
  const closest = new Map<string, Likeness>();
  const pairs = [...voices].flatMap(([label, voice]) => {
    const scores = seats.map((seat) => (voice && seat.voice ? likeness(voice, seat.voice) : -1));
    const known = scores.filter((_, at) => seats[at]!.voice !== null).toSorted((a, b) => b - a);
    if (voice && known.length > 0) closest.set(label, { best: known[0]!, second: known[1] ?? null });
    return scores.map((score, seat) => ({ label, seat, score }));
  });
  const matched = new Map<string, number>();
  for (const { label, seat, score } of pairs.toSorted((a, b) => b.score - a.score))
    if (score >= sameVoice && !matched.has(label) && ![...matched.values()].includes(seat)) matched.set(label, seat);
  for (const [label, voice] of voices) {
    if (!matched.has(label)) matched.set(label, seats.push({ voice: null }) - 1);
    const seat = seats[matched.get(label)!]!;
    seat.voice = voice && seat.voice ? centreOf([seat.voice, voice]) : (voice ?? seat.voice);
  }
  return { matched, closest };
}

/**
 * A long recording is written down in parts, and the service names the voices of each part anew. This gives everybody one
 * number for the whole recording. `split`: tells voices by a few seconds, and so also those apart that were heard as one.
 */
export async function numberSpeakers<Word extends HeardWord>(
  heard: readonly Word[],
  voiceOf: VoiceOf,
  { split }: { split?: VoiceOf | undefined } = {},
): Promise<NumberedSpeakers<Word>> {
  let note: string | undefined;
  let words = heard;
  if (split)
    try {
      words = await withVoicesApart(heard, split);
    } catch (failure) {
      note = `Speakers heard as one couldn't be told apart (${(failure as Error).message}).`;
    }
  const parts = speakerTurns(words);
  const seats: Seat[] = [];
  const seatOf = new Map<string, number>();
  const closest: NumberedSpeakers<Word>['closest'] = [];
  for (const { chunk, turns } of parts) {
    const voices = new Map<string, Voice | null>();
    // One after another: each reads the recording.
    for (const [label, own] of turns) voices.set(label, await askVoice(own));
    const found = matchSeats(voices, seats);
    for (const [label, seat] of found.matched) seatOf.set(`${chunk} ${label}`, seat);
    for (const [label, scores] of found.closest) closest.push({ chunk, label, ...scores });
  }
  return {
    words: words.map((word) => {
      const seat = word.speaker === undefined ? undefined : seatOf.get(`${word.chunk} ${word.speaker}`);
      return seat === undefined ? word : { ...word, seat };
    }),
    closest,
    ...(note !== undefined && { note }),
  };

  async function askVoice(turns: readonly Span[]): Promise<Voice | null> {
    if (parts.length < 2 || note !== undefined) return null;
    try {
      return await voiceOf(turns);
    } catch (failure) {
      note = `Voices couldn't be compared across the recording's parts (${(failure as Error).message}), so each part's speakers are listed separately.`;
      return null;
    }
  }
}

/** A voice under which two people were heard becomes two: the second has a label of its own. */
async function withVoicesApart<Word extends HeardWord>(words: readonly Word[], voiceOf: VoiceOf): Promise<Word[]> {
  const renamed = new Map<Word, string>();
  for (const { chunk, turns } of speakerTurns(words))
    for (const [label, own] of turns) {
      const said = words.filter((word) => word.chunk === chunk && word.speaker === label);
      const samples: (VoiceSample & { window: Span })[] = [];
      for (const turn of own) {
        const inTurn = said.filter(({ start }) => start >= turn.start && start < turn.end);
        for (const window of speechWindows(inTurn)) {
          const voice = await voiceOf([window]);
          if (voice) samples.push({ voice, seconds: window.end - window.start, window });
        }
      }
      for (const { window } of splitVoices(samples)?.other ?? [])
        for (const word of said)
          if (word.start >= window.start && word.start < window.end) renamed.set(word, `${label}b`);
    }
  return words.map((word) => (renamed.has(word) ? { ...word, speaker: renamed.get(word)! } : word));
}
