/*
 * Checks the front-first order of nested layers: each row is written as a short word, and the
 * names that orderLayers gives back are compared with the case's list.
 */
import { expect, test } from 'vitest';
import { orderLayers } from './orderLayers.ts';

/** "card0" is the layer "card" with the level 0; each blank before it puts it one deeper. */
const rowsOf = (words: string[]) =>
  words.map((word) => {
    // " x9" gives depth 1, name x and level 9. A word of another shape matches nothing, and the
    // destructuring throws.
    const [, blanks, name, zIndex] = /^( *)([a-z]+)(\d+)$/.exec(word)!;
    return { depth: blanks!.length, name, zIndex: Number(zIndex) };
  });

test.each([
  { why: 'the higher level is in front', rows: ['a2', 'b5'], order: 'b a' },
  { why: 'of equal ones the later is', rows: ['a0', 'b0', 'c0'], order: 'c b a' },
  { why: 'what lies in a layer goes with it', rows: ['a0', ' x0', ' y0', 'b0', ' z0'], order: 'b z a y x' },
  { why: 'a level counts among siblings alone', rows: ['a0', ' x9', 'b1'], order: 'b a x' },
  { why: 'a list that begins inside something stays', rows: [' x0', 'a0', 'b9'], order: 'x a b' },
])('$why', ({ order, rows }) => {
  expect(orderLayers(rowsOf(rows)).map(({ name }) => name)).toEqual(order.split(' '));
});
