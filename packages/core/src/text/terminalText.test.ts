/*
 * Runs one text full of control characters through both cleanings: the one that keeps lines and
 * the one that flattens nested records.
 */
import { expect, test } from 'vitest';
import { terminalLines, terminalTextDeep } from './terminalText.ts';

const forged = 'Größe\u001B[2K\r\u009B\u202E\r\n\tGate: pass.';

test('orders to the terminal go; only a text of several lines may begin another', () => {
  // The CRLF pair leaves no mark, because it turns into a line feed before lone returns are
  // replaced.
  expect(terminalLines(forged)).toBe('Größe\uFFFD[2K\uFFFD\uFFFD\uFFFD\n\tGate: pass.');
  expect(terminalTextDeep({ files: [{ path: forged, bytes: 1, hash: null }] })).toEqual({
    files: [{ path: 'Größe\uFFFD[2K\uFFFD\uFFFD\uFFFD Gate: pass.', bytes: 1, hash: null }],
  });
});
