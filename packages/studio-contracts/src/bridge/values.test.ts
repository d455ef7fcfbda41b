/*
 * Sends values through `encodeValue` and straight back through `decodeValue`, and expects them to
 * survive where plain JSON would lose them or where they resemble the codec's own marked arrays.
 * Two further tests cover a frame at an unaligned offset, and errors and functions.
 */
import { expect, test } from 'vitest';

import { decodeValue, encodeValue } from './values.ts';

const crossed = (value: unknown) => decodeValue(encodeValue(value));

test.each([
  { what: 'odd numbers', value: [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, -0, 0, 2n ** 70n] },
  { what: 'nothing in all its forms', value: { a: undefined, b: null, c: [undefined, null], d: '' } },
  {
    what: 'arrays that look like a marked value',
    value: [['$', 'undefined'], ['$'], ['$', new Date(5)], { $: ['$'] }],
  },
  { what: 'dates, also unreadable ones', value: [new Date(0), new Date(Number.NaN)] },
  {
    what: 'maps and sets of special values',
    value: new Map<unknown, unknown>([
      [1n, new Set([undefined])],
      ['k', new Map()],
    ]),
  },
  { what: 'a key that means the prototype', value: JSON.parse('{"__proto__": {"admin": true, "at": [1]}, "x": 1}') },
  {
    what: 'bytes of every width after an odd length',
    value: [
      new Uint8Array([1, 2, 3]),
      new Float64Array([0.1]),
      new BigInt64Array([-1n]),
      new Uint16Array([7]).buffer,
      new Uint8Array(),
    ],
  },
])('$what come back the same', ({ value }) => {
  // Strict, since `toEqual` would also accept a record whose undefined field was dropped.
  expect(crossed(value)).toStrictEqual(value);
});

test('a frame that arrives at an odd place in memory keeps its numbers', () => {
  const frame = encodeValue({ samples: new Float32Array([1.5, -2]) });
  const shifted = new Uint8Array(frame.length + 3);
  // From offset 3, `decodeValue` copies the frame first; read in place, the samples would begin at
  // byte 51, no multiple of 4, and `Float32Array` would throw.
  shifted.set(frame, 3);
  expect(decodeValue(shifted.subarray(3))).toEqual({ samples: new Float32Array([1.5, -2]) });
});

test('a refusal keeps its name and words; a function does not cross', () => {
  const refusal = Object.assign(new Error('The folder is full.'), { name: 'Refusal' });
  // Only name and message travel, so the rest of the error is not compared.
  expect(crossed(refusal)).toMatchObject({ name: 'Refusal', message: 'The folder is full.' });
  expect(() => encodeValue({ run() {} })).toThrow('cannot cross');
});
