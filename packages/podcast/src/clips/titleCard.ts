/*
 * Works out the line breaks, letter size and height of a title for a given frame. The style's
 * measures are scaled to the frame height; then a plain title stays one string with an estimated
 * row count, while other styles try several line counts and keep the largest lettering.
 */
import { clipTitleStyleOf } from '@vantora/studio-contracts/podcast/clipTitles.data.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

/** Sizes in the table are those of a picture so high. */
const referenceHeight = 1920;

export interface FittedTitle {
  lines: string[];
  /** Pixels. */
  size: number;
  height: number;
}

/** Sets a title as large as its room allows. `room`: how high it may become. */
export function fitTitle(title: string, styleId: string | undefined, frame: Size, room: number): FittedTitle {
  const { em, extra, lineHeight, max, min, pad, ...style } = clipTitleStyleOf(styleId);
  const scale = frame.height / referenceHeight;
  const width = frame.width - 2 * pad * scale;
  const text = 'caps' in style && style.caps ? title.toUpperCase() : title;
  if (styleId === undefined || styleId === 'plain') {
    // The text is left to wrap by itself, so rows are estimated: 30 letters at em 0.5 and size 80
    // need 1200 pixels, which is two rows in a width of 900.
    const size = Math.round(max * scale);
    const rows = Math.ceil((Array.from(text).length * em * size) / width);
    return { lines: [text], size, height: rows * size * lineHeight };
  }
  const words = text.split(/\s+/).filter(Boolean);
  const tries = [2, 3, 4]
    .filter((count) => count <= Math.max(2, words.length))
    .map((count) => {
      const lines = balanced(words, Math.min(count, words.length));
      const letters = Math.max(1, ...lines.map((line) => Array.from(line).length));
      // The style's maximum, the longest line and the room each set a limit, and the tightest one
      // counts.
      const size = Math.min(max * scale, width / (letters * em), (room - extra * scale) / (lines.length * lineHeight));
      return { lines, size };
    });
  const largest = Math.max(...tries.map(({ size }) => size));
  // Tries run from few lines to many, so a gain of half a pixel or less does not buy another line.
  const best = tries.find(({ size }) => size >= largest - 0.5)!;
  const size = Math.round(Math.max(best.size, min * scale));
  return { lines: best.lines, size, height: best.lines.length * size * lineHeight + extra * scale };
}

/** So many lines that the longest is as short as can be. */
function balanced(words: readonly string[], count: number): string[] {
  if (count <= 1) return [words.join(' ')];
  let best: string[] = [];
  // Enough words are held back for every later line to get one. “one two three four” in two lines
  // breaks after “two”, where the longest line has 10 letters against 14 or 13 elsewhere.
  for (let first = 1; first <= words.length - count + 1; first += 1) {
    const lines = [words.slice(0, first).join(' '), ...balanced(words.slice(first), count - 1)];
    const longest = (all: readonly string[]) => Math.max(...all.map((line) => line.length));
    if (!best.length || longest(lines) < longest(best)) best = lines;
  }
  return best;
}
