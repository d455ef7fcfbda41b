/*
 * Runs the plan reader against a scripted service, a clock moved by hand and a real file of kept
 * answers. Each `launch` is a new reader with empty memory on the same folder and clock, so a
 * second one stands for a restart. The order of calls matters: answers are used up one by one, and
 * `time` carries over within a test.
 */
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { PlanRead } from './choosePayer.ts';
import { keptPlanReads } from './keptPlanReads.ts';
import { createPlanReader, PlanUnread } from './planReader.ts';

const day = 24 * 60 * 60_000;
let folder: string;
let time: number;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vna-plan-'));
  // After what is still being kept, which would make the folder again.
  onTestFinished(() => withFileLock(join(folder, 'plans.json'), () => rm(folder, { recursive: true })));
  time = 1e12;
});

const planWith = (left: number): PlanRead => ({
  subscribed: true,
  canPay: true,
  spend: new Set(['a']),
  free: new Set(),
  left,
});

/** One launch; it answers what `answers` holds next. */
function launch(...answers: (number | PlanUnread)[]) {
  const now = () => time;
  const readSubscription = vi.fn(async () => {
    // With the script used up the service counts as offline, so `launch()` without answers can
    // tell only what was kept.
    const answer = answers.shift() ?? new Error('offline');
    if (typeof answer !== 'number') throw answer;
    return answer;
  });
  const kept = keptPlanReads(join(folder, 'plans.json'), now);
  return {
    asked: readSubscription,
    ...createPlanReader({ owner: async () => 'ada', parse: planWith, readSubscription, kept, now }),
  };
}

test('one question serves all who ask within a minute, until the plan may be another', async () => {
  const { asked, forget, plan } = launch(5, 4, 3, 2);
  expect(await Promise.all([plan('ada'), plan('ada')])).toEqual([planWith(5), planWith(5)]);
  // The reader holds one read at a time: asking for bo replaces ada's, so ada is asked again and
  // gets 3.
  expect(await plan('bo')).toEqual(planWith(4));
  expect(await plan('ada')).toEqual(planWith(3));
  forget();
  expect(await plan('ada')).toEqual(planWith(2));
  expect(asked).toHaveBeenCalledTimes(4);
});

test('a service that asks for patience gets it, and the last answer counts, for a day also after a restart', async () => {
  const first = launch(5, new PlanUnread(429, 120_000), 4);
  await first.plan('ada');
  // At exactly 60,000 ms the read is no longer fresh. The 429 then sets a pause of 120,000 ms:
  // 119,000 later nobody asks, and 1000 more ends it.
  time += 60_000;
  expect(await first.plan('ada')).toEqual(planWith(5));
  time += 119_000;
  await first.plan('ada');
  expect(first.asked).toHaveBeenCalledTimes(2);
  time += 1000;
  expect(await first.plan('ada')).toEqual(planWith(4));

  // The reader does not wait for its save, so the file may come later than the answer.
  await vi.waitFor(
    async () => expect(await readFile(join(folder, 'plans.json'), 'utf8')).toContain('"left": 4'),
    60_000,
  );
  expect(await launch().plan('ada')).toEqual(planWith(4));
  expect(await launch().plan('bo')).toBe('unknown');
  time += day;
  expect(await launch().plan('ada')).toBe('unknown');
  // The clock now stands a day before the answer was kept; one from the future does not count
  // either.
  time -= 2 * day;
  expect(await launch().plan('ada')).toBe('unknown');
});

test('a sign-in that the service does not know is told, whatever was known before', async () => {
  const { plan, subscription } = launch(5, new PlanUnread(401));
  await plan('ada');
  time += 60_000;
  expect(await plan('ada')).toBe('rejected');
  // The 401 began a pause of 5000 ms and the clock stands still, so this fails with the kept
  // failure and asks nothing.
  await expect(subscription()).rejects.toThrow('401');
});
