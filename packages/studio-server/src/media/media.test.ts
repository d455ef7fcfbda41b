/*
 * Checks the media modules mostly against real input: FFmpeg and sharp make small sounds, films
 * and pictures, and what is read back is compared with numbers known from how they were made. The
 * tests that write files share one temporary folder, which is removed at the end, so their file
 * names must not collide. Shared work and the limit on gain need no file and are tested on plain
 * values.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createImageThumbnails } from './imageThumbnails.ts';
import { keepLevels } from './levelCache.ts';
import { measureLoudness, planLoudness } from './loudness.ts';
import { createMediaFacts, whyConverted } from './mediaFacts.ts';
import { createPlayableCopies } from './playableCopies.ts';
import { createSharedWork } from './sharedWork.ts';
import { readPeaks, readWaveform } from './soundLevels.ts';

let folder: string;
/**
 * Nothing holds its controller, so this signal cannot abort.
 */
const never = new AbortController().signal;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'media-'));
});
afterAll(() => rm(folder, { recursive: true }));

test('a sound is as loud as it is, where it is, on whichever channel', async () => {
  // One second of nothing, then half a second on the right alone at a quarter of full scale.
  const rate = 48_000;
  // Left and right alternate, 144,000 numbers in all; the odd places written below are the right
  // channel.
  const samples = new Float32Array(2 * 1.5 * rate);
  for (let at = rate; at < 1.5 * rate; at++) samples[2 * at + 1] = 0.25 * Math.sin((2 * Math.PI * 440 * at) / rate);
  await writeFile(join(folder, 'raw'), samples);
  const file = join(folder, 'tone.wav');
  await runFfmpeg(['-f', 'f32le', '-ar', String(rate), '-ac', '2', '-i', join(folder, 'raw'), file]);

  // Bins of 0.05 s make 30 for 1.5 s. The first 19 end at 0.95 s, clear of where the tone starts,
  // and bin 25 begins at 1.25 s, well inside it.
  const { binSeconds, bins } = await readPeaks(file, never);
  expect([bins.length * binSeconds, Math.max(...bins.slice(0, 19)), bins[25]]).toEqual([
    1.5,
    0,
    expect.closeTo(0.25, 2),
  ]);
  const { peaks } = await readWaveform(file, never);
  // Turns a second into an index by its share of the whole, since the number of peaks depends on
  // the trimmed start and the bin size.
  const at = (seconds: number) => peaks[Math.round((peaks.length * seconds) / 1.5)];
  // The waveform is mixed down to one channel, so a tone on one side alone comes out at 0.25 ×
  // 0.707, about 0.177, where the peaks above keep 0.25.
  expect([at(0.5), at(1.25)]).toEqual([0, expect.closeTo(0.25 * Math.SQRT1_2, 2)]);
  // Bare samples have no header to tell what they are, and must fail instead of passing for
  // silence.
  await expect(readPeaks(join(folder, 'raw'), never)).rejects.toThrow();
});

test('films that a browser cannot show are told apart from those it can', async () => {
  const make = (name: string, ...codec: string[]) =>
    runFfmpeg(['-f', 'lavfi', '-i', 'color=red:size=64x36:rate=10:duration=1', ...codec, join(folder, name)]);
  await make('a.mp4', '-c:v', 'libx264', '-pix_fmt', 'yuv420p');
  await make('b.mp4', '-c:v', 'libx264', '-pix_fmt', 'yuv422p');
  await make('c.mov', '-c:v', 'prores_ks', '-profile:v', '4444', '-pix_fmt', 'yuva444p10le');
  // Neither the film that does not exist nor the bare samples may fail the whole call; they are
  // just left out.
  const { codecs, facts } = await createMediaFacts().forPreview(folder, ['a.mp4', 'b.mp4', 'c.mov', 'gone.mp4', 'raw']);
  expect(codecs).toEqual({ 'b.mp4': { variant: 'h264', why: 'codec' }, 'c.mov': { variant: 'vp8', why: 'codec' } });
  expect(facts['a.mp4']).toEqual({
    duration: 1,
    width: 64,
    height: 36,
    framesPerSecond: 10,
    codec: 'h264',
    bitDepth: 8,
    hasAudio: false,
    hasAlpha: false,
  });

  const media = createMediaFacts();
  const copies = createPlayableCopies({ factsOf: media.factsOf, onError: () => undefined });
  for (const [path, { variant }] of Object.entries(codecs)) {
    const copy = await copies.copyOf(folder, path, variant, never);
    const made = (await media.factsOf(folder, copy))!;
    // A copy must itself need no conversion, or it would be no use to the browser. Only the vp8
    // one has transparency to keep.
    expect([whyConverted(made), made.video!.hasAlpha, made.seconds]).toEqual([undefined, variant === 'vp8', 1]);
  }
});

