/*
 * Removes the background of a generated clip through the test kit's service, stops the first
 * attempt after it was charged, and checks that the second one finishes the same order. The result
 * is then opened to see its length, its sound and its transparency.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openMaking } from '../making.testkit.ts';
import { removeByService } from './removeByService.ts';

test('only the stretch that is played is paid for, once, also after the removal was stopped; it keeps its sound', async () => {
  const { close, parts, project, spent, tell } = await openMaking();
  onTestFinished(close);
  const file = join(project, 'assets/talk.mp4');
  const person = 'drawbox=x=60:y=30:w=40:h=60:c=red:t=fill';
  await runFfmpeg([
    ...['-f', 'lavfi', '-i', `color=0x00b140:s=160x90:r=10:d=6,${person}`, '-f', 'lavfi', '-i', 'sine=d=6'],
    ...['-pix_fmt', 'yuv420p', file],
  ]);
  let rooms = 0;
  const remove = async (signal: AbortSignal, payer = parts.payer()) => {
    const folder = join(project, `room${++rooms}`);
    await mkdir(folder);
    // At 10 frames a second 2.04 lies between two frames; the result is expected to begin at 2, on
    // frame 20.
    const span = { start: 2.04, end: 4 };
    return removeByService(
      project,
      { ...{ file, name: 'talk.mp4', span, folder, signal }, onProgress: () => undefined },
      { ...parts, payer: () => payer, pollMs: 50 },
    );
  };

  // The upload ends with the order; whoever stops while it is worked on finds it again.
  await tell('orders', { path: '/v3/background-removals/', method: 'GET', how: 'delay', seconds: 3 });
  const stop = new AbortController();
  const stopped = expect(remove(stop.signal)).rejects.toThrow();
  // Waits for the charge, so that the stop falls while the delayed answer is still awaited.
  await expect.poll(spent, { timeout: 60_000 }).toHaveLength(1);
  stop.abort();
  await stopped;

  // The plan has nothing left after it, and a key would pay for another.
  const choose = async () => ({ by: { payer: 'key', keyHash: 'saved since' } as const });
  const { covers, file: made } = await remove(new AbortController().signal, { ...parts.payer(), choose });
  expect(covers).toEqual({ start: 2, end: 4 });
  const { audio, seconds, video } = await probe(made);
  expect([Boolean(audio), Math.round(seconds! * 10) / 10, video!.hasAlpha]).toEqual([true, 2, true]);
  // The decoder is named because FFmpeg's own VP9 decoder drops the alpha channel.
  const alpha = ['-c:v', 'libvpx-vp9', '-i', made, '-frames:v', '1', '-vf', 'alphaextract', '-f', 'rawvideo', 'pipe:1'];
  const { output } = await runFfmpeg(alpha);
  // One byte for each pixel, 160 in a row: the first is a corner of the green, the other is x 80,
  // y 60, inside the red box.
  expect([output[0]! < 20, output[60 * 160 + 80]! > 235]).toEqual([true, true]);
  expect(await spent()).toEqual(['/v3/background-removals']);
});
