/*
 * Checks that refused lines leave nothing behind, and that of plain ones the latest stay,
 * shortened.
 */
import { expect, test } from 'vitest';

import { signInLines } from './signInLines.ts';

test('a report holds plain words of a sign-in, and nothing that could lead to the person', () => {
  const hidden = [
    'Open https://sign.test/a',
    'see WWW.sign.test',
    'sign.test/device',
    'as ada@example.com',
    'abcdefghijkl',
    'Enter ABCD-EFGH now',
    'Enter a1b2c3',
    'port=8080',
    'State : open',
    ' ',
  ];
  expect(signInLines(hidden)).toBe('');
  // Only three lines survive, so 'first' drops out; the 199 trimmed characters of the last are cut
  // to 160.
  const plain = ['first', 'The browser did not open.', 'Try again later', 'x '.repeat(100)];
  expect(signInLines([...plain, ...hidden])).toBe(
    ['The browser did not open.', 'Try again later', 'x '.repeat(80)].join('\n'),
  );
});
