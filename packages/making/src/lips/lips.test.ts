import { grayFrames } from '@vantora/ffmpeg/pieces/grayFrames.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openMaking } from '../making.testkit.ts';
import type { ReperformJob } from '../reperform/job.ts';
import { lipsync } from './lipsync.ts';
import { type LipPass, lipsAgain, matchLips } from './lipsStage.ts';

const { signal } = new AbortController();
/**
 * `-t` comes after the inputs, so it bounds the output: a sine without a length of its own would
 * otherwise never end.
 */
const grey = (value: string, seconds: number, ...sound: string[]) => [
  ...['-f', 'lavfi', '-i', `color=${value}:s=160x90:r=24:d=${seconds}`, ...sound, '-t', String(seconds)],
  ...['-pix_fmt', 'yuv420p'],
];

test('the lips of a video are matched once to a recording, which gets the length of its picture', async () => {
  const { close, parts, project, spent } = await openMaking();
  onTestFinished(close);
  const [video, audio] = ['assets/Talk.WEBM', 'assets/line.wav'];
  await runFfmpeg([...grey('gray', 3), '-c:v', 'libvpx', '-f', 'webm', join(project, video)]);
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=440:d=1', join(project, audio)]);
  const match = async (wish: { video: string; audio: string }, waitMs = 60_000) =>
    lipsync(
      project,
      wish,
      { signal, waitMs },
      { ...parts, pollMs: 20, importFile: (folder, file, name) => parts.importFile(folder, file, name) },
    );
  expect(await match({ video: audio, audio })).toEqual({ answer: `${audio} is not a video this computer can read.` });
  // With no time to wait the list of pauses is empty, so the answer is `processing`; the next call
  // has the same key and goes on with the same order.
  expect(await match({ video, audio }, 0)).toMatchObject({ status: 'processing' });
  const made = (await match({ video, audio })) as { path: string };
  expect([await match({ video, audio }), await spent()]).toEqual([expect.objectContaining(made), ['/v3/lipsyncs']]);
  const facts = await probe(join(project, made.path));
  // The sound went in one second long and is expected to be three, like the picture; a precision
  // of 0 allows half a second either way.
  expect([facts.seconds, facts.audio?.seconds]).toEqual([expect.closeTo(3, 0), expect.closeTo(3, 0)]);
});

const sway = (wide: number) => Array.from({ length: 48 }, (_, at) => 0.3 + wide * Math.sin(at / 2));

test('only lips that are better are laid over the clip, and whoever stops goes on where they were', async () => {
  const { close, parts, project } = await openMaking();
  onTestFinished(close);
  const sound = ['-f', 'lavfi', '-i', 'sine=300'];
  await runFfmpeg([...grey('gray', 8, ...sound), join(project, 'assets/clip.mp4')]);
  const shots = [0, 48, 96, 144].map((start) => ({ start, end: start + 48 }));
  // The second shot has an empty line, so it counts as silent and is skipped without a pass.
  const pieces = shots.map((shot, at) => ({
    ...{ ...shot, name: `P${at}a`, shot: at, use: 48, want: 1, takes: [] },
    line: at === 1 ? '' : 'Hello',
  }));
  const job: ReperformJob = {
    ...{ id: '0123456789ab', start: 0, seconds: 8, shots, kept: [], pieces },
    ask: { reference_video: 'assets/clip.mp4', references: ['assets/me.png'], takes: 1 },
    done: { file: { path: 'assets/clip.mp4' }, seconds: 8 },
  };
  const passed: string[] = [];
  let isWanted = true;
  const lipPass: LipPass = async ({ gain, out }) => {
    // Relies on the names `passShot` gives: `o0.mp4` for a first try, `o0b.mp4` for a second.
    const shot = /o(\d)b?\.mp4$/.exec(out)![1]!;
    passed.push(`${shot} ${gain}`);
    await runFfmpeg([...grey('white', 2), out]);
    // Turns false after the very first pass, which leaves shot 0 waiting for its second try.
    isWanted = shot !== '0' || passed.length > 1;
    // Two open their mouths too little at first; what another try makes of the first, and the last, are other pictures.
    const open = {
      driving: sway(0.1),
      source: sway(0.05).toReversed(),
      output: sway(shot !== '3' && gain === 1 ? 0.06 : 0.1),
    };
    // A `diff` of 99 stands for a spoilt picture: both it and the mouth's swing decide whether a
    // try is kept.
    return { open, diff: shot === '3' || (shot === '0' && gain > 1) ? 99 : 1 };
  };
  const match = async () =>
    matchLips(
      project,
      job,
      { file: join(project, 'assets/clip.mp4'), start: 0, seconds: 8 },
      {
        ...{ lipPass, signal, save: async () => undefined, tell: () => undefined, isWanted: () => isWanted },
        importFile: async (file, name) => parts.importFile(project, file, name),
      },
    );
  expect(await match()).toBe(' The lips of 0 of 4 shot(s) are matched so far; call again to go on.');
  isWanted = true;
  expect(await match()).toBe(" The lips of 2 shot(s) were matched to the source's mouth.");
  // Shot 0 goes on with its second try instead of starting over. The gain comes from the swings:
  // 0.1 / 0.06 is about 1.67.
  expect(passed).toEqual(['0 1', '0 1.67', '2 1', '2 1.67', '3 1']);
  // Shot 0 lost its second try, so its gain is gone; shot 2 won with 1.67; shots 1 and 3 have no
  // picture to repeat.
  expect(lipsAgain(job.lips!).shots.map(({ gain, state }) => [state, gain])).toEqual([
    ['todo', undefined],
    ['skipped', undefined],
    ['todo', 1.67],
    ['skipped', undefined],
  ]);
  const { frames } = await grayFrames(join(project, job.lips!.file!.path), { start: 0, seconds: 8, rate: 24 });
  const isLaid = frames.map((frame) => (frame[0]! > 200 ? 1 : 0)).join('');
  expect(isLaid).toBe('1'.repeat(48) + '0'.repeat(48) + '1'.repeat(48) + '0'.repeat(48));
});
