import { expect, test, vi } from 'vitest';
import { createAppEnding } from '../quit/appEnding.ts';
import { readLaunch, reopenArguments } from './launchArguments.ts';
import { type OpeningProgress, createLinkOpener, shareOpenStatus } from './openLink.ts';

test('a launch names a path, a link or a project, and a restart opens none of them again', () => {
  const args = ['--flag', 'VANTORA://open?x', 'Film', '--project=one', '--project=two'];
  expect(readLaunch({ args, folder: '/work' })).toEqual({ path: '/work/Film', link: args[1], projectId: 'one' });
  expect(readLaunch({ args: ['--project=a&run=b', 'https://a.test'], folder: '/' })).toEqual({});
  expect(reopenArguments(args, 'three')).toEqual(['--flag', '--project=three']);
});

test('a link’s project is fetched once, after a yes, and tells of each whole percent', async () => {
  const told: OpeningProgress[] = [];
  const answers = [false, true];
  const open = createLinkOpener({
    route: (text) =>
      text
        ? { kind: 'project', link: { url: text, sha256: 'a', bytes: 1000, name: 'Boat' } }
        : { kind: 'refused', reason: '' },
    confirm: async () => answers.shift()!,
    importProject: async (_link, { onBytes }) => ([5, 10, 15, 1000].forEach((bytes) => onBytes(bytes, 1000)), '/Boat'),
    report: (progress) => told.push(progress),
  });
  await expect(open('')).rejects.toThrow('This link is damaged.');
  expect([await open('link'), told]).toEqual([undefined, []]);
  expect(await Promise.all([open('link'), open('link')])).toEqual(['/Boat', undefined]);
  expect(told.map(({ phase, fraction }) => fraction ?? phase)).toEqual([0, 0.01, 1, 'done']);
});

test.each([
  [426, 'other', 'error'],
  [403, 'unknown', 'not_allowed'],
  [404, 'version_not_found', 'version_gone'],
  [404, 'cursor_expired', 'download'],
  [401, 'cursor_expired', 'signed_out'],
  [410, '', 'gone'],
])('a share that answers %i %s is %s', (status, reason, word) => {
  expect(shareOpenStatus({ status, reason })).toBe(word);
});

test.each([
  { quits: false, reports: [0, 3, 3, 3] },
  { quits: true, reports: [0] },
])('killed helpers count as failures unless the app goes with them: $quits', ({ quits, reports }) => {
  vi.useFakeTimers();
  const told: number[] = [];
  const ending = createAppEnding({ isQuitting: () => false, onOutsideStop: () => {} });
  for (const reason of ['killed', 'crashed', 'killed', 'killed']) {
    ending.asFailure(reason, (count) => told.push(count));
    vi.advanceTimersByTime(300);
  }
  if (quits) ending.systemEnds();
  vi.runAllTimers();
  vi.useRealTimers();
  expect(told).toEqual(reports);
});
