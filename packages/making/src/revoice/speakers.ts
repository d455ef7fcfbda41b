import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { HeardSpeaker } from '@vantora/studio-contracts/words/heardSpeaker.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { numberSpeakers } from '@vantora/words/speakers/numberSpeakers.ts';
import { createPitchPrints } from '@vantora/words/speakers/voicePrints.ts';

/** After a longer silence somebody speaks anew. */
const breath: Seconds = 1;
/** What is heard of a word before and after its times. */
const margin: Seconds = 0.15;
const quote: Seconds = 6;

interface Speaker extends HeardSpeaker {
  turns: Span[];
}

const speakerOf = ({ seat, speaker }: TranscriptWord) => String(seat ?? speaker ?? '');
const lengthOf = ({ end, start }: Span) => end - start;

/** The words of the first stretch, with a seat for each of two people whom the speech service has heard as one. */
export async function withVoicesApart(
  file: string,
  words: readonly TranscriptWord[],
  { signal, until }: { until: Seconds; signal: AbortSignal },
): Promise<TranscriptWord[]> {
  const own = words.filter(({ start }) => start < until);
  const heard = own.map((word) => ({
    start: word.start,
    end: word.end,
    speaker: speakerOf(word) || undefined,
    chunk: 0,
  }));
  const told = await numberSpeakers(heard, async () => null, { split: createPitchPrints(file, signal) });
  signal.throwIfAborted();
  return own.map((word, at) => {
    const seat = told.words[at]!.seat;
    return seat === undefined ? word : { ...word, seat };
  });
}

/** Who speaks in the first stretch of a recording, and when; who talks most comes first. No two turns share a moment. */
export function speakersOf(all: readonly TranscriptWord[], until: Seconds): Speaker[] {
  const lines: { who: string; words: TranscriptWord[] }[] = [];
  for (const word of all.filter(({ start }) => start < until)) {
    const last = lines.at(-1);
    if (last?.who === speakerOf(word) && word.start - last.words.at(-1)!.end <= breath) last.words.push(word);
    else lines.push({ who: speakerOf(word), words: [word] });
  }
  const spans = lines.map(({ words }) => ({ start: words[0]!.start, end: words.at(-1)!.end }));
  const room = (gap: Seconds) => Math.max(0, Math.min(margin, gap / 2));
  const turns = spans.map(({ end, start }, at) => ({
    start: Math.max(0, start - room(start - (spans[at - 1]?.end ?? -1))),
    end: Math.min(until, end + room((spans[at + 1]?.start ?? Infinity) - end)),
  }));

  return [...new Set(lines.map(({ who }) => who))]
    .map((who) => {
      const own = turns.filter((_, at) => lines[at]!.who === who);
      const longest = lines
        .filter((line) => line.who === who)
        .map(({ words }) => words)
        .reduce((one, other) => (spanOf(other) > spanOf(one) ? other : one));
      const said = longest.filter(({ end }, at) => at === 0 || end <= longest[0]!.start + quote);
      return {
        speaker: who,
        labels: [who],
        turns: own,
        seconds: Math.round(own.reduce((sum, turn) => sum + lengthOf(turn), 0) * 10) / 10,
        clip: { start: Math.max(0, said[0]!.start - margin), end: Math.min(until, said.at(-1)!.end + margin) },
        says: said.map(({ text }) => text).join(' '),
      };
    })
    .toSorted((one, other) => other.seconds - one.seconds);
}

const spanOf = (words: readonly TranscriptWord[]) => words.at(-1)!.end - words[0]!.start;
