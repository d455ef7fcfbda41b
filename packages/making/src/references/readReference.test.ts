/*
 * Runs the reader against the test service with films made on the spot: a long one that is read
 * from samples, a file that is no video, and a short one whose first order is refused. The list of
 * what was spent shows which calls were paid for.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openMaking } from '../making.testkit.ts';
import { createReferenceReader } from './readReference.ts';

test('a long film is read from samples, once, and its times are those of the film', async () => {
  const { close, parts, project, spent, tell } = await openMaking({ newest: true });
  const stop = new AbortController();
  onTestFinished(async () => {
    stop.abort();
    await close();
  });
  const film = async (name: string, seconds: number) => {
    const file = join(project, name);
    const sound = ['-f', 'lavfi', '-i', `sine=r=8000:d=${seconds}`];
    await runFfmpeg(['-f', 'lavfi', '-i', `color=s=64x36:r=2:d=${seconds}`, ...sound, '-pix_fmt', 'yuv420p', file]);
    return { file };
  };
  const launch = () => createReferenceReader({ ...parts, records: project, signal: stop.signal, pollMs: 10 });
  const read = launch();

  // Samples of 15 s begin every 30 s: second 2 is in the first, second 17 in the next.
  const long = await film('long.mp4', 345);
  // Both calls start before either has an answer, so they must share one order and get the very
  // same object.
  const [one, other] = await Promise.all([read(long), read(long)]);
  expect(one).toMatchObject({ title: 'A long talk', inputs: [{ from_s: 2, times: [[2, 32]] }, {}, {}, {}] });
  expect(other).toBe(one);
  // A new reader remembers nothing itself; the equal answer without a second payment comes from
  // the orders recorded in `project`.
  expect(await launch()(long)).toEqual(one);
  expect(await spent()).toHaveLength(1);

  const words = join(project, 'words.mp4');
  await writeFile(words, 'These are only words');
  expect(await read({ file: words })).toBeNull();
  expect(await spent()).toHaveLength(1);

  const short = await film('short.mp4', 20);
  await tell('orders', { path: '/v3/models/video-readings', how: 'refuse', status: 403 });
  // A refused order counts as missed and is not remembered, which is why the same call right after
  // it can succeed.
  expect(await read(short)).toBe('missed');
  expect(await read(short)).toMatchObject({ title: 'A talk', inputs: [{ times: [[2, 17]] }, {}, {}, {}] });
});
