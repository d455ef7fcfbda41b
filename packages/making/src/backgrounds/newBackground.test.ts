/*
 * Makes real backgrounds for a small generated clip in the test kit's project, then checks what
 * was charged and how long the result lasts. `begin` sets up one project with one clip and returns
 * helpers that share both, so repeated calls of `behind` with the same length ask for the same
 * order. The last two tests need no project: they check how a length is divided into takes and
 * what the prompt for a drawn clip says.
 */
import { videoInfo } from '@vantora/ffmpeg/pieces/videoInfo.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openMaking } from '../making.testkit.ts';
import { backgroundPriceOf, makeBackground } from './newBackground.ts';
import { shotPrompt } from './plate.ts';
import { planTakes } from './takes.ts';

/**
 * The spacing of the pattern changes along both axes, so the picture does not simply repeat when
 * it is shifted. Its 19 seconds cover the longest background made here, 18.
 */
const wall = "color=s=240x96:r=8:d=19,format=gray,geq=lum='128+60*sin(X*X/97)+60*sin(Y*Y/53+X/9)'";

const still = 'crop=160:96:0:0';

async function begin(picture: string, agent?: { turn: () => Promise<string> }) {
  const { close, cost, parts, project, spent, tell } = await openMaking();
  onTestFinished(close);
  const file = join(project, 'assets/talk.mp4');
  await runFfmpeg(['-f', 'lavfi', '-i', `${wall},${picture}`, '-pix_fmt', 'yuv420p', file]);
  let rooms = 0;
  const behind = async (seconds: number, signal = new AbortController().signal) => {
    // Each call gets a new folder, because the work expects an empty one, while project and clip
    // stay the same.
    const folder = join(project, `room${++rooms}`);
    await mkdir(folder);
    const wish = { prompt: ' A harbour ', kind: 'video' as const, width: 160, height: 90 };
    const work = { file, span: { start: 0, end: seconds }, wish, folder, signal, onProgress: () => undefined };
    return makeBackground(project, work, { ...parts, agent, pollMs: 50 });
  };
  const price = async (seconds: number) =>
    backgroundPriceOf(
      { file, span: { start: 0, end: seconds }, wish: { kind: 'video' } },
      new AbortController().signal,
    );
  return { behind, charges: async () => (await spent()).length, cost, price, tell };
}

test('a background that was stopped while it was made is the same order at the next try, until it has its place', async () => {
  const { behind, charges, tell } = await begin(still);
  await tell('orders', { path: '/v3/models/videos/', method: 'GET', how: 'delay', seconds: 3 });
  const stop = new AbortController();
  const stopped = expect(behind(4, stop.signal)).rejects.toThrow();
  // The stop has to come after the charge and before the delayed answer: any earlier, and there
  // would be no order to find again.
  await expect.poll(charges, { timeout: 60_000 }).toBe(1);
  stop.abort();
  await stopped;
  const { file, forget } = await behind(4);
  expect([(await videoInfo(file)).duration, await charges()]).toEqual([5, 1]);
  // Clears the records of the order, so the same wish is charged anew below.
  await forget();
  await behind(4);
  expect(await charges()).toBe(2);
});

/**
 * The question about the look gets this answer too. It does not fit that schema, so the prompt is
 * built without a look.
 */
const never = { turn: async () => '{"accept": false, "reason": "a crowd stands in it"}' };

// In `crop=160:96:n:0`, `n` is the frame number: the crop moves one pixel a frame, so 8 of 160
// pixels a second, or 0.05 widths.
test.each([
  { why: 'a long one is several takes that fade into each other', camera: still, seconds: 18, takes: 2 },
  { why: 'for a camera that moves, two are made at once', camera: 'crop=160:96:n:0', seconds: 4, takes: 2 },
  {
    why: 'one that is no good is made once more, as its price has told',
    camera: still,
    seconds: 4,
    takes: 2,
    agent: never,
  },
])(
  '$why',
  async ({ agent, camera, seconds, takes }) => {
    const { behind, charges, cost, price } = await begin(camera, agent);
    const { credits, most } = await price(seconds);
    const { file, refusal } = await behind(seconds);
    expect((await videoInfo(file)).duration).toBeGreaterThanOrEqual(seconds);
    expect([refusal, await charges()]).toEqual([agent && 'a crowd stands in it', takes]);
    expect(await cost()).toBe(agent ? most : credits);
  },
  240_000,
);

test.each([
  { seconds: 15.2, moving: [15] },
  { seconds: 20, moving: [15, 5], still: [15, 6] },
  { seconds: 45, moving: [15, 15, 15], still: [15, 15, 5] },
])(
  'no take is ordered for a moment that the last picture can stay: $seconds s',
  ({ moving, seconds, still: standing }) => {
    const lengths = (moves: Parameters<typeof planTakes>[1]) => planTakes(seconds, moves).map((take) => take.seconds);
    expect(lengths([{ axis: 'x', rate: 0.1 }])).toEqual(moving);
    if (standing) expect(lengths(null)).toEqual(standing);
  },
);

test('a drawn clip gets a drawn background, and the camera is told once', () => {
  const look = {
    ...{ style: 'watercolour', capture: 'painted on paper', camera_height: 'low', camera_angle: 'level' },
    ...{ framing: 'wide shot', light: 'soft', brightness: 'bright', focus: 'deep', time_of_day: 'noon' },
  };
  // At a rate of -0.1 the speed is exactly 0.1, which is no longer `slowly` but `steadily`; the
  // minus sign makes it a pan to the right.
  const prompt = shotPrompt({ look, words: 'a harbour', move: { axis: 'x', rate: -0.1 }, continues: true });
  expect(prompt).toMatch(
    /^integrated.*pans to the right, steadily.*same unbroken shot.*Watercolour, not a photograph: the whole frame is painted on paper\. The view is close to the ground, held level.*in exactly that watercolour style.*only movement is the one described/,
  );
});
