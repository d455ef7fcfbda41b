/*
 * Pins which marks cleanLine takes away and which it leaves as part of a name or number.
 */
import { expect, test } from 'vitest';

import { cleanLine } from './cleanWords.ts';

test.each([
  ['Make my_film_2.html 5*3 in *.css', 'Make my_film_2.html 5*3 in *.css'],
  ['---\n## **Bold:** `my_clip` is _here_', 'Bold: my_clip is here'],
  ['- item', 'item'],
  ['#5 is too small', '#5 is too small'],
  [`${'a'.repeat(78)}🎬 and more`, `${'a'.repeat(78)}…`],
])('%j as one line', (text, line) => {
  // Called without a length, so 80 holds: in the last row the cut after 79 units halves the emoji,
  // and the half must go.
  expect(cleanLine(text)).toBe(line);
});
