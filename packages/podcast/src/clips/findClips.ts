/*
 * Turns timed words into a few suggested clips, going by word patterns and by laughs where they
 * are given. Words are grouped into sentences, and sentences into candidate ranges with a reason
 * and a base score; ranges that cannot make a clip of allowed length fall away. The rest lose
 * score for a weak opener or a banned phrase, then are taken greedily from the best down so long
 * as they do not overlap. Candidates are indexes into one sentence list, so that list must stay
 * the same from search to clip.
 */
import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { bannedPhrases, profaneWords, strongWords, turnWords, weakOpeners } from './clipWords.data.ts';
import { reelWords } from './reelWords.ts';

/** A moment that could stand on its own. */
export interface ClipPick extends EpisodeSpan {
  reason: string;
  title: string;
  /** Its opening words. */
  hook: string;
  score: number;
  description?: string;
  profane?: true;
}

export interface Sentence extends EpisodeSpan {
  words: EpisodeWord[];
  text: string;
  seat: number | null | undefined;
}

export const clipBounds = { min: 15, max: 60 } satisfies Record<string, Seconds>;
const mostClips = 5;
/**
 * A silence this long or longer splits a sentence even without a full stop.
 */
const longestPause: Seconds = 1.2;
/** What somebody says ends a breath after the last word. */
const breath: Seconds = 0.25;
const hookWords = 12;

