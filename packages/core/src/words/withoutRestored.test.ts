/*
 * Checks what remains of one cut of nine seconds after 2 to 4 has been put back in take `a`.
 */
import { expect, test } from 'vitest';
import { withoutRestored } from './withoutRestored.ts';

// An untouched cut keeps its 9 seconds, a divided one gets null. The end at 2.01 is just within
// the tolerance of a hundredth.
test.each([
  { why: 'a cut that only touches the stretch stays', from: 0, to: 2.01, takes: 'a', left: ['a 0-2.01 9'] },
  { why: 'one of other takes stays', from: 2, to: 4, takes: 'b', left: ['b 2-4 9'] },
  { why: 'one inside it goes', from: 2.5, to: 4, takes: 'a', left: [] },
  { why: 'a wider one keeps its sides', from: 1, to: 5, takes: 'ab', left: ['b 1-5 null', 'a 1-2 null', 'a 4-5 null'] },
])('$why', ({ from, to, takes, left }) => {
  const named = takes.split('').map((id) => `index.html#${id}`);
  const cut = { src: 'talk.mp4', from, to, takes: named, gone: [], layers: [], seconds: 9 };
  const after = withoutRestored([cut], { src: 'talk.mp4', from: 2, to: 4 }, new Set('a'));
  // The slice drops the 11 characters of "index.html#".
  expect(after.map((one) => `${one.takes.join().slice(11)} ${one.from}-${one.to} ${one.seconds}`)).toEqual(left);
});
