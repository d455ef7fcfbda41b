import type { Geometry } from './geometry.ts';
import { readInline, writeInline } from './inlineStyle.ts';

/** Each axis as pixels, beside what only the browser can work out: a share of the element's own size, a `min()`. */
export type Translate = Record<'x' | 'y', { rest: string; pixels: number }>;

/** Reads "10px 20px", "-50%" and "calc(-50% + 10px) min(1%, 4px)", the forms in which a browser tells a `translate`. */
export function readTranslate(text: string): Translate {
  const axes = [''];
  let depth = 0;
  for (const character of text === 'none' ? '' : text) {
    depth += character === '(' ? 1 : character === ')' ? -1 : 0;
    if (character === ' ' && depth === 0) axes.push('');
    else axes[axes.length - 1] += character;
  }
  const read = (axis = '') => {
    if (/^-?[\d.e-]+px$/.test(axis)) return { rest: '', pixels: Number.parseFloat(axis) };
    const [, percent, sign, pixels] = /^calc\((-?[\d.]+%) ([+-]) ([\d.]+)px\)$/.exec(axis) ?? [];
    return percent ? { rest: percent, pixels: Number(sign! + pixels!) } : { rest: axis, pixels: 0 };
  };
  return { x: read(axes[0]), y: read(axes[1]) };
}

export function translateText(translate: Translate, by: { x: number; y: number }): string {
  const written = (axis: 'x' | 'y') => {
    const { rest, pixels } = translate[axis];
    const whole = `${round(pixels + by[axis])}px`;
    return rest === '' ? whole : `calc(${rest} + ${whole})`;
  };
  return `${written('x')} ${written('y')}`;
}

/** Hundredths of a pixel are as fine as a hand can mean. */
export const round = (value: number) => Math.round(value * 100) / 100;

/** Pixels by which an element is moved to see where it goes. */
const PROBE = 100;

/**
 * Pixels of the composition that one pixel of `translate` moves the element by. Parents may be scaled, turned or mirrored,
 * so it is measured, not computed. Null where one of them is squeezed flat.
 */
export function measureMovement(element: HTMLElement, geometry: Geometry, translate: Translate): DOMMatrix | null {
  const before = readInline(element, ['translate', 'transition', 'display']);
  // An inline box does not move by `translate`.
  if (getComputedStyle(element).display === 'inline') writeInline(element, [['display', 'inline-block']]);
  const middle = (x: number, y: number) => {
    writeInline(element, [
      ['translate', translateText(translate, { x, y })],
      ['transition', 'none'],
    ]);
    return geometry.middleOf(element);
  };
  const [from, ...probes] = [middle(0, 0), middle(PROBE, 0), middle(0, PROBE)];
  writeInline(element, before);
  const matrix = new DOMMatrix([...probes.flatMap(({ x, y }) => [(x - from.x) / PROBE, (y - from.y) / PROBE]), 0, 0]);
  return Math.abs(matrix.a * matrix.d - matrix.b * matrix.c) > 1e-6 ? matrix : null;
}
