/*
 * Checks how a name is split when it begins like another, and which name is picked as its closest
 * match. The table runs `splitSharedName` with its default limits of 12 shared characters and a
 * tail of 16, so each expected value depends on both.
 */
import { expect, test } from 'vitest';
import { likestNames, splitSharedName } from './sharedName.ts';

// In the fourth case the names part at 15, the start of a word, so the 26 characters left shrink
// to 8, the ellipsis and 7. In the fifth they part at 32, too far into the word that starts at 8:
// the cut moves to 32 + 2 - 16 = 18, inside the word, so that the `1` still shows.
test.each([
  { why: 'names that differ early', name: 'wide shot.mov', beside: 'tight shot.mov', split: null },
  { why: 'the beginning of another name', name: 'interview anna', beside: 'interview anna 2', split: null },
  {
    why: 'a short end stays whole',
    name: 'interview with anna.mov',
    beside: 'interview with ben.mov',
    split: { head: 'interview with ', tail: 'anna.mov' },
  },
  {
    why: 'a long end loses its middle',
    name: 'interview with anna on the first boat.mov',
    beside: 'interview with ben on the first boat.mov',
    split: { head: 'interview with ', tail: 'anna on …oat.mov' },
  },
  {
    why: 'a difference late in a long word is seen',
    name: 'harbour_aaaaaaaaaaaaaaaaaaaaaaaa1bbbbbbbb.mov',
    beside: 'harbour_aaaaaaaaaaaaaaaaaaaaaaaa2bbbbbbbb.mov',
    split: { head: 'harbour_aaaaaaaaaa', tail: 'aaaaaaaaaaaaaa1…' },
  },
  {
    why: 'a whole word goes before the end',
    name: 'take-aaaaaaaaaaX-and-much-more.mov',
    beside: 'take-aaaaaaaaaaY-and-much-more.mov',
    split: { head: 'take-', tail: 'aaaaaaaaaaX….mov' },
  },
])('$why', ({ beside, name, split }) => {
  expect(splitSharedName(name, beside)).toEqual(split);
});

test('each name stands beside the one that is most like it', () => {
  // Sorted, this is `boat a`, `boat abc`, `boat b`, `sea`. `boat abc` shares 6 characters with the
  // name before it and 5 with the one after, so it gets `boat a`.
  const likest = likestNames(['boat b', 'sea', 'boat a', 'boat abc']);
  expect([likest.get('boat b'), likest.get('boat a'), likest.get('boat abc')]).toEqual([
    'boat abc',
    'boat abc',
    'boat a',
  ]);
});
