import type { Seconds, Span } from '../units.ts';
import { SNAP_S } from './wordTime.ts';

/** Seconds of the recording that have passed after so many of the clip, and back. */
interface ClipSpeed {
  sourceAfter: (seconds: Seconds) => Seconds;
  secondsTo: (source: Seconds) => Seconds;
}

/** Plays its recording from `playbackStart` on, for `duration` seconds of the film. */
export interface WordClip {
  start: Seconds;
  duration: Seconds;
  playbackStart?: Seconds;
  playbackRate?: number;
  /** Where its speed changes. */
  speed?: ClipSpeed | undefined;
  /** Of a recorder's clips: what is cut out between them was said in one breath with the rest. */
  family?: string | undefined;
}

export interface WordHit<Clip> {
  clip: Clip;
  /** The whole word on the film's clock, also what this clip does not play of it. */
  span: Span;
  played: Span;
  /** What is played, in seconds of the recording. */
  source: Span;
}

export interface WordSpan<Word, Clip> extends Span {
  text: string;
  source: Span;
  /** The one that plays most of the word, where several clips share it. */
  clip: Clip;
  word: Word;
}

const shortestHit: Seconds = 0.001;

/** Where clips play a word, whose times are seconds of the recording. */
export function wordHits<Clip extends WordClip>(word: Span, clips: readonly Clip[]): WordHit<Clip>[] {
  const isPoint = word.start === word.end;
  const hits: WordHit<Clip>[] = [];
  for (const clip of clips) {
    const { start, playbackStart: from = 0, playbackRate: rate = 1, speed } = clip;
    const to = sourceEnd(clip);
    if (!(rate > 0) || word.start >= to || (isPoint ? word.end < from : word.end <= from)) continue;
    const inFilm = (span: Span) => ({
      start: start + (speed ? speed.secondsTo(span.start - from) : (span.start - from) / rate),
      end: start + (speed ? speed.secondsTo(span.end - from) : (span.end - from) / rate),
    });
    const source = { start: Math.max(word.start, from), end: Math.min(word.end, to) };
    const played = inFilm(source);
    if (isPoint || lengthOf(played) >= shortestHit) hits.push({ clip, span: inFilm(word), played, source });
  }
  return hits.sort((a, b) => a.span.start - b.span.start);
}

/** Each time that a word is heard in the film, in the film's order. */
export function wordSpans<Word extends Span & { text: string }, Clip extends WordClip>(
  words: readonly Word[],
  clips: readonly Clip[],
): WordSpan<Word, Clip>[] {
  const spans: WordSpan<Word, Clip>[] = [];
  const near = clipsNear(
    clips,
    words.reduce((last, { end }) => Math.max(last, end), 0),
  );
  for (const word of words) {
    const all = wordHits(word, near(word));
    for (const hits of all.length > 1 ? joined(all) : [all]) {
      if (hits.length === 0) continue;
      const source = around(hits.map((hit) => hit.source));
      // The edges of words are a little off, so a cut leaves slivers of what it took out.
      if (lengthOf(source) < Math.min(SNAP_S, lengthOf(word) / 2)) continue;
      const { clip } = hits.reduce((most, hit) => (lengthOf(hit.source) > lengthOf(most.source) ? hit : most));
      spans.push({ text: word.text, ...around(hits.map(({ played }) => played)), source, clip, word });
    }
  }
  return spans.sort((a, b) => a.start - b.start);
}

/** Seconds of the recording. */
const stretchSeconds: Seconds = 10;

/**
 * The clips that may play a word: a talk that was cut has a thousand, and an hour has ten thousand words. `last`: the end
 * of the words, since a clip may be said to last for years.
 */
function clipsNear<Clip extends WordClip>(clips: readonly Clip[], last: Seconds): (word: Span) => readonly Clip[] {
  if (clips.length < 20) return () => clips;
  const stretches = new Map<number, Clip[]>();
  const stretchAt = (second: Seconds) => Math.floor(second / stretchSeconds);
  for (const clip of clips) {
    const { playbackStart: from = 0 } = clip;
    const to = Math.min(sourceEnd(clip), last);
    for (let at = stretchAt(from); at <= stretchAt(to); at += 1) {
      const known = stretches.get(at);
      if (known) known.push(clip);
      else stretches.set(at, [clip]);
    }
  }
  return ({ start, end }) => (stretchAt(start) === stretchAt(end) ? (stretches.get(stretchAt(start)) ?? []) : clips);
}

/** Second of the recording at which it ends. */
const sourceEnd = ({ duration, playbackStart = 0, playbackRate = 1, speed }: WordClip): Seconds =>
  playbackStart + (speed ? speed.sourceAfter(duration) : duration * Math.max(0, playbackRate));

const lengthOf = ({ start, end }: Span) => end - start;

const around = (spans: readonly Span[]): Span =>
  spans.length === 1
    ? spans[0]!
    : { start: Math.min(...spans.map(({ start }) => start)), end: Math.max(...spans.map(({ end }) => end)) };

/** A word that goes on over a cut, or that a picture and its sound play together, is heard once. */
function joined<Clip>(hits: readonly WordHit<Clip>[]): WordHit<Clip>[][] {
  const groups: WordHit<Clip>[][] = [];
  for (const hit of hits.toSorted((a, b) => a.played.start - b.played.start)) {
    const last = groups.at(-1)?.at(-1);
    const isBeside = last && Math.abs(hit.span.start - last.span.start) <= SNAP_S;
    const goesOn = last && hit.played.start <= last.played.end + SNAP_S && hit.source.start > last.source.start;
    if (isBeside || goesOn) groups.at(-1)!.push(hit);
    else groups.push([hit]);
  }
  return groups;
}
