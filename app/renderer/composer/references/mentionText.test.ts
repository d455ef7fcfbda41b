/*
 * Checks the one line that mentionText makes: pills turn into names, a moment into its role,
 * blanks shrink, and a broken token beside mere punctuation leaves nothing.
 */
import { expect, test } from 'vitest';
import { mentionText } from './mentionText.ts';
import { writePillToken } from './promptReference.ts';

test.each([
  [`Use  ${writePillToken({ t: 'file', path: 'a/b.png', name: 'b.png', kind: 'image' })}\nhere`, 'Use @b.png here'],
  [writePillToken({ t: 'ability', id: 'storyboard', name: 'Storyboard' }), '#Storyboard'],
  [`${writePillToken({ t: 'moment', id: 'm', name: 'Dawn', role: 'opening' })}!`, 'opening!'],
  ['\u{E000}broken\u{E001} …', ''],
])('a request in one line: %#', (prompt, line) => expect(mentionText(prompt)).toBe(line));
