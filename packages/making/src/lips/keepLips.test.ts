/*
 * Checks when a lip pass counts as better and when a second try should be stronger. The mouths are
 * sine waves, whose width and delay stand for how far and how late a mouth moves.
 */
import { expect, test } from 'vitest';
import { areBetter, betterGain, correlation } from './keepLips.ts';

/**
 * `late` shifts the wave by frames: against an unshifted one, 2 frames correlate near 0.54 and 3
 * near 0.07.
 */
const mouth = (wide: number, late = 0, count = 60) =>
  Array.from({ length: count }, (_, at) => 0.2 + wide * Math.sin((at - late) / 2));

// Over 60 frames `diff` may reach 0.12 × 60 = 7.2, so 50 fails; sharpness 5 is under 0.8 × 10.
test.each([
  { why: 'in time with the filmed mouth', output: mouth(0.1), better: true },
  { why: 'as good as before', output: mouth(0.1, 2), better: true },
  { why: 'worse than before', output: mouth(0.1, 3), better: false },
  { why: 'hardly open', output: mouth(0.02), better: false },
  { why: 'not seen', output: [null, null], better: false },
  { why: 'softer', output: mouth(0.1), sharp: { source: 10, output: 5 }, better: false },
  { why: 'another picture', output: mouth(0.1), diff: 50, better: false },
  { why: 'of somebody silent, stiller than before', driving: mouth(0.005), output: mouth(0.01), better: true },
  { why: 'of somebody silent, livelier than before', driving: mouth(0.005), output: mouth(0.2), better: false },
])('lips $why: $better', ({ better, diff = 1, driving = mouth(0.1), output, sharp }) => {
  const open = { driving, source: mouth(0.1, 2), output };
  expect(areBetter({ open, diff, ...(sharp && { sharp }) }, 60)).toBe(better);
});

test('too few frames say nothing, and a mouth that is too still gets a stronger try', () => {
  expect([correlation(mouth(1, 0, 19), mouth(1, 0, 19)), correlation(mouth(1, 0, 20), mouth(1, 0, 20))]).toEqual([
    undefined,
    expect.closeTo(1),
  ]);
  // Half the driving spread is below 0.75, so the gain becomes 1 / 0.5 = 2. An equal spread needs
  // no second try.
  const open = { driving: mouth(0.1), source: mouth(0.1), output: mouth(0.05) };
  expect([betterGain({ open, diff: 1 }, 1), betterGain({ open: { ...open, output: mouth(0.1) }, diff: 1 }, 1)]).toEqual(
    [expect.closeTo(2), undefined],
  );
});
