/** An element is cropped by an `inset` in its `clip-path`. */
import type { Size } from '@vantora/studio-contracts/units.ts';

/** Pixels of the element's own box. */
export type Insets = Record<'top' | 'right' | 'bottom' | 'left', number>;

export const NO_CROP: Insets = { top: 0, right: 0, bottom: 0, left: 0 };

/** Null for another shape, or lengths that are neither pixels nor per cent. `round` is the corners' radius as written. */
export function parseInsetClipPath(text: string, { width, height }: Size): (Insets & { round?: string }) | null {
  const [, box, round] = /^inset\(([^()]+?)(?:\s+round\s+([^()]+))?\)$/i.exec(text.trim()) ?? [];
  const lengths = box?.trim().split(/\s+/) ?? [];
  if (lengths.length === 0 || lengths.length > 4 || !lengths.every((one) => /^(?:0|-?[\d.]+(?:px|%))$/i.test(one)))
    return null;
  const [top, right = top, bottom = top, left = right] = lengths as [string, ...string[]];
  const pixels = (length: string, whole: number) =>
    Number.parseFloat(length) * (length.endsWith('%') ? whole / 100 : 1);
  return {
    top: pixels(top, height),
    right: pixels(right, width),
    bottom: pixels(bottom, height),
    left: pixels(left, width),
    ...(round && { round }),
  };
}

/** Null where nothing is cut off. */
export function insetClipPath({ top, right, bottom, left }: Insets, round?: string): string | null {
  const sides = [top, right, bottom, left];
  if (!round && sides.every((inset) => Math.abs(inset) < 0.5)) return null;
  return `inset(${sides.map((inset) => `${Math.round(inset * 100) / 100}px`).join(' ')}${round ? ` round ${round}` : ''})`;
}

/** The largest middle part of a box that has this shape. */
export function insetsForRatio({ width, height }: Size, ratio: number): Insets {
  const [across, down] = [Math.max(0, width - height * ratio) / 2, Math.max(0, height - width / ratio) / 2];
  return { top: down, right: across, bottom: down, left: across };
}
