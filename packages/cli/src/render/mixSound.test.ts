/*
 * Runs mixSound on short synthetic sounds and checks timing, loops, effects, lanes and loudness in
 * the samples that come out. The sources are made once in a temporary folder; `clip` describes how
 * one is played, and `listen` mixes the clips and decodes the result to mono at 8000 samples a
 * second. Since mixSound levels the whole mix, loudness is compared within one mix, not against
 * fixed values.
 */
import { nodeParameterTarget } from '@vantora/core/lanes/automation.ts';
import { useOwnFfmpeg } from '@vantora/ffmpeg/ownCopy.testkit.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { mixSound } from './mixSound.ts';
import { effectFilters } from './soundEffects.ts';
import type { HeardClip } from './soundGraph.ts';

const folder = mkdtempSync(join(tmpdir(), 'vantora-mix-'));
const rate = 8000;

beforeAll(async () => {
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=1000:d=3', join(folder, 'tone.wav')]);
  await runFfmpeg(['-i', join(folder, 'tone.wav'), '-af', 'pan=stereo|c0=c0|c1=c0', join(folder, 'wide.wav')]);
  // A tenth of a second of sound at each whole second.
  await runFfmpeg(['-f', 'lavfi', '-i', "aevalsrc='sin(6283*t)*lt(mod(t,1),0.1)/4':d=60", join(folder, 'beeps.m4a')]);
}, 60_000);
afterAll(() => rmSync(folder, { recursive: true }));

const clip = (more: Partial<HeardClip>): HeardClip => ({
  ...{ source: 'tone.wav', stream: 0, channels: 1, start: 0, end: 3, mediaStart: 0, rate: 1, loops: false },
  ...{ gain: 1, lanes: [], effects: null, fadeIn: 0, fadeOut: 0, fader: null, group: null },
  ...more,
});

async function listen(clips: HeardClip[], seconds: number): Promise<Int16Array> {
  // The name must end in .wav: mixSound swaps that ending to name its passing files, and would
  // otherwise write to and remove the output itself.
  const mix = join(folder, 'mix.wav');
  await mixSound(clips, mix, {
    seconds,
    fileOf: ({ source }) => join(folder, source),
    signal: new AbortController().signal,
  });
  const { output } = await runFfmpeg(['-i', mix, '-f', 's16le', '-ac', '1', '-ar', String(rate), 'pipe:1']);
  // Copied first, because a Buffer can be a view into larger memory, whose `buffer` would hold
  // foreign bytes.
  return new Int16Array(Uint8Array.from(output).buffer);
}

test('a talk that is cut into many pieces stays in step to its end, over gaps and overlaps', async () => {
  useOwnFfmpeg(); // an older one, which computers without their own export with
  onTestFinished(() => void vi.unstubAllEnvs());
  // Starts run 0, 0.4333, 0.8666, 1.2: pieces of 0.4 s leave gaps of 0.0333 s, and every third one
  // overlaps the next by 0.0666 s.
  const starts = Array.from({ length: 50 }, (_, at) => at * 0.4 + (at % 3) * 0.0333);
  const pieces = starts.map((start, at) =>
    clip({ source: 'beeps.m4a', start, end: start + 0.4, mediaStart: 58.85 - at }),
  );
  const samples = await listen(pieces, 21);
  const late = starts.map((start) => {
    const from = Math.round(start * rate);
    // Each piece begins 0.15 s before a whole second of its source, so its beep is due 0.15 s
    // after its start. Where no beep is found, -1 comes out about 0.15 s off and fails too.
    return Math.abs(samples.subarray(from).findIndex((sample) => Math.abs(sample) > 3000) / rate - 0.15);
  });
  // The last piece ends near 20.03 s, so the full length also proves that silence fills the rest.
  expect([samples.length, Math.max(...late) < 0.005]).toEqual([21 * rate, true]);
  expect(readdirSync(folder)).toEqual(['beeps.m4a', 'mix.wav', 'tone.wav', 'wide.wav']);
}, 120_000);

