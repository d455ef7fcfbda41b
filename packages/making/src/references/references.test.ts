import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { referenceParts } from './referenceParts.ts';

test('a guide leaves as its picture alone, in even sizes, and not when it is too long', async () => {
  const project = await mkdtemp(join(tmpdir(), 'references-'));
  onTestFinished(() => rm(project, { recursive: true, force: true }));
  await runFfmpeg([
    ...['-f', 'lavfi', '-i', 'testsrc=s=65x49:r=10:d=2', '-f', 'lavfi', '-i', 'sine=d=2'],
    ...['-metadata', 'title=Harbour talk', '-metadata', 'location=+59.9+10.7/', '-pix_fmt', 'yuv444p'],
    join(project, 'guide.mp4'),
  ]);
  const [part] = await referenceParts(project, ['guide.mp4']);
  const sent = Buffer.from(part!.data, 'base64');
  for (const trace of ['Harbour', '+59.9', 'x264 - core', 'Lavf']) expect(sent.includes(trace), trace).toBe(false);
  await writeFile(join(project, 'sent.mp4'), sent);
  expect(await probe(join(project, 'sent.mp4'))).toMatchObject({ audio: null, video: { width: 64, height: 48 } });
  await expect(referenceParts(project, ['guide.mp4'], { longest: 1 })).rejects.toThrow('a guide is at most 1 s');
  await writeFile(join(project, 'words.mp4'), 'no video');
  await expect(referenceParts(project, ['words.mp4'])).rejects.toThrow("words.mp4 couldn't be read as a video");
  await expect(referenceParts(project, ['../a.png'])).rejects.toThrow('not a path inside');
});
