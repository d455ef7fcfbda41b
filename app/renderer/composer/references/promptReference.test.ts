/*
 * Checks how tokens are found in a text and put into words, and that whatever fails to parse or to
 * pass its kind's check counts as no reference but stays readable as text.
 */
import { expect, test } from 'vitest';
import { plainWords, referencesIn, withoutMarks, writePillToken } from './promptReference.ts';
import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';

const boat: PromptReference = { t: 'file', path: 'assets/boat.webp', name: 'boat.webp', kind: 'image' };
const [file, range] = [boat, { t: 'film', id: 'f', name: 'Ferry', from: 3 } as const].map(writePillToken);

// Here `found` counts distinct things, not tokens: the boat named twice has one key, its path, and
// gives 1.
test.each([
  { why: 'a token among words', text: `put ${file} first`, words: 'put @boat.webp first', found: 1 },
  { why: 'the same file named twice', text: `${file} and ${file}`, words: '@boat.webp and @boat.webp', found: 1 },
  { why: 'a range without an end', text: `like ${range}`, words: 'like “Ferry” from 3s', found: 1 },
  { why: 'a token that came from outside', text: withoutMarks(`see ${file}`), words: /"path"/, found: 0 },
  { why: 'a kind that this version does not know', text: '\u{E000}{"t":"dance"}\u{E001}', words: /dance/, found: 0 },
  { why: 'a broken token', text: '\u{E000}{"t":"file"\u{E001}', words: /file/, found: 0 },
  {
    why: 'a field of the wrong type',
    text: '\u{E000}{"t":"project","path":7,"name":"x"}\u{E001}',
    words: /7/,
    found: 0,
  },
])('$why', ({ found, text, words }) => {
  expect(referencesIn(text)).toHaveLength(found);
  // A string must match the whole result; a pattern only shows that the raw JSON is still there
  // once its marks are gone.
  if (typeof words === 'string') expect(plainWords(text)).toBe(words);
  else expect(plainWords(text)).toMatch(words);
});
