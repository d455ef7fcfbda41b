import type { Size } from '@vantora/studio-contracts/units.ts';

export const esc = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');

interface Fit extends Size {
  max: number;
  lineHeight: number;
  /** Width of an average letter, as a part of the font's size. */
  glyph: number;
  /** Pixels between letters. */
  tracking?: number;
}

const smallest = 20;

/** The largest size at which a text wraps into its box, in pixels. */
export function fitSize(text: string, { glyph, height, lineHeight, max, tracking = 0, width }: Fit): number {
  const words = text.split(/\s+/).filter(Boolean);
  const fits = (size: number) => {
    const letter = size * glyph + tracking;
    let lines = 1;
    let used = 0;
    for (const { length } of words) {
      if (length * letter > width) return false;
      const wider = used === 0 ? length * letter : used + (length + 1) * letter;
      if (wider > width) lines += 1;
      used = wider > width ? length * letter : wider;
    }
    return lines * size * lineHeight <= height;
  };
  for (let size = max; size > smallest; size -= 1) if (fits(size)) return size;
  return smallest;
}

/** What a headline ends on: its last two or three words, and the mark behind them. */
export function lastPhrase(caption: string): { lead: string; mark: string; tail: string } {
  const [, text = '', tail = ''] = /^(.*?)([!?.…]*)$/su.exec(caption.trim()) ?? [];
  const words = text.split(/\s+/).filter(Boolean);
  const count = words.length < 3 ? 1 : words.length < 8 ? 2 : 3;
  return { lead: words.slice(0, -count).join(' '), mark: words.slice(-count).join(' '), tail };
}

/**
 * The caption with the channel's name marked. A drawn sign ends the sentence in place of its "!"; the last word never stands
 * alone with it.
 */
export function namedCaption(
  caption: string,
  { endMark, name }: { endMark: string; name?: string | undefined },
): string {
  const text = caption.trim().replace(/[!.…]+$/u, '');
  const plain = (word: string) => word.toLowerCase().replaceAll(/[^\p{L}\p{N}_]/gu, '');
  const isName = (word: string) => name !== undefined && plain(word) === plain(name);
  const words = text.split(/\s+/).filter(Boolean);
  const written = words.map((word) => (isName(word) ? `<span class="so-name">${esc(word)}</span>` : esc(word)));
  const endsInWord = /[\p{L}\p{N}][^\s?]*$/u.test(text);
  const last = endsInWord ? written.pop()! + endMark : written.splice(-2).join(' ');
  return [...written, `<span class="kept">${last}</span>`].join(' ');
}