test('a photograph is made small and upright; another picture under its name is refused', async () => {
  const photo = sharp({ create: { width: 800, height: 400, channels: 3, background: 'red' } });
  const thumbnails = createImageThumbnails();
  // Orientation 6 means a quarter turn, so 800 × 400 is seen as 400 × 800; at 135 high that is
  // 67.5 wide, rounded to 68. The clone keeps the orientation off the picture that becomes the
  // PNG.
  const turned = await photo.clone().jpeg().withMetadata({ orientation: 6 }).toBuffer();
  const small = await thumbnails.get('photo', async () => turned, never);
  expect(await sharp(small).metadata()).toMatchObject({ format: 'jpeg', width: 68, height: 135 });
  const png = await photo.png().toBuffer();
  await expect(thumbnails.get('png', async () => png, never)).rejects.toThrow('Unsupported image');
});

test('shared work goes on until the last one has left', async () => {
  const work = createSharedWork<string>();
  const stopped: string[] = [];
  // Never finishes by itself: only the shared signal ends it, so an entry in `stopped` proves that
  // the run was aborted.
  const run = (signal: AbortSignal) =>
    new Promise<string>((_, fail) =>
      signal.addEventListener('abort', () => {
        stopped.push('stopped');
        fail(signal.reason as Error);
      }),
    );
  const [first, second] = [new AbortController(), new AbortController()];
  const results = [work.join('a', first.signal, run), work.join('a', second.signal, run)];
  for (const [at, one] of [first, second].entries()) {
    one.abort(new Error('left'));
    await expect(results[at]).rejects.toThrow('left');
    // After the first has left nothing is stopped (0), after the second the run is (1). `join`
    // counts down before its promise rejects, so this can be checked at once.
    expect(stopped).toHaveLength(at);
  }
});

test('a clip at the volume that is proposed is as loud as asked, and no louder than it can be', async () => {
  const played = { mediaStart: 1, duration: 1.5, playbackRate: 2 };
  const quiet = join(folder, 'quiet.wav');
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=f=1000:d=6,volume=0.4', quiet]);
  const before = await measureLoudness(quiet, played, never);
  const plan = planLoudness(before, { id: 'a', volume: 0, targetLufs: -26 });
  const louder = join(folder, 'louder.wav');
  await runFfmpeg(['-i', quiet, '-af', `volume=${plan.volume}`, louder]);
  // Adding 26 gives the distance from the target of -26 LUFS.
  expect(Math.abs((await measureLoudness(louder, played, never)).integratedLufs + 26)).toBeLessThan(0.5);
  expect(plan).toMatchObject({ limitedBy: null, changeDb: plan.gainDb });

  const peaks = { integratedLufs: -20, truePeakDbfs: -3 };
  // Going from -20 to -14 would take 6 dB, but the peak at -3 may rise only to -1, which leaves 2.
  const limited = planLoudness(peaks, { id: 'a', volume: 1, targetLufs: -14 });
  expect(limited).toMatchObject({ gainDb: 2, limitedBy: 'true-peak', projectedTruePeakDbfs: -1 });
  expect(() => planLoudness({ ...peaks, integratedLufs: -70 }, { id: 'a', volume: 1, targetLufs: -14 })).toThrow('#a');
});

test('levels that are ready after their project has gone do not bring its folder back', async () => {
  const project = join(folder, 'gone');
  await expect(keepLevels(project, '.waveform-cache/a.json', [])).rejects.toMatchObject({ code: 'ENOENT' });
  expect(existsSync(project)).toBe(false);
});
