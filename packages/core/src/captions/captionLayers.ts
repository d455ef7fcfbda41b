import { unknownSeat } from '@vantora/studio-contracts/podcast/speakerCaptions.data.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import {
  DEFAULT_INPUT_LIMITS,
  validateCaptionData,
  type CaptionData,
  type CaptionLimits,
  type CaptionSegment,
} from '@vantora/studio-contracts/words/captionData.ts';
import { wordSpans, type WordClip } from '@vantora/studio-contracts/words/wordSpans.ts';
import {
  groupCaptionLayers,
  groupCaptionLines,
  isUnspaced,
  lineAsWritten,
  splitLongWord,
  type PlacedWord,
} from './captionLines.ts';

/** What a look says of the captions that it can draw. */
export interface CaptionDescriptor {
  inputLimits?: Partial<CaptionLimits>;
  /** "single-word": one word at a time. */
  facets?: { reveal?: string };
}

export interface BuiltLayer extends Span {
  data: CaptionData;
}

interface SpokenFilm {
  words: readonly (Span & Pick<PlacedWord, 'text' | 'written' | 'seat'>)[];
  /** Only what these people say is shown. */
  seats?: readonly number[] | undefined;
  /** What plays the recording, in seconds of the film. */
  clips: readonly WordClip[];
  descriptor: CaptionDescriptor;
  resolution: CaptionData['resolution'];
  language?: string | undefined;
}

const shortestRead: Seconds = 1;
/** A line stays for a moment after its last word, so that the last word can be read. */
const lingers: Seconds = 0.35;
/** What recognisers write for sounds that are no speech. */
const MARK = /^(?:\[.*\]|\(.*\)|\*.*\*|[♪♫\s]+|[\p{P}\p{S}]+)$/u;
export const isSpeech = (text: string): boolean => text.trim() !== '' && !MARK.test(text.trim());
const tidy = (second: Seconds) => Math.round(second * 1000) / 1000;

/** Until when each clip shows its words. Where an "um" was cut out, the sentence goes on, and so does its line. */
function endsOf(clips: readonly WordClip[]): Map<WordClip, { until: Seconds }> {
  const ends = new Map<WordClip, { until: Seconds }>();
  let before: WordClip | undefined;
  for (const clip of clips.toSorted((a, b) => a.start - b.start)) {
    const until = clip.start + clip.duration;
    const known = before && ends.get(before)!;
    const goesOn = known && clip.family && clip.family === before!.family && Math.abs(clip.start - known.until) < 0.002;
    if (goesOn) known.until = until;
    ends.set(clip, goesOn ? known : { until });
    before = clip;
  }
  return ends;
}

/** When each line is seen. Somebody who is talked over is read first: else their line would only flash. */
function startsOf(lines: readonly PlacedWord[][]): Seconds[] {
  const starts: Seconds[] = [];
  for (const [at, [word]] of lines.entries()) {
    const before = lines[at - 1];
    const isTalkedOver = before !== undefined && before[0]!.seat !== word!.seat;
    const read = isTalkedOver ? Math.min(before.at(-1)!.end, starts[at - 1]! + shortestRead) : 0;
    starts.push(Math.max(word!.start, read));
  }
  return starts;
}

/** The captions of one recording; none where the film plays no words of it. Rejects what the look cannot draw. */
export function buildCaptionLayers({
  words,
  seats,
  clips,
  descriptor,
  resolution,
  language,
}: SpokenFilm): BuiltLayer[] {
  const limits = { ...DEFAULT_INPUT_LIMITS, ...descriptor.inputLimits };
  const ends = endsOf(clips);
  const placed = wordSpans(words, clips).flatMap(({ start, end, text, clip, word }): PlacedWord[] => {
    const shownBy = ends.get(clip)!;
    const said = text.trim();
    if (!isSpeech(said) || start >= shownBy.until) return [];
    const placed = { text: said, start, end: Math.min(end, shownBy.until), clip: shownBy, seat: word.seat };
    return word.written === undefined
      ? splitLongWord(placed, limits.maxCharsPerWord)
      : [{ ...placed, written: word.written }];
  });
  const heard =
    descriptor.facets?.reveal === 'single-word' ? placed.map((word) => [word]) : groupCaptionLines(placed, limits);

  // A line has the words that were heard in it, whatever they were replaced by.
  const all = heard.flatMap((line) => lineAsWritten(line, limits));
  // A line makes room for the next one, whoever says that.
  const starts = startsOf(all);
  const shownFrom = new Map(all.map((line, at) => [line, [starts[at]!, starts[at + 1] ?? Infinity] as const]));
  const lines = seats ? all.filter(([word]) => seats.includes(word!.seat ?? unknownSeat)) : all;

  return groupCaptionLayers(lines, limits).map((layer) => {
    const since = (second: Seconds) => tidy(second - layer.start);
    const segments = layer.lines.map((line): CaptionSegment => {
      const [start, next] = shownFrom.get(line)!;
      const last = Math.max(start, ...line.map(({ end }) => end));
      return {
        start: since(start),
        end: since(Math.max(start, Math.min(next, last + lingers, Math.max(last, line[0]!.clip.until)))),
        text: line.map(({ text }) => text).join(isUnspaced(line[0]!.text) ? '' : ' '),
        words: line.map(({ text, start, end }) => ({ text, start: since(start), end: since(end) })),
      };
    });
    const data: CaptionData = {
      version: 1,
      displayMode: 'full',
      ...(language !== undefined && { language }),
      resolution,
      segments,
    };
    const broken = validateCaptionData(data, limits);
    if (broken.length > 0) throw new Error(`The caption data breaks the template's limits: ${broken.join(', ')}.`);
    return { start: tidy(layer.start), end: tidy(layer.start + Math.max(...segments.map(({ end }) => end))), data };
  });
}
