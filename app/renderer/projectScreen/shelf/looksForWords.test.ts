/*
 * Checks which caption looks stay on offer for the words that are said, and the note about the
 * hidden ones.
 */
import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { expect, test } from 'vitest';
import { looksForWords, rareLettersIn } from './looksForWords.ts';

const look = (id: string, characters?: string) => ({ id, own: { characters } }) as CaptionLook;
const latin = 'U+0000-024F';
const looks = [look('poster', latin), look('neon', `${latin},U+0400-045F`), look('a-website')];

// 'ï' is U+00EF, not above 0xff, so English has no rare letters. For 'мир', `poster` lacks them
// but is kept as the current look, so nothing is hidden or noted.
test.each([
  { why: 'English', words: ['naïve', 'words'], shown: 3, note: undefined },
  {
    why: 'Russian',
    words: ['Привет,', 'world'],
    shown: 2,
    note: '1 style is hidden. Its font has no letters for “Привет”.',
  },
  { why: 'Russian in a look without its letters', words: ['мир'], current: 'poster', shown: 3, note: undefined },
])('looks for $why', ({ current, note, shown, words }) => {
  const found = looksForWords(looks, rareLettersIn(words), [current]);
  expect([found.shown.length, found.note]).toEqual([shown, note]);
});

test('where no look has the letters, all of them stay', () => {
  // The slice drops `a-website`, which names no characters and so never counts as lacking.
  const found = looksForWords(looks.slice(0, 2), rareLettersIn(['नमस्ते']), []);
  expect(found.shown).toHaveLength(2);
  expect(found.note).toContain('“नमस्ते”');
});
