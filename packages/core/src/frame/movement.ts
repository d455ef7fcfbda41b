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

/** Parents may be scaled, turned or mirrored, so the way is measured, not computed. */
export function measureMovement(element: HTMLElement, geometry: Geometry, translate: Translate): DOMMatrix {
  const before = readInline(element, ['translate', 'transition']);
  const middle = (x: number, y: number) => {
    writeInline(element, [
      ['translate', translateText(translate, { x, y })],
      ['transition', 'none'],
    ]);
    const box = geometry.boxOf(element);
    return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  };
  const [from, right, down] = [middle(0, 0), middle(100, 0), middle(0, 100)];
  writeInline(element, before);
  const matrix = new DOMMatrix([
    (right.x - from.x) / 100, (right.y - from.y) / 100, (down.x - from.x) / 100, (down.y - from.y) / 100, 0, 0,
  ]); // prettier-ignore
  // An inline box does not move by `translate`, nor one that is squeezed flat.
  return Math.abs(matrix.a * matrix.d - matrix.b * matrix.c) > 1e-6 ? matrix : new DOMMatrix();
}
