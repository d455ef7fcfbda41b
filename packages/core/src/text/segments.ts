/** A text as the pieces between which a browser may end a line. */

type SegmentKind =
  | 'text'
  | 'space'
  | 'preserved-space'
  | 'tab'
  | 'hard-break'
  | 'glue'
  | 'zero-width-break'
  | 'soft-hyphen';

export interface Segment {
  text: string;
  kind: SegmentKind;
  isWordLike: boolean;
  /** Offset in the text. */
  start: number;
}

export interface WhiteSpace {
  preserveOrdinarySpaces?: boolean;
  preserveHardBreaks?: boolean;
}

/** Segments between two hard breaks; the consumed end lies behind the break. */
export interface Chunk {
  startSegmentIndex: number;
  endSegmentIndex: number;
  consumedEndSegmentIndex: number;
}

const GLUE = /^[\u00A0\u202F\u2060\uFEFF]$/;
/** Written without blanks between words; pictures among them. */
const WIDE =
  /^[\p{Extended_Pictographic}\u3000-\u30FF\u3400-\u4DBF\u4E00-\u9FFF\uAC00-\uD7AF\uF900-\uFAFF\uFF00-\uFFEF\u{20000}-\u{2A6DF}\u{2A700}-\u{2EE5D}\u{2F800}-\u{2FA1F}\u{30000}-\u{33479}]/u;
/** Closing marks and small letters do not begin a line, opening marks do not end one. */
const NEVER_FIRST =
  /^[\p{Pe}\p{Pf}!%),.:;?\]}¢°’”‰′″℃、。々〻゛゜ゝゞ・ーヽヾぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ！％，．：；？｡｣､･]/u;
const NEVER_LAST = /[\p{Ps}\p{Pi}$(£¥[{‘“＄（［｛￥]$/u;
const CLOSING_QUOTE = /^[”’»›]$/;
const WORD = /[\p{L}\p{M}\p{N}]/u;

const UNSPACED = /[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

const words = new Intl.Segmenter(undefined, { granularity: 'word' });
const graphemes = new Intl.Segmenter(undefined, { granularity: 'grapheme' });
export const graphemesOf = (text: string) => Array.from(graphemes.segment(text), ({ segment }) => segment);

function kindOf(letter: string, { preserveOrdinarySpaces, preserveHardBreaks }: WhiteSpace): SegmentKind {
  const preserves = preserveOrdinarySpaces || preserveHardBreaks;
  if (/^[\r\n]/.test(letter)) return preserveHardBreaks ? 'hard-break' : 'space';
  if (letter === ' ') return preserves ? 'preserved-space' : 'space';
  if (letter === '\t') return preserves ? 'tab' : 'space';
  if (letter === '\u200B') return 'zero-width-break';
  if (letter === '\u00AD') return 'soft-hyphen';
  return GLUE.test(letter) ? 'glue' : 'text';
}

/** Where a line may end between two letters that no blank parts. Numbers and words with marks inside stay whole. */
function mayBreak(letter: string, next: string, before: string): boolean {
  if (GLUE.test(letter) || GLUE.test(next) || NEVER_FIRST.test(next) || NEVER_LAST.test(letter)) return false;
  // Before a number it is a minus, unless a word leads up to it.
  if (letter === '-') return /\d/.test(next) ? WORD.test(before) : next !== '-' || WORD.test(before);
  if (next === '—') return letter !== '—';
  if (/^[?–—…]$/.test(letter)) return WORD.test(next) || NEVER_LAST.test(next);
  if (/^[)\]}]$/.test(letter) && /^[([{]$/.test(next)) return true;
  return WIDE.test(letter) || WIDE.test(next);
}

/** Offsets at which a word begins in scripts that write no blanks, which only a dictionary can tell. */
function hiddenWordStarts(text: string): Set<number> {
  if (!UNSPACED.test(text)) return new Set();
  const parts = [...words.segment(text)];
  const isUnspaced = (at: number) => parts[at]?.isWordLike && UNSPACED.test(parts[at].segment);
  return new Set(parts.filter((_, at) => isUnspaced(at - 1) && isUnspaced(at)).map(({ index }) => index));
}

export function segmentsOf(text: string, whiteSpace: WhiteSpace, carryCJKAfterClosingQuote: boolean): Segment[] {
  const segments: Segment[] = [];
  const letters = graphemesOf(text);
  const wordStarts = hiddenWordStarts(text);
  const breaksAt = (at: number, offset: number) =>
    wordStarts.has(offset) ||
    (mayBreak(letters[at - 1]!, letters[at]!, letters[at - 2] ?? '') &&
      !(carryCJKAfterClosingQuote && CLOSING_QUOTE.test(letters[at - 1]!)));
  const isSolid = (kind: SegmentKind) => kind === 'text' || kind === 'glue';
  let start = 0;
  for (const [at, letter] of letters.entries()) {
    const kind = kindOf(letter, whiteSpace);
    const last = segments.at(-1);
    const goesOn = isSolid(kind)
      ? last && isSolid(last.kind) && !breaksAt(at, start)
      : last?.kind === kind && kind.endsWith('space');
    if (last && goesOn) {
      last.text += letter;
      last.isWordLike ||= WORD.test(letter);
      if (kind === 'text') last.kind = kind;
    } else segments.push({ text: letter, kind, isWordLike: WORD.test(letter), start });
    start += letter.length;
  }
  return segments;
}

export function chunksOf(segments: readonly Segment[]): Chunk[] {
  const chunks: Chunk[] = [];
  let start = 0;
  for (const [at, { kind }] of segments.entries()) {
    const isBreak = kind === 'hard-break';
    if (!isBreak && at < segments.length - 1) continue;
    chunks.push({ startSegmentIndex: start, endSegmentIndex: isBreak ? at : at + 1, consumedEndSegmentIndex: at + 1 });
    start = at + 1;
  }
  return chunks;
}
