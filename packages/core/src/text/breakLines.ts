/** Breaks a text into lines where a browser would, without laying it out. */

/** Width of a text in one line. */
export type MeasureText = (text: string) => number;

interface Piece {
  text: string;
  /** What is between this piece and the next: a blank takes room only inside a line, a hyphen only at its end. */
  after: 'nothing' | 'blank' | 'hyphen' | 'line-end';
}

const SOFT_HYPHEN = '\u00AD';
const ZERO_WIDTH_SPACE = '\u200B';
const GLUE = /^[\u00A0\u202F\u2060\uFEFF]$/;
/** Written without blanks between words; pictures among them. */
const WIDE =
  /^[\p{Extended_Pictographic}\u3000-\u30FF\u3400-\u4DBF\u4E00-\u9FFF\uAC00-\uD7AF\uF900-\uFAFF\uFF00-\uFFEF\u{20000}-\u{2FA1F}\u{30000}-\u{33479}]/u;
/** Closing marks and small letters do not begin a line, opening marks do not end one. */
const NEVER_FIRST =
  /^[\p{Pe}\p{Pf}!%),.:;?\]}¢°’”‰′″℃、。々〻゛゜ゝゞ・ーヽヾぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ！％，．：；？｡｣､･]/u;
const NEVER_LAST = /[\p{Ps}\p{Pi}$(£¥[{‘“＄（［｛￥]$/u;
const WORD = /[\p{L}\p{M}\p{N}]/u;

const graphemes = new Intl.Segmenter(undefined, { granularity: 'grapheme' });
const graphemesOf = (text: string) => Array.from(graphemes.segment(text), ({ segment }) => segment);

/** A word that is wider than a line is broken between its letters. Line ends in the text are kept. */
export function breakLines(text: string, width: number, measure: MeasureText): string[] {
  const lines: string[] = [];
  let line = '';
  let gap: Piece['after'] = 'nothing';
  const end = () => {
    lines.push(gap === 'hyphen' ? `${line}-` : line);
    line = '';
    gap = 'nothing';
  };
  // Sums of rounded widths may pass the whole by a hair.
  const fits = (words: string) => measure(words) <= width + 0.005;

  for (const { text: piece, after } of piecesOf(text)) {
    const joined = line + (gap === 'blank' ? ' ' : '') + piece;
    if (line === '' || fits(after === 'hyphen' ? `${joined}-` : joined)) line = line === '' ? piece : joined;
    else {
      end();
      line = piece;
    }
    while (!fits(line)) {
      const head = longestHead(line, fits);
      if (head === line) break;
      lines.push(head);
      line = line.slice(head.length);
    }
    gap = after;
    if (after === 'line-end') end();
  }
  if (line !== '' || lines.length === 0) end();
  return lines;
}

/** Whether every word has room in a line of its own. */
export function wordsFit(text: string, width: number, measure: MeasureText): boolean {
  return piecesOf(text).every((piece) => measure(piece.text) <= width);
}

function longestHead(word: string, fits: (text: string) => boolean): string {
  const letters = graphemesOf(word);
  let count = 1; // at least one, however narrow the line is
  while (count < letters.length && fits(letters.slice(0, count + 1).join(''))) count++;
  return letters.slice(0, count).join('');
}

function piecesOf(text: string): Piece[] {
  const pieces: Piece[] = [];
  let piece = '';
  const cut = (after: Piece['after']) => {
    if (piece !== '' || after === 'line-end') pieces.push({ text: piece, after });
    piece = '';
  };
  const letters = graphemesOf(text.replaceAll(/\r\n?/g, '\n'));
  for (const [index, letter] of letters.entries()) {
    if (letter === '\n') cut('line-end');
    else if (letter === ' ' || letter === '\t') cut('blank');
    else if (letter === ZERO_WIDTH_SPACE) cut('nothing');
    else if (letter === SOFT_HYPHEN) cut('hyphen');
    else {
      piece += letter;
      if (mayBreak(letters[index - 1], letter, letters[index + 1])) cut('nothing');
    }
  }
  cut('nothing');
  return pieces;
}

function mayBreak(before: string | undefined, letter: string, next: string | undefined): boolean {
  if (next === undefined || /^[\s\u200B\u00AD]$/.test(next) || GLUE.test(letter) || GLUE.test(next)) return false;
  if (letter === '-') return before !== undefined && WORD.test(before) && WORD.test(next);
  if (!WIDE.test(letter) && !WIDE.test(next)) return false;
  return !NEVER_FIRST.test(next) && !NEVER_LAST.test(letter);
}
