/*
 * Runs link imports against the service of the test kit, whose behaviour `order` changes: slow,
 * dropping or busy. Each test gets a freshly opened kit and project, closed again afterwards. The
 * tests look at what `bringIn` answers, which receipts remain in the project and what is reported.
 * A new `launch` shares no memory with an earlier one, so whatever is carried on must come from
 * the receipt on disk.
 */
import { hearReports, type ReportFields } from '@vantora/system/reports/record.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createLinkGate } from './linkGate.ts';
import { createLinkImports } from './linkImports.ts';
import { agentLinkWords } from './linkWords.data.ts';
import { openMaking } from './making.testkit.ts';

let making: Awaited<ReturnType<typeof openMaking>>;
let project: string;
beforeEach(async () => {
  making = await openMaking();
  ({ project } = making);
});
afterEach(() => making.close());

const order = (wish: object) => making.tell('orders', wish);
/**
 * A folder that does not exist yet counts as no receipts.
 */
const receipts = () => readdir(join(project, '.vantora/media-imports')).catch(() => []);
/**
 * Polling every 5 ms and a quiet time of 20 ms keep the waits short.
 */
const launch = () =>
  createLinkImports({
    ...making.parts,
    access: making.access,
    gate: createLinkGate(20),
    words: agentLinkWords,
    pollMs: 5,
  });
const patient = () => timeLimit(60_000);

test('a link becomes a file; a call that ran out of time goes on with the same import, also after a restart', async () => {
  const link = 'https://www.example.com/clips/harbour';
  const stopped = new AbortController();
  // The path with its trailing slash is that of the look at a job; the request that starts one
  // goes without it.
  await order({ path: '/v1/vantora/media-imports/', how: 'delay', seconds: 5 });
  const asked = launch().bringIn(project, link, stopped.signal);
  const kept = join(project, '.vantora/media-imports');
  // Stopping before the receipt names its job would give a pending answer without the `job_id`
  // that is compared below.
  await vi.waitFor(
    async () => expect(await readFile(join(kept, (await receipts())[0]!), 'utf8')).toContain('job'),
    30_000,
  );
  stopped.abort();
  const first = await asked;
  expect(first).toMatchObject({ status: 'pending' });
  expect(await receipts()).toHaveLength(1);

  // A second `launch` plays the restart; the equal `job_id` shows that no other import was begun.
  const second = await launch().bringIn(project, link, patient());
  expect(second).toMatchObject({ job_id: (first as { job_id: string }).job_id, seconds: 2, audio: true, width: 320 });
  expect(await readdir(join(project, 'assets'))).toEqual([
    expect.stringMatching(/^Imported example com clips harbour \w{6}\.mp4$/),
  ]);
  // The receipt goes once the files are in the project.
  expect(await receipts()).toEqual([]);
});

test('a connection that is lost for a moment ends nothing', async () => {
  await order({ path: '/v1/vantora/media-imports/', how: 'drop', times: 2 });
  expect(await launch().bringIn(project, 'https://example.com/a', patient())).toMatchObject({ seconds: 2 });
});

test('how an import ended is told once, and not which link it was', async () => {
  const began = Date.now();
  const told: ReportFields[] = [];
  const name = 'desktop_reference_video_link_finished';
  const stop = hearReports((one) => {
    // The time check leaves out reports from before this test.
    if (one.kind === 'event' && one.name === name && one.at >= began) told.push(one.fields);
  });
  onTestFinished(() => {
    stop();
  });
  await launch().bringIn(project, 'https://www.youtube.com/watch?v=harbour', patient());
  await launch().bringIn(project, 'https://example.com/missing', patient());
  // `toEqual` on the whole list proves two things: one report for each import, and no field that
  // holds the link.
  expect(told).toEqual([
    { outcome: 'imported', platform: 'youtube', stage: 'download', seconds: expect.any(Number) },
    { outcome: 'refused', platform: 'other', stage: 'poll', seconds: expect.any(Number) },
  ]);
});

test('a post with two videos brings both; one that is gone says so, and is asked for anew the next time', async () => {
  const links = launch();
  expect(await links.bringIn(project, 'https://example.com/two', patient())).toMatchObject({ items: [{}, {}] });
  expect(await links.bringIn(project, 'https://example.com/missing', patient())).toMatchObject({
    answer: expect.stringContaining('no video at this link'),
  });
  // Neither a finished nor a missing import leaves a receipt, so the next call begins with a new
  // key.
  expect(await receipts()).toEqual([]);
});

test('a service that has had enough is given time, then told of', async () => {
  await order({ path: '/v1/vantora/media-imports', how: 'busy', times: 1 });
  expect(await launch().bringIn(project, 'https://example.com/a', patient())).toMatchObject({ seconds: 2 });
  // Nine busy answers outlast the three tries of the gate, so its last 429 reaches the caller as a
  // sentence.
  await order({ path: '/v1/vantora/media-imports', how: 'busy', times: 9 });
  expect(await launch().bringIn(project, 'https://example.com/b', patient())).toMatchObject({
    answer: expect.stringContaining('refusing imports as too many'),
  });
});
