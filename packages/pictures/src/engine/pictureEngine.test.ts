/*
 * Runs the engine as a real child process, kills it in the middle of a request and checks that the
 * caller gets a readable error and the next request succeeds. The child is found by comparing
 * process lists from before and after the first request.
 */
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { createPictureEngine } from './pictureEngine.ts';

test('an engine that was killed is told of in a sentence, and the selection goes on with a new one', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-engine-'));
  const program = fileURLToPath(new URL('../../../../dev/pictures/engine.mjs', import.meta.url));
  const engine = createPictureEngine(program, async () => ({ runtime: '', model: { file: '' } }));
  // Registered before anything can fail; the engine ends before its folder is removed.
  onTestFinished(async () => {
    await engine.end();
    await rm(folder, { recursive: true });
  });
  const file = join(folder, 'a.png');
  const thing = await sharp({ create: { width: 40, height: 40, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  await sharp({ create: { width: 90, height: 60, channels: 3, background: 'white' } })
    .composite([{ input: thing, left: 10, top: 10 }])
    .toFile(file);
  // Tests before this one may have left helpers that have not ended yet.
  const children = async () =>
    (await listProcesses()).filter(({ group, parent, pid }) => parent === process.pid && group === pid);
  const before = new Set((await children()).map((one) => one.pid));
  const { imageKey } = await engine.request('prepare', { file });
  const select = () => engine.request('finalize', { file, imageKey, wanted: 'subject', onlyClicked: false });
  // The red square is 40 by 40 pixels, hence 1600.
  expect((await select()).area).toBe(1600);

  const { pid } = (await children()).find((one) => !before.has(one.pid))!;
  // Pausing it first keeps the request from being answered before the kill, which also ends a
  // stopped process. The expectation is attached in between, so the rejection never goes
  // unhandled.
  process.kill(pid, 'SIGSTOP');
  const waiting = expect(select()).rejects.toThrow('stopped unexpectedly. Try that again.');
  process.kill(pid, 'SIGKILL');
  await waiting;
  // The old imageKey is used again without another prepare.
  expect((await select()).area).toBe(1600);
  await expect(engine.request('toString' as 'prepare', { file })).rejects.toThrow('stopped unexpectedly');
});
