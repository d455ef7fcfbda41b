/*
 * Follows one speed file in a temporary folder from estimates by thread count to a measured speed,
 * so the order of the calls matters.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createRemovalSpeed } from './removalSpeed.ts';

test('a computer is reckoned by its threads until it has shown its speed on enough frames of that size', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'speed-'));
  onTestFinished(async () => rm(folder, { recursive: true }));
  const speed = createRemovalSpeed(join(folder, 'cache/speed.json'));
  const [hd, uhd] = [
    { width: 1920, height: 1080 },
    { width: 2560, height: 1440 },
  ];
  const eight = await speed.secondsFor(1000, hd, 8);
  expect(eight.high / eight.low).toBeCloseTo(1.4 / 0.8);
  // Eight threads give 12 / 8 = 1.5, the divisor here. Four would give 3 but are held to 2.5; 32
  // would give 0.375 and are raised to 0.75.
  for (const [size, threads, times] of [
    [uhd, 8, 1.5],
    [hd, 4, 2.5 / 1.5],
    [hd, 32, 0.75 / 1.5],
  ] as const)
    expect((await speed.secondsFor(1000, size, threads)).low / eight.low).toBeCloseTo(times);

  // One frame too few, so nothing is kept.
  await speed.record(299, hd, 1000);
  expect(await speed.secondsFor(1000, hd, 8)).toEqual(eight);
  // 600,000 ms over 300 frames is 2 s each, hence 2,000 s for 1,000.
  await speed.record(300, hd, 600_000);
  expect(await speed.secondsFor(1000, hd)).toEqual({
    low: expect.closeTo(2000),
    high: expect.closeTo(2000),
    measured: true,
  });
  expect(await speed.secondsFor(1000, uhd)).toMatchObject({ measured: false });
});