export function sentencesOf(words: readonly EpisodeWord[]): Sentence[] {
  const groups: EpisodeWord[][] = [];
  for (const word of words) {
    const last = groups.at(-1)?.at(-1);
    // The mark may be followed by closing quotes or brackets and still end the sentence. A change
    // of seat ends it too, so each sentence has one speaker.
    const goesOn =
      last &&
      !/[.?!…]["”’)]*$/.test(last.text.trim()) &&
      last.seat === word.seat &&
      word.start - last.end < longestPause;
    if (goesOn) groups.at(-1)!.push(word);
    else groups.push([word]);
  }
  return groups.map((group) => ({
    ...{ words: group, start: group[0]!.start, end: group.at(-1)!.end, seat: group[0]!.seat },
    text: group.map(({ text }) => text).join(' '),
  }));
}

export const isProfane = (words: readonly { text: string }[]): boolean =>
  profaneWords.test(words.map(({ text }) => text).join(' '));

/** A clip of whole sentences from here on; nothing where it would be too short or too long. */
export function clipOfSentences(sentences: readonly Sentence[], from: number, to: number): EpisodeSpan | undefined {
  const [first, last] = [sentences[from], sentences[to]];
  if (!first || !last) return undefined;
  // The breath must not run into the next sentence: if the last word ends at 30.0 and the next
  // begins at 30.1, the clip ends at 30.1, not 30.25.
  const end = Math.min(last.end + breath, sentences[to + 1]?.start ?? Number.POSITIVE_INFINITY);
  const length = end - first.start;
  return length >= clipBounds.min && length <= clipBounds.max ? { start: first.start, end } : undefined;
}

interface Found {
  from: number;
  to: number;
  reason: string;
  score: number;
}

/** The shortest end that is long enough; a thought that is all but told is told to its end. */
function endFrom(sentences: readonly Sentence[], from: number, least: Seconds = clipBounds.min): number {
  const start = sentences[from]!.start;
  // With a start of 100 and a least of 15, the first sentence ending at 115 or later is chosen.
  // The next one by the same seat is added if it ends by 124, which is 1.6 times the least.
  const at = sentences.findIndex(({ end }, index) => index >= from && end - start >= least);
  // Too little is left, so everything to the end is offered and clipOfSentences decides: 17
  // seconds after a question still pass, 10 do not.
  if (at < 0) return sentences.length - 1;
  const next = sentences[at + 1];
  const sameThought = next && next.seat === sentences[at]!.seat && next.end - start <= least * 1.6;
  return sameThought ? at + 1 : at;
}

function candidates(sentences: readonly Sentence[], laughs: readonly EpisodeSpan[]): Found[] {
  const found: Found[] = [];
  for (const laugh of laughs) {
    // For a laugh that ends at 100, the range closes with the last sentence begun before 100 and
    // opens with the last one begun at 82 or earlier. A laugh too near the beginning finds no
    // opening and is skipped.
    const to = sentences.findLastIndex(({ start }) => start < laugh.end);
    // The joke is told before it is laughed at.
    const from = sentences.findLastIndex(({ start }, at) => at <= to && laugh.end - start >= clipBounds.min + 3);
    if (to >= 0 && from >= 0) found.push({ from, to, reason: 'laugh', score: 0.9 });
  }
  for (const [at, { seat, text }] of sentences.entries()) {
    const before = sentences[at - 1];
    // The range starts at the question, since the answer alone would not be understood.
    if (before && before.seat !== seat && before.text.trim().endsWith('?')) {
      found.push({ from: at - 1, to: endFrom(sentences, at - 1, 20), reason: 'turn', score: 0.72 });
    }
    // The match itself is kept, because a digit inside it, not just somewhere in the sentence,
    // earns the higher score.
    const strong = text.split(/\s+/).length >= 5 && strongWords.exec(text);
    if (strong)
      found.push({
        from: at,
        to: endFrom(sentences, at),
        reason: 'statement',
        score: /\d/.test(strong[0]) ? 0.7 : 0.62,
      });
    if (turnWords.test(text)) found.push({ from: at, to: endFrom(sentences, at), reason: 'beat', score: 0.55 });
  }
  return found;
}

export interface FindOptions {
  laughs?: readonly EpisodeSpan[];
  most?: number;
  accepts?: (pick: ClipPick) => boolean;
}

export function pickOf(
  span: EpisodeSpan,
  words: readonly EpisodeWord[],
  how: { reason: string; score: number },
): ClipPick {
  // The hundredth of a second forgives rounding, so that words exactly on the edges are not lost.
  const own = words.filter(({ end, start }) => start >= span.start - 0.01 && end <= span.end + 0.01);
  const [first] = sentencesOf(own);
  const hook = (first?.words ?? own).slice(0, hookWords);
  return {
    ...{ start: span.start, end: span.end, reason: how.reason },
    title: reelWords(hook).title ?? 'Clip',
    hook: hook.map(({ text }) => text).join(' '),
    score: how.score,
    ...(isProfane(own) && { profane: true }),
  };
}

/** The best moments by the words alone, for whoever has no model that could read them. */
export function findClips(
  words: readonly EpisodeWord[],
  { accepts = () => true, laughs = [], most = mostClips }: FindOptions = {},
): ClipPick[] {
  const sentences = sentencesOf(words);
  const picks = candidates(sentences, laughs).flatMap(({ from, reason, score, to }) => {
    const span = clipOfSentences(sentences, from, to);
    if (!span) return [];
    // Punctuation is stripped so that “So,” is found in the list as “so”.
    const opener = sentences[from]!.words[0]!.text.toLowerCase().replace(/[^\p{L}']+/gu, '');
    const said = sentences
      .slice(from, to + 1)
      .map(({ text }) => text.toLowerCase())
      .join(' ');
    const weak = weakOpeners.has(opener) ? 0.75 : 1;
    const banned = bannedPhrases.some((phrase) => said.includes(phrase)) ? 0.3 : 1;
    // The factors multiply: a turn with a weak opener gets 0.72 × 0.75 = 0.54, and with a banned
    // phrase as well 0.162.
    return [pickOf(span, words, { reason, score: Math.round(score * weak * banned * 1000) / 1000 })];
  });
  const taken: ClipPick[] = [];
  for (const pick of picks.toSorted((a, b) => b.score - a.score || a.start - b.start)) {
    if (taken.length >= most) break;
    // The caller is asked last, about picks that would fit, and a refusal leaves the place to a
    // lower score.
    if (taken.every((other) => !overlap(pick, other)) && accepts(pick)) taken.push(pick);
  }
  return taken;
}

/**
 * Spans that merely touch, one ending at 40 and the other starting there, do not overlap.
 */
export const overlap = (one: EpisodeSpan, other: EpisodeSpan): boolean =>
  one.start < other.end && other.start < one.end;
