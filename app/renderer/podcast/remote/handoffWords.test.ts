/*
 * Pins the exact wording of both line builders, with the cases where a part of the line is left
 * out.
 */
import { expect, test } from 'vitest';
import { factsOf, newestLine } from './handoffWords.ts';

/**
 * A fixed clock, so that 11:55 is five minutes ago on whatever day the test runs.
 */
const now = Date.parse('2026-12-28T12:00:00Z');
const people = ['Ada', 'Ben', 'Carla', 'Dora', 'Eve'];
test.each([
  [{ recordings: 1, participants: people, updatedAt: null }, '1 recording · Ada, Ben, Carla +2'],
  [
    { recordings: 2, participants: ['Ada'], updatedAt: '2026-12-28T11:55:00Z' },
    '2 recordings · Ada · Updated 5 min ago',
  ],
  [{ recordings: 0, participants: [], updatedAt: 'soon' }, ''],
])('%j reads "%s"', (facts, line) => {
  expect(factsOf({ id: '1', title: '', link: null, ...facts }, now)).toBe(line);
});

test.each([
  ['outside the window', 'a.mp4 stays in your downloads: it is older than this import.'],
  ["a.mp4 can't be read. It may be damaged.", "a.mp4 can't be read. It may be damaged."],
  ["That file's name doesn't say whose track it is.", /^a.mp4 stays in your downloads: That file's name/],
])('a download that stays because of "%s"', (reason, line) => {
  // A plain string must match in full; a pattern is wrapped so that `toEqual` accepts it and
  // checks only the start.
  expect(newestLine({ type: 'skipped', name: 'a.mp4', at: now, reason })).toEqual(
    typeof line === 'string' ? line : expect.stringMatching(line),
  );
});
