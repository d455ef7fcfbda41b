/*
 * Checks that a capture is repeated up to four times for a changed file, but returned after one
 * look for an unreadable one.
 */
import { expect, test } from 'vitest';
import type { Capture } from '../records.ts';
import { captureSaved } from './captureWait.ts';

test.each([
  ['changed', 4],
  ['unreadable', 1],
] as const)('a folder with a file that is %s is looked at %i times', async (problem, most) => {
  let looks = 0;
  const refused: Capture = { at: 'problems', problems: [{ path: 'index.html', problem }] };
  expect(await captureSaved(async () => (looks++, refused))).toBe(refused);
  expect(looks).toBe(most);
});
