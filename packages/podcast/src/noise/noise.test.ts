/*
 * Tests the clean-up from its plan to its sound. The first test asks only which windows are
 * picked. The second builds a small project, stops a run halfway and lets another finish it, with
 * a cleaner that halves each number, so that cleaned parts can be told by their level. The last
 * gives the real cleaner speech with added noise. ffmpeg makes and reads the files, so what is
 * compared is decoded sound.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { EpisodeRow } from '@vantora/studio-contracts/podcast/episode.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { createProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { createKnownWords } from '@vantora/words/knownWords.ts';
import { createTranscriptStore } from '@vantora/words/transcriptStore.ts';
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { filmPrint, readRows, recordText } from '../episode/readEpisode.ts';
import { records } from '../projectPaths.ts';
import { cleanEpisode } from './cleanEpisode.ts';
import { noisePlan } from './noisePlan.ts';
import { createSoundCleaner } from './soundCleaner.ts';
import { channels, numbersIn, readSound } from './soundFormat.ts';

// The plan reaches 0.05 s past what is played: an end at 29.97 becomes 30.02 and touches window 1,
// one at 29.94 becomes 29.99 and stays in window 0. A span of no length picks nothing, not even
// the window around it.
test.each([
  { why: 'a fade reaches into the next window', kept: [[0, 30 - 0.03]], wanted: [0, 1] },
  { why: 'and not from further away', kept: [[0, 30 - 0.06]], wanted: [0] },
  { why: 'the last window is short', kept: [[61, 70]], wanted: [2] },
  { why: 'nothing is played', kept: [[4, 4]], wanted: [] },
])('windows to clean: $why', ({ kept, wanted }) => {
  const plan = noisePlan({ duration: 65, kept: kept.map(([start, end]) => ({ start: start!, end: end! })) });
  expect(plan.wanted.map(({ index }) => index)).toEqual(wanted);
  // The last window ends with the file at 65 s, not at 90.
  expect(plan.windows.at(-1)).toEqual({ index: 2, start: 60, end: 65 });
});

const { signal } = new AbortController();
const recording = 'podcast/media/talk.m4a';

/** An episode that plays most of a recording of 125 seconds, and music that somebody has added. */
async function makeProject() {
  const project = await mkdtemp(join(tmpdir(), 'vna-noise-'));
  onTestFinished(() => rm(project, { recursive: true }));
  for (const folder of ['analysis', '.vantora', 'podcast/media'])
    await mkdir(join(project, folder), { recursive: true });
  const sound = 'sine=frequency=300:beep_factor=4:sample_rate=48000:duration=125';
  await runFfmpeg(['-f', 'lavfi', '-i', sound, '-ac', '2', '-c:a', 'aac', join(project, recording)]);
  // The episode plays 35 to 120 s of the file, which needs windows 1 to 4; window 0 is left
  // unplayed.
  const rows: EpisodeRow[] = [{ kind: 'audio', src: recording, start: 0, duration: 85, mediaStart: 35, track: 0 }];
  const audio = (src: string) =>
    `<audio id="a" src="${src}" data-start="0" data-duration="85" data-media-start="35"></audio>`;
  const page = (src: string) =>
    `<div data-composition-id="film" data-duration="85">${audio(src)}${audio('music.mp3')}</div>`;
  const keep = [{ start: 35, end: 120 }];
  // In the episode's time: 36 s in the recording, less the 35 s that are skipped.
  const words = [{ text: 'Hello', start: 1, end: 2, src: recording, index: 0 }];
  // The print must match the page, since swapSounds renews it only where it did before.
  const film = filmPrint(page(recording));
  const record = recordText({ schema: 1, rows, words, duration: 85, keep, shift: 0, film });
  await writeFile(join(project, 'index.html'), page(recording));
  await writeFile(join(project, records.episode), record);
  return { project, page };
}

