/*
 * Gives tests a temporary project and a job table whose runs stay pending. `send` enqueues a
 * request and looks its job up; `end` publishes the last facts and then settles the run's promise.
 */
import { mkdtemp, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';

import type { JobRecord } from './jobRecord.ts';
import { createJobTable, type NewJob } from './jobTable.ts';

/** An empty project, and a table whose jobs run until the test ends them. */
export async function openJobs() {
  const project = await realpath(await mkdtemp(join(tmpdir(), 'vna-jobs-')));
  onTestFinished(() => rm(project, { recursive: true, force: true }));
  const ends = new Map<JobRecord, () => void>();
  const run = (job: JobRecord) =>
    new Promise<void>((end) => {
      ends.set(job, end);
      // `table` is declared below, but a run starts only once a job is enqueued, when it is set.
      table.publish(job);
    });
  const table = createJobTable({ run, log: { record() {}, clear() {} } });
  return {
    project,
    table,
    send: (request: Partial<NewJob> = {}) =>
      table.find(table.enqueue({ projectPath: project, instruction: 'Do it', engine: 'claude', ...request }))!,
    async end(job: JobRecord, facts: Partial<JobRecord> = {}) {
      table.publish(Object.assign(job, { status: 'done', endedAt: Date.now(), ...facts }));
      ends.get(job)?.();
      // Lets the table's promise callbacks run before the test goes on.
      await new Promise((next) => setImmediate(next));
    },
  };
}
