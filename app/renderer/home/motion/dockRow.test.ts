/*
 * Checks the sizes and shifts that `dockSwells` gives a row of three, with and without a pointer.
 */
import { expect, test } from 'vitest';
import { dockSwells } from './dockRow.ts';

const items = [50, 150, 250].map((centre) => ({ centre, width: 120 }));

test('items make room for the one under the pointer, and stand still without one', () => {
  expect(dockSwells(items, null)).toEqual(items.map(() => ({ scale: '1.000', shift: '0.0px' })));
  // Neighbours 100 px away get a quarter of the swell, 0.03. The growths are 3.6, 14.4 and 3.6 px,
  // so the first item moves by half of the 18 px to its right.
  expect(dockSwells(items, 150)).toEqual([
    { scale: '1.030', shift: '-9.0px' },
    { scale: '1.120', shift: '0.0px' },
    { scale: '1.030', shift: '9.0px' },
  ]);
});
