/*
 * Finds a passage in the transcript from its first and last words and returns its text, times and
 * word places. The words are first grouped into segments, each one person's speech without a long
 * pause, and a quote's tokens must follow one another within a single segment. The start is chosen
 * first, by speaker and occurrence, and the end is then the first match that does not begin before
 * it. When a step fails, the Refusal says why, and for words that were not found it adds the
 * nearest places if there are some.
 */
import type { EpisodeSeconds, EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { tokensOf } from '../graphics/saidWords.ts';

export interface QuoteRequest {
  startQuote: string;
  endQuote: string;
  /** A person's name. */
  speaker?: string | undefined;
  /** Of several places where the first words are said; 1 is the first. */
  occurrence?: number | undefined;
}

export interface Quote extends EpisodeSpan {
  speaker: string;
  text: string;
  /** Places of its words. */
  indexes: number[];
}

interface Match {
  /** Of the first and the last word. */
  from: number;
  to: number;
  /**
   * This is the very array that segmentsOf built, not a copy: findQuote compares it by identity to
   * learn whether start and end lie in the same segment.
   */
  segment: number[];
}

/** Whoever is silent for longer says something new. */
const breath: EpisodeSeconds = 2;
const mostTold = 4;

/**
 * Seats count from 0 but people from 1, so seat 0 without a name, or with a blank one, becomes
 * "Speaker 1". A word without a seat is just "Speaker".
 */
export const nameOfSeat = (names: readonly string[], seat: number | null | undefined): string =>
  typeof seat === 'number' ? names[seat]?.trim() || `Speaker ${seat + 1}` : 'Speaker';

/** Finds a passage by how it begins and ends. What is said nowhere, or more than once, is refused with where to look. */
export function findQuote(words: readonly EpisodeWord[], request: QuoteRequest, names: readonly string[]): Quote {
  const { endQuote, occurrence, startQuote } = request;
  const speaker = request.speaker?.trim() || undefined;
  const [begins, ends] = [tokensOf(startQuote), tokensOf(endQuote)];
  // Text such as "…" gives no tokens. An empty list would match at every token in matchesOf, so it
  // has to be stopped before the search.
  if (!begins.length || !ends.length) throw new Refusal('A quote needs at least one word.');
  const segments = segmentsOf(words);
  const speakerAt = (place: number) => nameOfSeat(names, words[place]!.seat);
  const isTheirs = (place: number) => speaker === undefined || speakerAt(place).toLowerCase() === speaker.toLowerCase();
  const told = (matches: readonly Match[]) =>
    matches
      .slice(0, mostTold)
      .map(
        ({ from, segment }) => `${Math.round(words[from]!.start)} s (${speakerAt(from)}: “${snippet(segment, from)}”)`,
      )
      .join(', ');
  const snippet = (segment: readonly number[], from: number) =>
    segment
      .slice(segment.indexOf(from), segment.indexOf(from) + 8)
      .map((place) => words[place]!.text)
      .join(' ');
  const near = (quote: readonly string[], after = 0) => {
    const close = nearest(words, segments, quote).filter(({ from }) => from >= after);
    return close.length ? ` The nearest words are at ${told(close)}.` : '';
  };

  // The speaker narrows only the start. The end may be said by somebody else, which lets a quote
  // run from one person to another.
  const starts = matchesOf(words, segments, begins).filter(({ from }) => isTheirs(from));
  if (!starts.length) {
    const who = speaker === undefined ? '' : ` as ${speaker}`;
    throw new Refusal(`Nobody says "${startQuote}"${who}.${near(begins)}`);
  }
  if (starts.length > 1 && occurrence === undefined)
    throw new Refusal(
      `"${startQuote}" is said ${starts.length} times; say which with occurrence (1 is the first). It is said at ${told(starts)}.`,
    );
  const start = starts[(occurrence ?? 1) - 1];
  if (!start)
    throw new Refusal(`"${startQuote}" is said ${starts.length} times; there is no occurrence ${occurrence}.`);
  // An end may begin at the same word as the start, so the same text given as both quotes finds
  // one passage instead of looking for a second.
  const end = matchesOf(words, segments, ends).find(({ from }) => from >= start.from);
  if (!end) {
    const at = Math.round(words[start.from]!.start);
    throw new Refusal(`Nobody says "${endQuote}" after "${startQuote}" at ${at} s.${near(ends, start.from)}`);
  }
  // Somebody else's words in between belong to the passage only when it goes on beyond them.
  const inOne = end.segment === start.segment;
  // Within one segment only that person's words are taken, so an interjection from another seat is
  // left out. Across segments every word from start to end is taken, whoever says it.
  const indexes = (inOne ? start.segment : words.map((_, place) => place)).filter(
    (place) => place >= start.from && place <= end.to,
  );
  return {
    speaker: speakerAt(start.from),
    start: words[start.from]!.start,
    end: words[end.to]!.end,
    text: indexes.map((place) => words[place]!.text.trim()).join(' '),
    indexes,
  };
}

/** What one person says without a longer pause; two who talk at once each have their own. */
function segmentsOf(words: readonly EpisodeWord[]): number[][] {
  const open = new Map<unknown, number[]>();
  const segments: number[][] = [];
  for (const [place, { seat, start }] of words.entries()) {
    const own = open.get(seat);
    // The pause is measured from this seat's own last word, so another person's words in between
    // do not end the segment. A pause of exactly 2 s does.
    if (own && start - words[own.at(-1)!]!.end < breath) own.push(place);
    else {
      const segment = [place];
      open.set(seat, segment);
      segments.push(segment);
    }
  }
  return segments;
}

function matchesOf(words: readonly EpisodeWord[], segments: readonly number[][], quote: readonly string[]): Match[] {
  const found = segments.flatMap((segment) => {
    // One word may give several tokens or none. Each token keeps the place of its word, so a match
    // on tokens can be turned back into words.
    const tokens = segment.flatMap((place) => tokensOf(words[place]!.text).map((token) => ({ token, place })));
    return tokens.flatMap((_, at) =>
      quote.every((token, step) => tokens[at + step]?.token === token)
        ? [{ from: tokens[at]!.place, to: tokens[at + quote.length - 1]!.place, segment }]
        : [],
    );
  });
  // Segments of people who talk at once overlap, so matches are put back in word order. Occurrence
  // numbers and the search for the end both rely on that order.
  return found.toSorted((one, other) => one.from - other.from);
}

/** Where most of the quote's words are said close together. */
function nearest(words: readonly EpisodeWord[], segments: readonly number[][], quote: readonly string[]): Match[] {
  const wanted = new Set(quote);
  return segments
    .flatMap((segment) => {
      const hits = segment.filter((place) => tokensOf(words[place]!.text).some((token) => wanted.has(token)));
      // More than half of the quote's different tokens must be hit. "we left at dusk" has four, so
      // "We left at" with three hits qualifies (6 > 4), while two hits would not.
      return hits.length * 2 > wanted.size ? [{ from: hits[0]!, to: hits.at(-1)!, segment, hits: hits.length }] : [];
    })
    .toSorted((one, other) => other.hits - one.hits)
    .slice(0, 2);
}