// `falls` bounds the drop in decibels. The tone is at 1000 Hz: a lowpass at 250 lies two octaves
// below it and takes about 24. For the amount, a quarter of -12 is -3 and three quarters are -9,
// which makes 6.
test.each([
  { type: 'gain', params: { gain: 0 }, moved: 'gain', from: 0, to: -12, falls: [11.5, 12.5] },
  { type: 'lowpass', params: { frequency: 20_000, q: 1 }, moved: 'frequency', from: 20_000, to: 250, falls: [22, 26] },
  { type: 'peaking', params: { frequency: 2000, gain: -20, q: 1 }, moved: 'q', from: 18, to: 0.1, falls: [16, 20] },
  {
    type: 'compressor',
    params: { threshold: 0, ratio: 20, knee: 0 },
    moved: 'threshold',
    from: 0,
    to: -40,
    falls: [15, 22],
  },
  { type: 'gain', params: { gain: -12 }, moved: 'amount', from: 0.25, to: 0.75, falls: [5.5, 6.5] },
])(
  'the $moved of a $type follows its lane',
  async ({ type, params, moved, from, to, falls }) => {
    const effects = JSON.stringify({ version: 1, nodes: [{ type, id: 'a', params, fromPreset: 'warm' }] });
    // An amount belongs to the preset that the node names in `fromPreset`; other lanes aim at the
    // node's own parameter.
    const lanes = [
      {
        target: moved === 'amount' ? 'preset:warm' : nodeParameterTarget('a', moved),
        points: [
          { t: 1, v: from },
          { t: 2, v: to },
        ],
      },
    ];
    const samples = await listen([clip({ start: 0.5, end: 3.5, effects, lanes })], 3.5);
    const level = (second: number) =>
      20 * Math.log10(Math.max(...samples.subarray(second * rate, (second + 0.2) * rate)));
    // A difference of levels cancels the gain that levelling gives the whole mix.
    const fall = level(1) - level(3);
    expect(fall).toBeGreaterThan(falls[0]!);
    expect(fall).toBeLessThan(falls[1]!);
  },
  60_000,
);

test('a loop turns round to its media start, also where it is entered further on', async () => {
  // In the last one and a half seconds those from 0.5 to 0.6 sound.
  const loop = clip({ source: 'beeps.m4a', mediaStart: 58.5, loops: true, looped: 1.7, end: 4 });
  const samples = await listen([loop], 4);
  const sounds = (second: number) => Math.max(...samples.subarray(second * rate, (second + 0.01) * rate)) > 3000;
  // The loop is 1.5 s long and entered 1.7 s on, so 0.2 s into its second round. Beeps fall at
  // 0.3, 1.8 and 3.3 s. Turning back to the start of the file instead would sound at 1.35 s.
  expect([0.2, 0.35, 1.35, 1.87, 2.35, 3.39].map(sounds)).toEqual([false, true, false, true, false, true]);
}, 60_000);

test('a sweep takes the same time for every octave', () => {
  const effects = JSON.stringify({ version: 1, nodes: [{ type: 'lowpass', id: 'a', params: {} }] });
  const points = [
    { t: 0, v: 100 },
    { t: 2, v: 10_000 },
  ];
  const filters = effectFilters(effects, [{ target: nodeParameterTarget('a', 'frequency'), points }], 's').join();
  // Halfway from 100 to 10,000 by octaves is 1000, the root of their product; a straight line
  // would pass 5050.
  expect(Number(/;1\.00 \S+ \w+ ([^;]+)/.exec(filters)?.[1])).toBe(1000);
});

test('a volume that jumps holds its level until then', async () => {
  const points = [
    { t: 0, v: 1 },
    { t: 2, v: 1 },
    { t: 2, v: 0.25 },
  ];
  const samples = await listen([clip({ lanes: [{ target: 'volume', points }] })], 3);
  const level = (second: number) => Math.max(...samples.subarray(second * rate, (second + 0.1) * rate));
  // Dividing by an early level removes the levelling gain. A slope down to 0.25 would already show
  // at 1.8 s.
  expect([1.8, 2.1].map((second) => (level(second) / level(0.2)).toFixed(2))).toEqual(['1.00', '0.25']);
}, 60_000);

test('a voice in one channel is as loud as the same in two', async () => {
  const samples = await listen([clip({ end: 1 }), clip({ source: 'wide.wav', channels: 2, start: 1, end: 2 })], 2);
  const level = (second: number) => Math.max(...samples.subarray(second * rate, (second + 0.5) * rate));
  // Spreading one channel over two at equal power would give about 0.71 here.
  expect(level(0.2) / level(1.2)).toBeCloseTo(1, 1);
}, 60_000);
