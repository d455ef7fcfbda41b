/*
 * Checks that typed volume text is turned into a gain or null, that a percent field reads a bare
 * number differently, and which words the carve summary shows for each state. The cases are
 * tables, so a new spelling or state is one more row.
 */
import { expect, test } from 'vitest';
import { carveSummary } from './carveSummary.ts';
import { parseVolumeText, percentForm } from './volumeText.ts';

test.each([
  ['50%', 0.5],
  ['x2', 2],
  ['2×', 2],
  ['−6 dB', 0.501],
  ['-6', 0.501],
  ['  Mute ', 0],
  ['-inf', 0],
  ['40 dB', 4],
  ['loud', null],
  ['', null],
])('"%s" is the level %s', (typed, gain) => {
  const read = parseVolumeText(typed);
  // Three digits allow for rounding: -6 dB is 10 ** (-6 / 20), about 0.50119, against the 0.501 of
  // the table.
  if (gain === null) expect(read).toBeNull();
  else expect(read).toBeCloseTo(gain, 3);
});

test('a number that is typed over a percentage is one, and a negative one is decibels', () => {
  // A bare "50" gets a percent sign before parsing; "-6" does not match that pattern and stays
  // decibels.
  expect(percentForm.read('50')).toBe(50);
  expect(percentForm.read('-6')).toBeCloseTo(50.1, 1);
});

test.each([
  [false, true, [], [], 'off'],
  [true, true, [], [], 'analysing…'],
  [true, false, ['ana', 'ben'], [], 'no analysis yet'],
  [true, false, [], [], 'pick a voice'],
  [true, false, ['ana'], ['peaking', 'gain'], '1 band + level'],
  [true, false, ['ana', 'ben'], ['peaking', 'peaking'], '2 bands + 2 voices'],
] as const)('room that is made (%s, analysing %s, for %j by %j) reads "%s"', (enabled, busy, sources, types, words) => {
  const nodes = types.map((type) => ({ type }));
  expect(carveSummary(nodes, { enabled, sources: [...sources] }, busy)).toBe(words);
});
