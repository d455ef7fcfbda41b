/*
 * Checks which typed moments are read as seconds and which give null.
 */
import { expect, test } from 'vitest';
import { filmTime, readFilmTime } from './filmTime.ts';

test.each([
  ['0:04.1', 4.1],
  ['4,5 s', 4.5],
  ['1:02:04', 3724],
  ['12', 12],
  ['.5', 0.5],
  ['', null],
  ['soon', null],
  ['1:x', null],
  ['-3', null],
])('a moment typed as "%s"', (typed, seconds) => {
  expect(readFilmTime(typed)).toBe(seconds);
  // The way back holds too: 3724 becomes "1:02:04.0", then 3724 again.
  if (seconds !== null) expect(readFilmTime(filmTime(seconds))).toBe(seconds);
});
