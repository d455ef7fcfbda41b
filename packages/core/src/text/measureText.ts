/** Widths of texts as the browser at hand lays them out. */
import { graphemesOf } from './segments.ts';

/** Width of a text in one line. */
export type MeasureText = (text: string) => number;

export interface EngineProfile {
  /** Sums of rounded widths may pass the whole by this much. */
  lineFitEpsilon: number;
  carryCJKAfterClosingQuote: boolean;
  preferPrefixWidthsForBreakableRuns: boolean;
  preferEarlySoftHyphenBreak: boolean;
}

export function engineProfileOf(browser: { userAgent?: string; vendor?: string } = {}): EngineProfile {
  const { userAgent = '', vendor } = browser;
  const isSafari =
    vendor === 'Apple Computer, Inc.' &&
    userAgent.includes('Safari/') &&
    !/(?:Chrome|Chromium|CriOS|FxiOS|EdgiOS)\//.test(userAgent);
  return {
    lineFitEpsilon: isSafari ? 1 / 64 : 0.005,
    carryCJKAfterClosingQuote: /(?:Chrome|Chromium|CriOS|Edg)\//.test(userAgent),
    preferPrefixWidthsForBreakableRuns: isSafari,
    preferEarlySoftHyphenBreak: isSafari,
  };
}

/** Measuring every beginning of a word takes the square of its length. */
const LONGEST_FOR_PREFIXES = 96;

/** How far each letter of a word takes the line on; null for a word that cannot be broken. */
export function graphemeAdvances(
  word: string,
  measure: MeasureText,
  mode: 'sum-graphemes' | 'pair-context' | 'prefixes',
) {
  const letters = graphemesOf(word);
  if (letters.length < 2) return null;
  if (mode === 'sum-graphemes') return letters.map(measure);
  const byPairs = mode === 'pair-context' || letters.length > LONGEST_FOR_PREFIXES;
  return letters.map((letter, at) => {
    const before = letters.slice(byPairs ? Math.max(0, at - 1) : 0, at).join('');
    return measure(before + letter) - (before === '' ? 0 : measure(before));
  });
}

const SMILE = '\u{1F600}';
const EMOJI = /\p{Emoji_Presentation}|\uFE0F/u;

/** In a page. `font` is written as in a style sheet, its size in pixels. */
export function measureWithCanvas(page: Document, font: string): MeasureText {
  const context = page.createElement('canvas').getContext('2d')!;
  context.font = font;
  const widths = new Map<string, number>();
  let excess: number | undefined;

  /** On some systems a canvas takes emoji for wider than a page draws them. */
  const emojiExcess = () => {
    const drawn = context.measureText(SMILE).width;
    if (drawn <= Number(/([\d.]+)px/.exec(font)?.[1]) + 0.5 || !page.body) return 0;
    const sample = Object.assign(page.createElement('span'), { textContent: SMILE });
    Object.assign(sample.style, { font, position: 'absolute', display: 'inline-block', visibility: 'hidden' });
    page.body.append(sample);
    const { width } = sample.getBoundingClientRect();
    sample.remove();
    return drawn - width > 0.5 ? drawn - width : 0;
  };
  return (text) => {
    let width = widths.get(text);
    if (width !== undefined) return width;
    const emoji = EMOJI.test(text) ? graphemesOf(text).filter((letter) => EMOJI.test(letter)).length : 0;
    width = context.measureText(text).width - (emoji === 0 ? 0 : emoji * (excess ??= emojiExcess()));
    widths.set(text, width);
    return width;
  };
}
