/*
 * Checks the headings that dates fall under and the sections that each way of sorting gives. The
 * present time is passed in wherever a heading depends on it, so the results do not change with
 * the day of the run.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { expect, test } from 'vitest';
import { dateGroup, projectSections } from './projectSections.ts';

/**
 * A date with a time but no zone is read as local time, so the midnights below hold in any time
 * zone.
 */
const at = (text: string) => new Date(text).getTime();

// The project's time, the present, and the heading expected. 15 January 2025 is a Wednesday, so
// its week began on Monday the 13th.
test.each([
  ['2025-01-15T00:00', '2025-01-15T10:00', 'Today'],
  ['2025-01-14T23:59', '2025-01-15T10:00', 'Yesterday'],
  ['2025-01-13T00:00', '2025-01-15T10:00', 'This week'],
  // On a Monday the week has just begun.
  ['2025-01-12T12:00', '2025-01-13T10:00', 'Yesterday'],
  ['2025-01-11T12:00', '2025-01-13T10:00', 'Earlier this month'],
  ['2025-03-01T12:00', '2025-03-03T10:00', 'Earlier this month'],
  ['2025-05-31T12:00', '2025-06-02T10:00', 'May'],
  ['2024-12-31T12:00', '2025-01-15T10:00', 'December 2024'],
])('%s seen at %s is under “%s”', (time, now, label) => {
  expect(dateGroup(at(time), at(now)).label).toBe(label);
});

test('pinned projects stand first, unless all are listed by name or only they are shown', () => {
  const [one, two] = [
    { path: 'one', openedAt: '2025-01-15' },
    { path: 'two', openedAt: '2025-01-15', pinned: true },
  ];
  // Shortens each section to its label followed by the paths in it.
  const seen = (...asked: Parameters<typeof projectSections>) =>
    projectSections(...asked).map(({ label, list }) => [label, ...list.map(({ path }) => path)]);
  const both = [one, two] as RecentProject[];
  const now = at('2025-01-15T12:00');
  expect(seen(both, 'recent')).toEqual([
    ['Pinned', 'two'],
    ['Projects', 'one'],
  ]);
  expect(seen(both, 'edited', { now }).map(([label]) => label)).toEqual(['Pinned', 'Today']);
  expect(seen(both, 'name')).toEqual([['A to Z', 'one', 'two']]);
  expect(seen([two as RecentProject], 'recent', { pinnedFirst: false })).toEqual([[undefined, 'two']]);
  expect(seen([one as RecentProject], 'custom')).toEqual([[undefined, 'one']]);
});