test('a clean-up that was stopped goes on where it was; the clean sound is in step, and has the words', async () => {
  const { page, project } = await makeProject();
  const store = createTranscriptStore();
  const hashOf = async (folder: string, path: string) =>
    hashFile(join(folder, path), (await stat(join(folder, path))).size);
  const known = createKnownWords({ store, hashOf, tell: () => {} });
  // These are in the file's own time, unlike the words in the record.
  await known.keep(project, recording, [{ text: 'Hello', start: 36, end: 37 }]);
  const clean = async (sound: Float32Array) => sound.map((value) => value / 2);
  // The share done never gets to 2, so a run without `stopAt` goes through to its end.
  const run = (stopAt?: number) => {
    const stop = new AbortController();
    return cleanEpisode(project, {
      ...{ hashOf, words: known, cleaner: { model: 'half', clean }, step: { label: 'Clean' } },
      writes: createProjectWrites({ historyOf: async () => undefined }),
      measured: () => {},
      signal: stop.signal,
      report: ({ done, total }) => done / total >= (stopAt ?? 2) && stop.abort(),
    });
  };
  // The wanted windows hold 95 s. After one of them 27 of 85 s are reported, after two 54, which
  // is past 0.6: the run stops with two windows finished.
  await expect(run(0.6)).rejects.toThrow('aborted');
  expect(await readFile(join(project, 'index.html'), 'utf8')).toBe(page(recording));
  const made = await run();
  // The second run takes over those two and cleans only the remaining two.
  expect(made).toMatchObject({ windows: 2, reused: 2 });

  const [to] = made.cleaned;
  const html = await readFile(join(project, 'index.html'), 'utf8');
  const episode = (await readRows(project))!;
  // The same page with one name changed: the music keeps its own.
  expect(html).toBe(page(to!));
  expect([episode.rows[0]!.src, episode.words[0]!.src, episode.film]).toEqual([to, to, filmPrint(html)]);
  // The transcript is found by the hash of the clean file's content, so this shows that the words
  // were copied to it.
  expect(await store.read(project, await hashOf(project, to!))).toMatchObject({
    words: [{ text: 'Hello', start: 36 }],
  });

  // Windows that are not played are as they were; the others are in step to the sample.
  for (const [start, factor] of [
    [10, 1],
    [59.5, 0.5],
    [89.9, 0.5],
    [118, 0.5],
    [121, 0.5],
  ] as const) {
    // 10 s lies in the unplayed window, 89.9 s runs across the seam at 90. 121 s is past what is
    // played but in the last window, which is cleaned whole.
    const part = { start, seconds: 0.3 };
    const [before, after] = [
      await readSound(join(project, recording), part, signal),
      await readSound(join(project, to!), part, signal),
    ];
    // Compared number by number, so a shift at a seam would show as well as a wrong level.
    const error = before.reduce((most, value, at) => Math.max(most, Math.abs(value * factor - after[at]!)), 0);
    expect(error, `at ${start} s`).toBeLessThan(0.001);
  }
});

test('between words the room falls silent, and the words are not late', async () => {
  const cleaner = createSoundCleaner();
  // Ends the cleaner's thread after the test, also where an expectation fails.
  onTestFinished(cleaner.end);
  const talk = join(import.meta.dirname, '../../../../dev/films/talk/assets/talk.mp4');
  const said = await readSound(talk, { start: 0, seconds: 25 }, signal);
  // Noise of up to 0.0125 either way, drawn anew for each number and so different on both sides.
  const noisy = said.map((value) => value + (Math.random() - 0.5) / 40);
  const clean = await cleaner.clean(noisy, signal);
  const power = (sound: Float32Array, [from, to]: [number, number]) =>
    sound.subarray(numbersIn(from), numbersIn(to)).reduce((sum, value) => sum + value ** 2, 0);
  expect(power(clean, [23, 24])).toBeLessThan(power(noisy, [23, 24]) / 50);
  // How well the clean sound matches the speech when read `late` samples further on. Times
  // `channels`, so that left is held against left.
  const fit = (late: number) => {
    const [from, to] = [numbersIn(3), numbersIn(6)];
    return said.subarray(from, to).reduce((sum, value, at) => sum + value * clean[from + at + late * channels]!, 0);
  };
  // At 48,000 samples a second, 24 are half a millisecond and 480 are ten. The best match must be
  // at index 2, no shift: a cleaner that gave its output one frame late would fail here.
  const fits = [-480, -24, 0, 24, 480].map(fit);
  expect(fits.indexOf(Math.max(...fits))).toBe(2);
});
