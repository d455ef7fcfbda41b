/*
 * Runs the look at recordings against a real video, made once with ffmpeg, and a service started
 * for the tests. The video is plain but for one stretch of red, so the right chunk and peak are
 * known beforehand. `look` joins the two and counts the questions, and can refuse them before the
 * service is reached. The last test needs neither and checks the arithmetic on its own.
 */
import { useOwnFfmpeg } from '@vantora/ffmpeg/ownCopy.testkit.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import type { Moment } from '../moments/pickMoments.ts';
import { type AskAboutPictures, bestFrame, createLook } from './lookAtRecording.ts';

let folder: string;
let house: Awaited<ReturnType<typeof openHouse>>;
const duration = 130;
const signal = new AbortController().signal;
beforeAll(async () => {
  useOwnFfmpeg();
  // Holds the video and is also given to `createLook` for its pictures, so a listing of it shows
  // what was left behind.
  folder = await mkdtemp(join(tmpdir(), 'vision-'));
  house = await openHouse();
  // Blue, but for ten seconds.
  const red = "drawbox=color=red:t=fill:enable='between(t,70,80)'";
  await runFfmpeg([
    ...['-f', 'lavfi', '-i', `color=blue:s=160x90:r=2:d=${duration}`, '-vf', red, '-t', String(duration)],
    ...['-preset', 'ultrafast', '-pix_fmt', 'yuv420p', join(folder, 'stream.mp4')],
  ]);
});
afterAll(async () => {
  await house.close();
  await rm(folder, { recursive: true });
});

/**
 * `answer` gets the number of the call, from 1. Without it every call goes to the service.
 */
function look(answer?: (asked: number) => 'refused' | undefined) {
  let asked = 0;
  const ask: AskAboutPictures = async (questions) => {
    asked += 1;
    const refusal = answer?.(asked);
    if (refusal) return refusal;
    const reply = await fetch(`${house.address}/v1/vantora/llm/decisions`, {
      method: 'POST',
      headers: { 'x-api-key': 'zk_ada_0000000000000001', 'idempotency-key': String(Math.random()) },
      body: JSON.stringify({ questions }),
    });
    return (await reply.json()) as { answers: Record<string, unknown>[] };
  };
  return { ...createLook({ ask, folder }), asked: () => asked };
}

test('what only the pictures show is found, and a moment moves to where it peaks', async () => {
  const recording = { file: join(folder, 'stream.mp4'), duration };
  const { centre, score } = look();
  const seen = await score(recording, signal);
  expect(seen).toHaveLength(5);
  // The red from 70 to 80 lies in the chunk from 60 to 90, which must rank first.
  expect(seen![0]).toMatchObject({ start: 60, label: 'win' });
  // The peak at 65 is in the same chunk as the red but before it, so the moment has somewhere to
  // move.
  const moment: Moment = { start: 56, peak: 65, end: 68, score: 4, why: 'Chat burst' };
  const [moved] = await centre([moment], { ...recording, isFree: () => true }, signal);
  expect(moved!.peak).toBeGreaterThan(68);
  expect(moved!.peak).toBeLessThan(80);
  expect(moved!.end - moved!.start).toBe(12);
  // Peaks 65 and 80 both belong to the chunk that starts at 60 and would go to the same frame.
  // Each would run into the other's place, so neither moves.
  const other = { ...moment, start: 71, peak: 80, end: 83 };
  const both = await centre([moment, other], { ...recording, isFree: () => true }, signal);
  expect(both, 'two moments do not become one clip').toEqual([moment, other]);
  expect(await readdir(folder), 'no picture is left').toEqual(['stream.mp4']);
});

test('who is not served is asked for no further picture', async () => {
  const { asked, score } = look(() => 'refused');
  expect(await score({ file: join(folder, 'stream.mp4'), duration }, signal)).toBeUndefined();
  // Five chunks were due; the first one's refusal keeps the other four from being asked about.
  expect(asked()).toBe(1);
});

test('the best frame stands out from the one in the middle', () => {
  const answers = [2, 5, 9, 4].map((score, frame) => ({ id: `s${frame}`, score }));
  // Frame 2 is best: 30 + 2 × 3 seconds is 36. The middle of 2, 4, 5, 9 is 4.5, and 9 stands 4.5
  // above it.
  expect(bestFrame(answers, { start: 30, seconds: 30, count: 10 })).toEqual({ at: 36, margin: 4.5 });
});
