/*
 * Runs `zOrderStep` on small families written as words in page order, where `m` is the one that is
 * moved. An expected result names the sibling that is passed and then the new z-indexes; null
 * means that there was nothing to pass.
 */
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import { expect, test } from 'vitest';
import { zOrderStep, type ZOrderAction } from './zOrder.ts';

/** A name, its z-index, `~` where it does not meet the moved one, `_` where it is not positioned. */
const familyOf = (words: string) =>
  words.split(' ').map((word) => {
    // “a1~” gives the name a, z-index 1, not met, but positioned.
    const [, name, zIndex, marks] = /^([a-z]+)(-?\d+)([~_]*)$/.exec(word)!;
    return {
      handle: name as Handle,
      zIndex: Number(zIndex),
      isMet: !marks!.includes('~'),
      isLoose: !marks!.includes('_'),
    };
  });

// In the first row `m` needs at least 1 to pass `a` and at most 0 to stay under `b`, so all three
// are numbered anew.
test.each<[string, ZOrderAction, string, string | null]>([
  ['without room the others get numbers too', 'bring-forward', 'm0 a0 b0', 'a: a0 m1 b2'],
  ['there is room over the next', 'bring-forward', 'm0 a0 b4', 'a: m1'],
  ['the same level will do behind it in the page', 'bring-forward', 'a3 m0 b9', 'a: m3'],
  ['what it does not meet is no step', 'bring-forward', 'm0 a1~ b2', 'b: m3'],
  ['all of them', 'bring-to-front', 'm0 a1 b2', 'b: m3'],
  ['nothing in front', 'bring-forward', 'a0 m1', null],
  ['back, with room', 'send-backward', 'a1 b5 m5', 'b: m4'],
  ['back, without', 'send-backward', 'a0 b0 m0', 'b: a0 m1 b2'],
  ['behind all', 'send-to-back', 'a0 b1 m2', 'a: m0 a1 b2'],
  ['what is not positioned lies beneath zero', 'send-backward', 'a0_ m0', 'a: below'],
])('%s', (_, action, family, expected) => {
  const step = zOrderStep(familyOf(family), 'm' as Handle, action);
  const levels = step?.levels ? [...step.levels].map((entry) => entry.join('')).join(' ') : 'below';
  expect(step && `${step.crossed}: ${levels}`).toBe(expected);
});
