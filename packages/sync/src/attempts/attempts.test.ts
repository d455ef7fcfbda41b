/*
 * Tests what sync reports about its attempts: the event at the end of a step, the outcome word for
 * a status, the id shared by repeated tries, and the reports of one real send. The first three
 * pass in statuses and times by hand, so nothing waits. The last opens a test service and a
 * computer, listens to the reports, sends a small project, and then looks at both the stored
 * manifest and the events.
 */
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { hearReports, type ReportFields } from '@vantora/system/reports/record.ts';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { openComputer } from '../engine/engine.testkit.ts';
import { newTally } from '../engine/syncTally.ts';
import { attemptOutcome, syncEndEvent } from './syncEvents.ts';
import { syncOperations } from './syncOperations.ts';

/**
 * The cases spread this and change what they need. 2 ** 20 is exactly 1 MiB and is expected as
 * "under_1mb", so that band includes its upper edge.
 */
const tally = { ...newTally(), stage: 'upload' as const, files: 11, bytes: 2 ** 20 };
const done = { at: 'up-to-date', snapshotId: 'one' } as const;

// In the failed case the code holds a person's words, and the expected event has no field for
// them, so passing them on would fail the test. The last case was neither published nor received,
// and then no event is expected although the step ended up to date.
test.each<Omit<Parameters<typeof syncEndEvent>[0], 'durationMs'> & { told: unknown }>([
  { step: 'send', tally, end: 'cancelled', told: ['desktop_sync_cancelled', { stage: 'upload', duration_ms: 7 }] },
  {
    step: 'send',
    tally: { ...tally, published: 'conflict_saved', resumed: true },
    end: done,
    told: [
      'desktop_sync_sent',
      { outcome: 'conflict', resolving: false, resumed: true, files: '11_100', size: 'under_1mb', duration_ms: 7 },
    ],
  },
  {
    step: 'get',
    tally: { ...tally, received: true, bytes: 2 ** 31 },
    end: done,
    told: ['desktop_sync_received', { files: '11_100', size: 'over_1gb', duration_ms: 7 }],
  },
  {
    step: 'get',
    tally,
    end: { at: 'failed', failure: { reason: 'server', code: 'A sentence of the person’s' } },
    told: ['desktop_sync_failed', { step: 'get', reason: 'server', stage: 'upload', duration_ms: 7 }],
  },
  { step: 'send', tally, end: done, told: undefined },
])('the end of a $step is told as $told', ({ told, ...ended }) => {
  // 7.2 ms is expected as 7 in the events, so durations are told in whole milliseconds.
  expect(syncEndEvent({ ...ended, durationMs: 7.2 })).toEqual(told);
});

// The first two are both failures and differ only in their reason: one counts as blocked, the
// other as failed.
test.each<[SyncStatus, string]>([
  [{ at: 'failed', failure: { reason: 'capture', problems: [] } }, 'blocked'],
  [{ at: 'failed', failure: { reason: 'upload-expired' } }, 'failed'],
  [{ at: 'off', reason: 'signed-out' }, 'blocked'],
  [{ at: 'finishing' }, 'pending'],
  [{ at: 'checking' }, 'unknown'],
])('an attempt that ends with %j: %s', (status, outcome) => {
  expect(attemptOutcome(status)).toBe(outcome);
});

test('tries of one thing have one id for half an hour, and until it is done', () => {
  const operations = syncOperations();
  const minute = 60_000;
  const first = operations.join('send', 0);
  operations.end('send', 'failed', 0);
  // 29 minutes after the failure is still within the half hour: the same id, now with attempt
  // number 2.
  expect(operations.join('send', 29 * minute)).toEqual({ ...first, attempt_number: 2 });
  operations.end('send', 'offline', 30 * minute);
  // 31 minutes after the last end, so a new id starts and the count is back at 1.
  const later = operations.join('send', 61 * minute);
  expect([later.attempt_number, later.sync_operation_id === first.sync_operation_id]).toEqual([1, false]);
  // Being published closes the operation at once: a join only a minute later gets another id.
  operations.end('send', 'published', 61 * minute);
  expect(operations.join('send', 62 * minute).sync_operation_id).not.toBe(later.sync_operation_id);
});

test('a sent version has the film’s picture and plan, and the reports tell how it went', async () => {
  const house = await openHouse();
  // The path is filled in later, because `data` is known only once the computer is open.
  // `posterOf` returns this same object, so the change is seen.
  const poster = { file: '', editedAt: 1 };
  const { data, engine, write } = await openComputer(house, { posterOf: async () => poster });
  const told: [string, ReportFields][] = [];
  const stop = hearReports((record) => {
    if (record.kind === 'event') told.push([record.name, record.fields]);
  });
  // Registered before any expectation, so it also runs when one fails. The engine closes before
  // the house that it talks to.
  onTestFinished(async () => {
    stop();
    await engine.close();
    await house.close();
  });
  // Emptied in place, since the listener pushes into this very array.
  told.length = 0;
  poster.file = join(data, 'poster.jpg');
  await (
    await openPicture({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
  )
    .jpeg()
    .toFile(poster.file);
  const plan = '| title | still |\n|--|--|\n| The queue | none |\n';
  const project = await write('Boat', { 'index.html': 'film', 'boards/storyboard.md': plan });
  await engine.start(project);
  await engine.sendProject(project);

  const { manifest } = (await engine.binding(project))!.base!;
  // Only the Markdown plan was written, so a JSON file in the manifest shows that sending derived
  // it.
  expect(manifest.files.map(({ path }) => path)).toContain('boards/storyboard.json');
  const named = (name: string) => told.filter(([event]) => event === name).map(([, fields]) => fields);
  // Polled because the preview may still be on its way when `sendProject` resolves.
  await expect.poll(() => named('desktop_sync_preview')).toMatchObject([{ operation: 'publish', outcome: 'success' }]);
  // Extra stages and another order are allowed; only a missing one fails.
  expect(named('desktop_sync_stage_finished').map(({ stage }) => stage)).toEqual(
    expect.arrayContaining(['capture', 'begin', 'upload', 'submit', 'confirm']),
  );
  // `toMatchObject` compares the length of arrays, so a second attempt would fail here.
  expect(named('desktop_sync_attempt_finished')).toMatchObject([
    { outcome: 'published', step: 'send', attempt_number: 1 },
  ]);
  // The film, the plan and the derived JSON are already three files, which falls in the band from
  // 2 to 10.
  expect(named('desktop_sync_sent')).toMatchObject([{ outcome: 'published', as_editor: 'no', files: '2_10' }]);
});
