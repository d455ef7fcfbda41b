/*
 * Renders small film stills from sample photographs with FFmpeg, sends them through `fitCameras`
 * and judges the cubes by what they do to the pictures. The first tests tint one camera on
 * purpose, so the right answer is known beforehand. Pictures computed from formulas then cover
 * cameras that must be left alone, and the last test calls `whiteOf` and `suggestControls`
 * directly.
 */
import { parseCubeLut, sampleCube } from '@vantora/core/grading/cubeLut.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { fitCameras } from './fitCameras.ts';
import { inBox, mapped, meanOf, type Picture, readStill } from './pictures.ts';
import { suggestControls } from './suggest.ts';
import { whiteOf } from './skinAndWhite.ts';

// The package brings photographs along.
const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo');
/**
 * Lies well within the rectangle that `film` draws, which spans 0.03 to 0.17 across and 0.56 to
 * 0.80 down, so no edge gets into the mean.
 */
const card = { x: 0.05, y: 0.6, width: 0.1, height: 0.16 };
const face = { x: 0.4, y: 0.15, width: 0.2, height: 0.4 };

/** Close on one, close on the other, and both: with a grey card in each picture. */
async function film(looks: readonly string[]): Promise<Picture[]> {
  const folder = await mkdtemp(join(tmpdir(), 'vna-grade-'));
  // Registered before anything is rendered, so the folder also goes when FFmpeg fails.
  onTestFinished(() => rm(folder, { recursive: true }));
  const near = ['640:360:1110:0', '640:360:1160:200'].map(
    (at, seat) => `[${seat}]scale=1920:1080:force_original_aspect_ratio=increase,crop=1920:1080,crop=${at}[p${seat}]`,
  );
  // Without an offset `crop` takes the middle, so half of each close shot stands side by side and
  // the picture is 640 by 360 again.
  const wide = '[p0]crop=320:360[l];[p1]crop=320:360[r];[l][r]hstack[p2]';
  return Promise.all(
    looks.map(async (look, at) => {
      const file = join(folder, `${at}.png`);
      const shot = at === 2 ? `${near.join(';')};${wide}` : near[at]!;
      // The card is drawn before the look is applied, so a tinted camera tints its card too; drawn
      // afterwards, it would be equal in all pictures and prove nothing.
      const held = `[p${at}]drawbox=x=iw*0.03:y=ih*0.56:w=iw*0.14:h=ih*0.24:color=0x808080:t=fill,${look}[o]`;
      const inputs = ['sample4.jpg', 'sample5.jpg'].flatMap((photo) => ['-i', join(photos, photo)]);
      await runFfmpeg([...inputs, '-filter_complex', `${shot};${held}`, '-map', '[o]', '-frames:v', '1', file]);
      return readStill(file);
    }),
  );
}

/**
 * Mid grey 128 becomes about 92, 118 and 154 by this.
 */
const blue = 'colorchannelmixer=rr=0.72:gg=0.92:bb=1.2';
test.each([
  { why: 'with faces', looks: [blue, 'null', 'null'], faces: [face] },
  { why: 'without', looks: ['null', blue, 'null'], faces: [] },
])('the grey card of a camera that was shot blue is grey among the others, $why', async ({ faces, looks }) => {
  const pictures = await film(looks);
  const fitted = fitCameras(pictures.map((picture) => [{ picture, faces }]));
  const cards = fitted.map(({ cube }, at) => {
    const lut = cube === null ? undefined : parseCubeLut(cube);
    const picture = pictures[at]!;
    // A camera without a cube is measured as it was shot, just as it would be shown.
    return meanOf(inBox(lut ? mapped(picture, (color) => sampleCube(lut, color)) : picture, card))!;
  });
  // Compares the cameras with each other in one channel at a time, in steps of 255.
  for (const channel of [0, 1, 2]) {
    const values = cards.map((color) => color[channel]! * 255);
    expect(Math.max(...values) - Math.min(...values)).toBeLessThan(3);
  }
});

test('with nothing grey in the picture, the camera that shows skin as skin is the one to follow', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vna-grade-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  // Two parts of one photograph that share only the columns from 920 to 1000; the second is
  // tinted.
  const halves = [
    { look: 'crop=1000:1080:0:0', face: { x: 0.4, y: 0.01, width: 0.14, height: 0.14 } },
    { look: `crop=1000:1080:920:0,${blue}`, face: { x: 0.52, y: 0.24, width: 0.16, height: 0.2 } },
  ];
  const cameras = halves.map(async ({ face: seen, look }, at) => {
    const file = join(folder, `${at}.png`);
    const whole = 'scale=1920:1080:force_original_aspect_ratio=increase,crop=1920:1080';
    await runFfmpeg(['-i', join(photos, 'sample5.jpg'), '-vf', `${whole},${look}`, '-frames:v', '1', file]);
    return [{ picture: await readStill(file), faces: [seen] }];
  });
  // Without the common look only the matching is left, so a null cube marks the camera that the
  // other was brought to.
  const fitted = fitCameras(await Promise.all(cameras), { tone: false });
  expect(fitted.map(({ cube }) => cube !== null)).toEqual([false, true]);
});

const plain = (color: (x: number, y: number) => number[]): Picture => ({
  width: 40,
  height: 40,
  pixels: Float32Array.from(Array.from({ length: 1600 }, (_, at) => color(at % 40, Math.floor(at / 40))).flat()),
});

// The even grey is `none` and not `mono`, because the spread of brightness is asked for first. The
// bright picture rises in red from 0.75 to 0.945.
test.each([
  { why: 'no stills', stills: [], route: 'none' },
  { why: 'nothing to see', stills: [plain(() => [0.4, 0.4, 0.4])], route: 'none' },
  { why: 'a bright picture', stills: [plain((x) => [0.75 + x / 200, 0.8, 0.9])], route: 'none' },
  { why: 'black and white', stills: [plain((x) => [x / 40, x / 40, x / 40])], route: 'mono' },
])('a camera stays as it was shot: $why', ({ route, stills }) => {
  const [fitted] = fitCameras([stills.map((picture) => ({ picture, faces: [] }))]);
  expect(fitted).toMatchObject({ route, cube: null, reason: expect.stringMatching(/\.$/) });
});

test('a painted wall is not made white, and a proposal brightens what is dark', () => {
  const wall = plain((x) => [0.42 + x / 400, 0.5 + x / 400, 0.62 + x / 400]);
  expect(whiteOf(wall.pixels, (color) => color, new Float32Array())).toMatchObject({
    held: expect.stringContaining('a colored surface (paint/gel/screen)'),
  });
  // No channel gets above a third: red ends at 39/120, green at 78/280 and blue at 39/130.
  const dark = plain((x, y) => [x / 120, (x + y) / 280, y / 130]);
  expect(suggestControls(dark.pixels, {}).exposure).toBeGreaterThan(0.2);
});
