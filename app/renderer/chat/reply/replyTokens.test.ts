import { expect, test } from 'vitest';
import { linkedFile, splitTimes } from './replyTokens.ts';

test.each([
  ['It starts at 0:18.2, then 1:05.', [18.2]],
  ['Ferries leave at 6:40 am and 10:30.', []],
  ['Ratio 16:09:12 and 0:75', []],
  ['(0:04)', [4]],
])('moments of a film of 60 s in “%s”', (text, seconds) => {
  const parts = splitTimes(text, 60);
  expect(parts.flatMap((part) => ('seconds' in part ? [part.seconds] : []))).toEqual(seconds);
});

test.each([
  ['compositions/card.html', 'compositions/card.html'],
  ['/film/assets/a%20b.png', 'assets/a b.png'],
  ['./index.html:12', 'index.html'],
  ['../other/secret.txt', undefined],
  ['/etc/passwd', undefined],
  ['javascript:alert(1)', undefined],
  ['//host/x.png', undefined],
  ['https://example.com/a.png', undefined],
])('the project file behind %s', (target, file) => expect(linkedFile(target, '/film')).toBe(file));
