/*
 * Checks how `turnWheel` splits one turn of the wheel between the folding row and the films.
 */
import { expect, test } from 'vitest';
import { turnWheel } from './topFold.ts';

// The row can fold 68 pixels. With 40 folded, a turn of 100 folds the last 28 and scrolls 72.
test.each([
  { why: 'the row goes first', folded: 0, scrolled: 0, delta: 40, to: { folded: 40, scrolled: 0 } },
  { why: 'the rest of a long turn scrolls', folded: 40, scrolled: 0, delta: 100, to: { folded: 68, scrolled: 72 } },
  { why: 'the films come back first', folded: 68, scrolled: 72, delta: -50, to: { folded: 68, scrolled: 22 } },
  { why: 'then the row', folded: 68, scrolled: 22, delta: -50, to: { folded: 40, scrolled: 0 } },
  { why: 'and no further', folded: 10, scrolled: 0, delta: -50, to: { folded: 0, scrolled: 0 } },
])('$why', ({ delta, folded, scrolled, to }) => expect(turnWheel({ folded, scrolled }, delta, 68)).toEqual(to));
