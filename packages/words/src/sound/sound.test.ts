/*
 * Checks how sound is graded, measured, cut into parts and clipped. The first three tests work on
 * made-up values. The last one builds small recordings with ffmpeg in a temporary folder, removed
 * when the test finishes, and compares the words heard in their clips with what was spoken.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { hear } from '../../../../dev/speech/hear.ts';
import { speak } from '../../../../dev/speech/speak.ts';
import { levelFrom } from './clipLevel.ts';
import { energyMeter } from './energies.ts';
import { speechClip } from './speechClip.ts';
import { planParts, windowSeconds } from './speechParts.ts';

// The first two rows pin the boundary: -60.0 still counts as quiet. The last leaves the figure out
// of the line.
test.each([
  ['-60.1', 'silent'],
  ['-60.0', 'quiet'],
  ['-30.0', 'normal'],
  ['', 'unknown'],
])('a sound of at most %s dB is %s', (loudest, level) => {
  expect(levelFrom(`[Parsed_volumedetect_0] max_volume: ${loudest} dB\n`)).toBe(level);
});

test('samples count the same however they are cut into pieces', () => {
  // 20 samples of 4 bytes make 80 bytes, so the cuts at 7 and 41 fall inside a sample.
  const bytes = Buffer.from(Float32Array.from({ length: 20 }, (_, at) => at / 20).buffer);
  const measure = (...cuts: number[]) => {
    const meter = energyMeter([4, 6]);
    for (const [at, from] of [0, ...cuts].entries()) meter.push(bytes.subarray(from, cuts[at]));
    return meter.finish();
  };
  expect(measure(7, 8, 41)).toEqual(measure());
  expect(measure().energies.map(({ length }) => length)).toEqual([5, 3]);
});

test('long recordings are cut in a pause; silence around the speech is not sent', () => {
  const loudAt = (time: number) => time >= 10 && time < 200 && !(time >= 95 && time < 97);
  const energies = Float32Array.from({ length: 220 / windowSeconds }, (_, at) =>
    loudAt(at * windowSeconds) ? -3 : -20,
  );
  // Speech starts at 10, less half a second of room: 9.5. The first cut is sought between 59.5 and
  // 109.5 and lands mid-pause at 96. The next stretch is evenly loud, so its cut is left open. The
  // end, 200.5, rounds to 201.
  const parts = planParts(energies, 220, 100);
  expect(parts.map(({ start, seconds }) => [start, Math.round(start + seconds)])).toEqual([
    [9.5, 96],
    [expect.closeTo(96, 0), expect.any(Number)],
    [expect.any(Number), 201],
  ]);
});

test('words keep their times where the sound begins late, and pictures alone say nothing', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vna-sound-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const [talk, late, mute] = ['talk.mp4', 'late.mp4', 'mute.mp4'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  await speak(talk, '1-3');
  const pictures = ['-map', '0:v', '-c', 'copy'];
  // Pictures come from the first input and sound from the second, shifted by 2 seconds, so only
  // the sound starts late.
  await runFfmpeg([...fileInput(talk), ...fileInput(talk, '-itsoffset', '2'), ...pictures, '-map', '1:a', late]);
  await runFfmpeg([...fileInput(talk), ...pictures, mute]);
  const { signal } = new AbortController();
  const heard = await hear(await speechClip([late], { start: 0, seconds: 10 }, signal));
  expect(heard.map(({ word, start }) => [word, Math.round(start * 10) / 10])).toEqual([
    [1, 2],
    [2, 2.4],
    [3, 2.8],
  ]);
  expect(await speechClip([mute], { start: 0, seconds: 10 }, signal)).toHaveLength(0);
  const both = await speechClip([talk, late], { start: 2, seconds: 1 }, signal);
  expect((await hear(both)).map(({ word }) => word)).toEqual([1, 2, 3]);
});
