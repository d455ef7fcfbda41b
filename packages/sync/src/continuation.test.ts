/*
 * Checks that a project from the cloud is reported at most once when work on it goes on, and only
 * for the account that installed it. The clock and the account are plain variables that the test
 * moves between calls.
 */
import { hearReports } from '@vantora/system/reports/record.ts';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createContinuation } from './continuation.ts';

const hours = 3_600_000;

test.each([
  { why: 'edited after half an hour', after: 0.5, who: 'ada', told: 'under_1h' },
  { why: 'edited after a day', after: 25, who: 'ada', told: undefined },
  { why: 'edited in another account', after: 0.5, who: 'ben', told: undefined, later: 'under_1h' },
])('a project from the cloud: $why', async ({ after, later, told, who, why }) => {
  const file = join(await mkdtemp(join(tmpdir(), 'vantora-continued-')), 'continued.json');
  let [now, account] = [0, 'ada'];
  const reported: unknown[] = [];
  const stop = hearReports(({ fields }) => fields.sync_attempt_id === why && reported.push(fields.after));
  const open = () => createContinuation({ file, now: () => now, who: async () => account });
  await open().noteInstalled('/films/a', { sync_attempt_id: why, entry: 'project' });
  [now, account] = [after * hours, who];
  // A second instance has to find the entry in the file, as after a restart of the app.
  const next = open();
  await next.noteContinued('/films/a', 'edit');
  await next.noteContinued('/films/a', 'export');
  account = 'ada';
  await next.noteContinued('/films/a', 'script');
  stop();
  // For ben the entry stays until ada returns, which gives under_1h. After 25 hours both values
  // are undefined, so nothing may be reported.
  expect(reported).toEqual([told ?? later].filter(Boolean));
});
