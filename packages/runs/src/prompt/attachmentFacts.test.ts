/*
 * Builds a throwaway project with pictures, media and text in it, then checks the words that
 * describeFiles gives for each file: the size as shown, which way up, the length and the sound. A
 * file that is plain text, damaged or absent must still come back as its quoted name, without an
 * error.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { liftTimeLimits } from '@vantora/system/lifecycle/timeLimits.testkit.ts';
import { cp, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { repository } from '../runs.testkit.ts';
import { describeFiles } from './attachmentFacts.ts';

let project: string;
beforeAll(async () => {
  project = await mkdtemp(join(tmpdir(), 'vna-attached-'));
  await cp(join(repository, 'dev/films/talk/assets/talk.mp4'), join(project, 'talk.mp4'));
  // A phone stores an upright picture lying down, and says how to turn it.
  const lying = sharp({ create: { width: 40, height: 30, channels: 3, background: '#888' } });
  // Orientation 6 means a quarter turn, so the stored 40 x 30 has to be told as 30 x 40, upright.
  await lying.withMetadata({ orientation: 6 }).jpeg().toFile(join(project, 'phone.jpg'));
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=2.5', join(project, 'tone.wav')]);
  await writeFile(join(project, 'notes.txt'), 'words');
  // The ending sends this one to the probe, unlike notes.txt, which is named without being opened.
  await writeFile(join(project, 'broken.mp4'), 'no film');
});
afterAll(() => rm(project, { recursive: true, force: true }));

test.each([
  ['talk.mp4', /^"talk\.mp4" \(\d+ x \d+, wide, [\d.]+s, with sound\)$/],
  ['phone.jpg', /^"phone\.jpg" \(30 x 40, upright\)$/],
  ['tone.wav', /^"tone\.wav" \(2\.5s\)$/],
  ['notes.txt', /^"notes\.txt"$/],
  ['broken.mp4', /^"broken\.mp4"$/],
  ['gone.png', /^"gone\.png"$/],
])('an agent is told of %s what a layout needs', async (file, told) => {
  liftTimeLimits(1500);
  expect((await describeFiles(project, [file]))[0]).toMatch(told);
});
