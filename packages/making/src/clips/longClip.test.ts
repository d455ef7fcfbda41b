import { grayFrames } from '@vantora/ffmpeg/pieces/grayFrames.ts';
import { videoInfo } from '@vantora/ffmpeg/pieces/videoInfo.ts';
import type { CreationRow, VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createCreations } from '../creations.ts';
import { openMaking } from '../making.testkit.ts';

/** Of a boat, told in stretches. */
const film = (...lengths: number[]): VideoRequest => ({
  kind: 'video',
  prompt: 'A boat',
  segments: lengths.map((duration, at) => ({ prompt: `The boat, part ${at + 1}`, duration })),
});

async function begin() {
  const making = await openMaking();
  const { parts, project, spent } = making;
  onTestFinished(making.close);
  const launch = () => {
    const stop = new AbortController();
    onTestFinished(() => stop.abort());
    const creations = createCreations({ ...parts, changed: () => undefined, signal: stop.signal, pollMs: 50 });
    return { ...creations, kill: () => stop.abort() };
  };
  const settled = async ({ settled: ended }: ReturnType<typeof launch>, id: string) =>
    (await ended(project, id)) as CreationRow;
  return { ...making, launch, settled, charges: async () => (await spent()).length };
}

/** How much each picture differs from the one before. */
async function changes(file: string): Promise<number[]> {
  const { frames } = await grayFrames(file, { start: 0, seconds: 60, rate: 24 });
  return frames.slice(1).map((frame, at) => {
    const before = frames[at]!;
    return frame.reduce((sum, value, pixel) => sum + Math.abs(value - before[pixel]!), 0) / frame.length;
  });
}

test('pieces make one take without a jump, and whoever is killed or stops in between pays for none of them twice', async () => {
  const { charges, launch, project, settled } = await begin();
  const id = randomUUID();
  const first = launch();
  void first.generate(project, film(5, 5, 5), { id, via: 'tool' });
  await vi.waitFor(async () => expect(await charges()).toBe(2), { timeout: 60_000, interval: 20 });
  first.kill();

  // What was ordered comes; nothing is ordered for somebody who is not there.
  const second = launch();
  await second.list(project);
  const part = await settled(second, id);
  expect([part.state, part.message, await charges()]).toEqual([
    'done',
    expect.stringMatching(/^Piece 3 of 3 was not begun\. The clip so far is 12\.7\d s\. .*continue_from "assets/),
    2,
  ]);

  const wish = { kind: 'video', prompt: 'It lands', duration: 5, continue_from: part.files[0]!.path } as const;
  const next = randomUUID();
  await second.generate(project, wish, { id: next, via: 'tool' });
  const [longer, ...pieces] = (await settled(second, next)).files;
  expect([pieces.length, await charges()]).toEqual([1, 3]);
  const clip = join(project, longer!.path);
  expect((await videoInfo(clip)).duration).toBeCloseTo(16.5, 0);
  // The camera of the first piece moves; nothing moves more than that.
  const seen = await changes(clip);
  expect(Math.max(...seen.slice(100))).toBeLessThanOrEqual(Math.max(...seen.slice(0, 100)));

  await second.generate(project, film(5, 5, 5), { id, via: 'tool' });
  const whole = await settled(second, id);
  expect([whole.message, whole.files.length, await charges()]).toEqual([null, 4, 4]);
}, 300_000);

test('a clip is made again at 2k from its own requests, once', async () => {
  const { charges, launch, project, settled } = await begin();
  const creations = launch();
  const [id, larger] = [randomUUID(), randomUUID()];
  await creations.generate(project, film(5, 5), { id, via: 'tool' });
  const [clip] = (await settled(creations, id)).files;
  const wish = { kind: 'video', prompt: 'A boat', finish_2k: clip!.path } as const;
  for (let times = 0; times < 2; times++) {
    await creations.generate(project, wish, { id: larger, via: 'tool' });
    const { files, message } = await settled(creations, larger);
    expect([message, files[0]!.path, await charges()]).toEqual([null, expect.stringMatching(/ 2k\.mp4$/), 4]);
    const [before, after] = await Promise.all([clip!, files[0]!].map(({ path }) => videoInfo(join(project, path))));
    expect([after!.width, after!.frames]).toEqual([before!.width * 1.5, before!.frames]);
  }
  await creations.generate(project, { ...wish, finish_2k: 'assets/none.mp4' }, { id: randomUUID(), via: 'tool' });
  const refused = (await creations.list(project)).at(-1);
  expect([refused!.message, await charges()]).toEqual([expect.stringContaining('only a Zentrik Tessel clip'), 4]);
}, 300_000);
