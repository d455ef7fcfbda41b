import { breakLines, prepareText } from './breakLines.ts';

export interface TextBox {
  /** Pixels. */
  width: number;
  height: number;
  /** As a multiple of the font size. */
  lineHeight?: number;
  smallest?: number;
  largest?: number;
}

const PRECISION = 0.25;

/**
 * The largest font size at which a text fits its box without a broken word; the smallest where none does. `measure`
 * answers widths at a font size, such as `measureWithCanvas` does.
 */
export function fitTextFontSize(
  text: string,
  { width, height, lineHeight = 1.2, smallest = 8, largest = 400 }: TextBox,
  measure: (text: string, fontSize: number) => number,
): number {
  const fits = (fontSize: number) => {
    const prepared = prepareText(text, (part) => measure(part, fontSize), { preserveHardBreaks: true });
    if (prepared.segments.some((segment) => segment.kind === 'text' && segment.width > width)) return false;
    return breakLines(prepared, width).length * fontSize * lineHeight <= height;
  };
  if (fits(largest)) return largest;
  let [low, high] = [smallest, largest];
  while (high - low > PRECISION) {
    const middle = (low + high) / 2;
    if (fits(middle)) low = middle;
    else high = middle;
  }
  return low;
}
