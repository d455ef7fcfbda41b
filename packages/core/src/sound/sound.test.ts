/*
 * Runs the sound code on signals made by arithmetic, so that the expected levels and tempo can be
 * worked out by hand. The two functions that write effects and lanes are also given their own
 * output: a second run has to replace what the first one wrote, not add to it. Tables of inputs
 * and answers cover the smaller calculations. `toBeCloseTo` with 0 digits lets a value be off by
 * less than 0.5.
 */
import { expect, test } from 'vitest';
import { parseAutomationFile, laneValueAt } from '../lanes/automation.ts';
import { parseChainFile, readChain } from '../lanes/effectChain.ts';
import { automationTargetRange } from '../lanes/targetRange.ts';
import { analyzeBeats, BEAT_RATE } from './beats.ts';
import { takenAtFullLevel } from './compression.ts';
import { carveDuckParams, readCarveSettings } from './carveSettings.ts';
import { applyLeveller, makeRoomForVoice } from './writeCarve.ts';

const RATE = 16_000;
/** A tone for every stretch of `loud`, silence between. */
const tone = (seconds: number, hertz: number, loud: [number, number, number][]) =>
  Float32Array.from({ length: seconds * RATE }, (_, at) => {
    // A stretch holds its start but not its end, so stretches that touch share no sample; where
    // two overlap, the first counts.
    const volume = loud.find(([from, to]) => at / RATE >= from && at / RATE < to)?.[2] ?? 0;
    return volume * Math.sin((2 * Math.PI * hertz * at) / RATE);
  });
const empty = { chain: readChain(null), automation: { version: 1 as const, lanes: [] } };

test('music goes down while somebody speaks, and comes back', () => {
  const voice = tone(10, 1200, [[2, 5, 0.4]]);
  const bed = tone(10, 300, [[0, 10, 0.4]]);
  const once = makeRoomForVoice(empty, { voice, bed, rate: RATE, strength: 0.5 });
  // The gain is added after the peaking cuts and lanes keep that order, so the last lane is the
  // duck. Its `duckDb` is 24 * 0.5 = 12, hence the bound of -10 below.
  const duck = once.automation.lanes.at(-1)!;
  expect(laneValueAt(duck, 1)).toBeCloseTo(0, 0);
  expect(laneValueAt(duck, 4)).toBeLessThan(-10);
  expect(laneValueAt(duck, 9)).toBeCloseTo(0, 0);
  expect(once.chain.nodes.find(({ params }) => params.frequency === 1300)).toBeDefined();
  expect(once.automation.lanes.every(({ points }) => points.length < 30)).toBe(true);

  // Nodes marked `fromCarve` are dropped before new ids are picked, so the second run arrives at
  // the same ids.
  const again = makeRoomForVoice(once, { voice, bed, rate: RATE, strength: 0.5 });
  expect(again).toEqual(once);
  expect(parseChainFile(JSON.stringify(once.chain))).toEqual(once.chain);
  expect(parseAutomationFile(JSON.stringify(once.automation))).toEqual(once.automation);
});

test('soft passages are raised to the loud ones, before the limiter', () => {
  const samples = tone(8, 500, [
    [0, 4, 0.5],
    [4, 8, 0.2],
  ]);
  const chain = parseChainFile('{"version":1,"nodes":[{"type":"peaking","id":"a"},{"type":"limiter","id":"b"}]}');
  const levelled = applyLeveller({ ...empty, chain }, { samples, rate: RATE }, 1)!;
  expect(levelled.chain.nodes.map(({ type }) => type)).toEqual(['peaking', 'gain', 'limiter']);
  const lane = levelled.automation.lanes[0]!;
  // From 0.5 down to 0.2 is 20 * log10(2.5), about 8 dB. Strength 1 makes up all of it, and it
  // stays under the limit of 12.
  expect(laneValueAt(lane, 6)! - laneValueAt(lane, 2)!).toBeCloseTo(8, 0);
  expect(applyLeveller(levelled, { samples, rate: RATE }, 1)).toEqual(levelled);
  expect(automationTargetRange(lane.target, levelled.chain)).toMatchObject({ label: 'Gain · Gain', max: 24 });
});

// An old `maxCutDb` of 10 reads as (10 - 2) / 16 = 0.5. Only the boolean false disables, so the
// string 'false' does not.
test.each([
  [
    { maxCutDb: 10, source: 'voice' },
    { enabled: true, sources: ['voice'], strength: 0.5 },
  ],
  [
    { strength: '2', sources: ['a', '', 3], enabled: 'false' },
    { enabled: true, sources: ['a'], strength: 1 },
  ],
  [null, { enabled: true, sources: [], strength: 0.5 }],
])('carve settings %j', (written, read) => expect(readCarveSettings(written)).toEqual(read));

// 1 + 6 * 0.25 = 2.5 rounds up to 3, and 5.5 to 6; NaN counts as 0.5, which gives 4.
test.each([
  [0.25, 3],
  [0.75, 6],
  [NaN, 4],
])('a strength of %d cuts in %d places', (strength, bands) => expect(carveDuckParams(strength).bands).toBe(bands));

test('a click track: its tempo, its beats, and nothing where there is no music', () => {
  const length = 30 * BEAT_RATE;
  const clicks = new Float32Array(length);
  const beats = Array.from({ length: 57 }, (_, at) => 0.7 + at * 0.5);
  for (const beat of beats) {
    for (let at = 0; at < 800; at += 1)
      clicks[Math.round(beat * BEAT_RATE) + at] = Math.exp(-at / 150) * Math.sin(at * 0.3 + 1);
  }
  const { bpm, beatTimes, bpmConfidence } = analyzeBeats({ channels: [clicks], sampleRate: BEAT_RATE });
  expect(bpm).toBeCloseTo(120, 0);
  expect(bpmConfidence).toBe('high');
  const late = beatTimes.map((time) => Math.min(...beats.map((beat) => Math.abs(beat - time))));
  expect(Math.max(...late)).toBeLessThan(0.03);
  // Without this an empty list would pass, as the maximum of nothing is -Infinity. One beat may be
  // missed.
  expect(beatTimes.length).toBeGreaterThanOrEqual(beats.length - 1);

  let seed = 7;
  // Noise from a fixed seed, the same in each run, between -1 and 1.
  const hiss = Float32Array.from(clicks, () => (seed = (seed * 16_807) % 2_147_483_647) / 2 ** 30 - 1);
  for (const sound of [new Float32Array(length), hiss]) {
    const heard = analyzeBeats({ channels: [sound], sampleRate: BEAT_RATE });
    expect(heard).toEqual({ beatTimes: [], beatStrengths: [], bpm: null, bpmConfidence: 'uncertain' });
  }
});

// Without a knee the sum is plain: -30 + 30 / 4 = -22.5. The third bend ends at -24 + 30 = 6 dB,
// so it is measured at full level instead.
test.each([
  { threshold: -30, knee: 0, ratio: 4, taken: -22.5 },
  { threshold: -24, knee: 12, ratio: 4, taken: -13.6 },
  // The bend goes on beyond the loudest sound.
  { threshold: -24, knee: 30, ratio: 4, taken: -4 },
  { threshold: -24, knee: 12, ratio: 1, taken: 0 },
])(
  'a compressor from $threshold dB with a knee of $knee takes $taken dB of the loudest sound',
  ({ taken, ...press }) => {
    expect(takenAtFullLevel(press)).toBeCloseTo(taken, 0);
  },
);
