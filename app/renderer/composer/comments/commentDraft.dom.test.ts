/*
 * Checks how withThings merges marked things by selector, moving from `element` to `around` at the
 * second one.
 */
import { expect, test } from 'vitest';
import { withThings } from './commentDraft.ts';

const thing = (selector: string, label = selector) => ({ label, selector });
const begun = { id: 'one', time: 2, words: '', strokes: [] };

test('a drawing is about all that its loops were drawn around, each thing once', () => {
  const first = withThings(begun, [thing('#a')]);
  expect(first).toEqual({ ...begun, element: thing('#a') });
  expect(withThings(first, [thing('#a', 'Anna')])).toEqual({ ...begun, element: thing('#a', 'Anna') });
  const both = withThings(first, [thing('#b')]);
  expect(both).toEqual({ ...begun, around: [thing('#a'), thing('#b')] });
  // Anna replaces the old label but keeps first place, because a Map holds a key's original
  // position.
  expect(withThings(both, [thing('#a', 'Anna'), thing('#c')]).around).toEqual([
    thing('#a', 'Anna'),
    thing('#b'),
    thing('#c'),
  ]);
});
