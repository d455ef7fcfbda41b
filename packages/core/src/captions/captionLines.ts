/** Spoken words, parted into the lines that are read at once and the layers that show them. */
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { CaptionLimits } from '@vantora/studio-contracts/words/captionData.ts';

/** A word where the film plays it, in seconds of the film. */
export interface PlacedWord extends Span {
  text: string;
  /** Stands for the clip that plays it, and tells until when it does. */
  clip: { until: Seconds };
  /** Who says it; another one's words are another line. */
  seat?: number | undefined;
  /** What a person has written in its place; it may be several words, or none. */
  written?: string | undefined;
}

export interface CaptionLayer extends Span {
  lines: PlacedWord[][];
}

const mostWords = 7;
/** Letters that are read at a glance; a sign of a script without blanks says about twice as much. */
const mostLetters = { spaced: 32, unspaced: 16 };
const longestSilence: Seconds = 0.7;
/** Who goes on at once was only talked over: their words stay one line. */
const talkedOver: Seconds = 0.35;
/** Lines of so many people are open at a time. */
const mostAtOnce = 4;
/** No line stands longer than this, however slowly somebody speaks. */
const longestLine: Seconds = 6;
const ENDS_SENTENCE = /[.!?…。！？](?:["'”’»)\]]*)$/u;
/** These end with a point and end nothing. */
const SHORTENED = /^(?:mr|mrs|ms|dr|prof|st|vs|no|\p{L})\.$/iu;
const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

export const isUnspaced = (text: string): boolean => UNSPACED.test(text);
/** When a line that begins with the word has to be gone. */
const lineBound = ({ start, clip }: PlacedWord): Seconds => Math.min(clip.until, start + longestLine);
const lettersIn = (text: string) => Array.from(text.replaceAll(/\s/g, '')).length;

/** The line as a person has written it. It is shown for as long as before. */
export function lineAsWritten(line: readonly PlacedWord[], limits: CaptionLimits): PlacedWord[][] {
  if (line.every(({ written }) => written === undefined)) return [[...line]];
  const words = line.flatMap(({ written, ...word }) => {
    const texts = written?.split(/\s+/).filter(Boolean) ?? [word.text];
    const share = (word.end - word.start) / texts.length;
    return texts.flatMap((text, at) => {
      const start = word.start + share * at;
      return splitLongWord({ ...word, text, start, end: start + share }, limits.maxCharsPerWord);
    });
  });
  const [first, last] = [words[0], words.at(-1)];
  if (!first || !last) return [];
  first.start = line[0]!.start;
  last.end = Math.max(...line.map(({ end }) => end));
  const letters = words.map(({ text }) => text).join(' ').length;
  const fits = words.length <= limits.maxWordsPerSegment && letters <= limits.maxCharsPerSegment;
  return fits ? [words] : groupCaptionLines(words, limits);
}

/** `max` counts UTF-16 units, and no sign is cut in two. Each piece gets its share of the time. */
export function splitLongWord<Word extends Span & { text: string }>(word: Word, max: number): Word[] {
  if (word.text.length <= max) return [word];
  const pieces: string[] = [];
  for (const sign of word.text) {
    const last = pieces.at(-1);
    if (last !== undefined && last.length + sign.length <= max) pieces[pieces.length - 1] = last + sign;
    else pieces.push(sign);
  }
  const share = (word.end - word.start) / word.text.length;
  let before = 0;
  return pieces.map((text, at) => {
    const start = word.start + share * before;
    before += text.length;
    return { ...word, text, start, end: at === pieces.length - 1 ? word.end : word.start + share * before };
  });
}

export function groupCaptionLines(words: readonly PlacedWord[], limits: CaptionLimits): PlacedWord[][] {
  const lines: { words: PlacedWord[]; letters: number; budget: number }[] = [];
  const most = Math.min(mostWords, limits.maxWordsPerSegment);
  for (const word of words) {
    const line = lines.findLast(
      ({ words: [first] }, at) => first!.seat === word.seat || at < lines.length - mostAtOnce,
    );
    const last = line?.words.at(-1);
    const own = lettersIn(word.text);
    const goesOn =
      line &&
      last &&
      line.words.length < most &&
      line.letters + own <= line.budget &&
      word.start - last.end <= (line === lines.at(-1) ? longestSilence : talkedOver) &&
      word.clip === last.clip &&
      word.seat === last.seat &&
      word.start < lineBound(line.words[0]!) &&
      !(ENDS_SENTENCE.test(last.text) && !SHORTENED.test(last.text));
    if (goesOn) {
      line.words.push(word);
      line.letters += own;
      continue;
    }
    // Blanks between the words count for the look's limit, and for no reader.
    const room = limits.maxCharsPerSegment - most;
    const budget = Math.min(room, isUnspaced(word.text) ? mostLetters.unspaced : mostLetters.spaced);
    lines.push({ words: [word], letters: own, budget });
  }
  return lines.map((line) => line.words);
}

export function groupCaptionLayers(lines: readonly PlacedWord[][], limits: CaptionLimits): CaptionLayer[] {
  const layers: (CaptionLayer & { words: number })[] = [];
  for (const line of lines) {
    const layer = layers.at(-1);
    const end = Math.max(...line.map((word) => word.end));
    const fits =
      layer &&
      layer.lines.length < limits.maxSegments &&
      layer.words + line.length <= limits.maxTotalWords &&
      Math.max(layer.end, end) - layer.start <= limits.maxTotalDurationS;
    if (fits) {
      layer.lines.push(line);
      layer.words += line.length;
      layer.end = Math.max(layer.end, end);
    } else layers.push({ start: line[0]!.start, end, lines: [line], words: line.length });
  }
  return layers.map(({ words: _, ...layer }) => layer);
}
