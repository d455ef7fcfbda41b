/*
 * Checks the picture of everybody side by side in three steps: where the tiles lie, which cameras
 * may fill them, and how each camera's picture is cropped and placed in its tile. The last test
 * runs splitCloseups twice, first without looks at faces and then with a fake look that gives each
 * camera its own face height.
 */
import type { CameraLabels } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { expect, test } from 'vitest';
import { madeWide, seatCameras, splitCloseups, splitTiles } from './madeWide.ts';

// With 5 pictures there are 3 columns and 2 rows. The last row holds two of 640, so it starts at
// (1920 - 1280) / 2 = 320.
test.each([
  { count: 2, tiles: ['960x1080 0,0', '960x1080 960,0'] },
  { count: 3, tiles: ['960x540 0,0', '960x540 960,0', '960x540 480,540'] },
  { count: 5, tiles: ['640x540 0,0', '640x540 640,0', '640x540 1280,0', '640x540 320,540', '640x540 960,540'] },
])('$count pictures side by side', ({ count, tiles }) => {
  const places = splitTiles(count, { width: 1920, height: 1080 });
  expect(places.map(({ height, width, x, y }) => `${width}x${height} ${x},${y}`)).toEqual(tiles);
});

const label = (camera: string, seat: number | null, more = {}) => ({ camera, seat, by: 'person' as const, ...more });
const clips = ['A', 'B', 'C', 'W'].map((camera) => ({ camera, rel: camera, start: 0, mediaStart: 0, duration: 9 }));
// Two seats with exactly one camera each are the least that gives a result. A second camera for
// seat 0 rules out both of them, and a label without `by: 'person'` does not count, so one seat is
// left in each of the last two cases.
test.each<{ why: string; labels: CameraLabels['labels']; cameras: string }>([
  { why: 'one camera for each', labels: [label('B', 1), label('A', 0)], cameras: 'AB' },
  {
    why: 'a camera shows everybody',
    labels: [label('A', 0), label('B', 1), label('W', null, { wide: true })],
    cameras: '',
  },
  { why: 'two cameras for one of three', labels: [label('A', 0), label('B', 0), label('C', 1)], cameras: '' },
  { why: 'the app has guessed', labels: [label('A', 0), { camera: 'B', seat: 1 }], cameras: '' },
])('whose pictures make the wide one: $why', ({ cameras, labels }) => {
  expect(
    seatCameras({ wide: null, seats: [], labels }, clips)
      .map(({ camera }) => camera)
      .join(''),
  ).toBe(cameras);
});

test('each picture fills its place and shows nothing beside it', async () => {
  const shot = { start: 2, end: 4, camera: madeWide, seat: null, zoom: 1, why: 'two people talking' };
  const frame = { width: 1920, height: 1080 };
  const order = { clips, frame, keep: [{ start: 0, end: 9 }], look: undefined, sizes: new Map() };
  const { signal } = new AbortController();
  const seats = ['A', 'B', 'C'].map((camera, seat) => ({ camera, seat }));
  const { closeups: shown } = await splitCloseups({ ...order, signal }, [shot], seats.slice(0, 2));
  expect(shown).toMatchObject([
    { camera: 'A', start: 2, duration: 2, crop: { x: 0.25, width: 0.5 }, split: true },
    { camera: 'B', start: 2, duration: 2 },
  ]);
  // Half of a 16:9 picture fills a tile of 960x1080. B's tile begins at 50%, and the hidden
  // quarter on its left moves the full-size picture back to 25%.
  expect(shown[1]!.style).toMatch(/left:25%;top:0%;width:100%;height:100%;.*inset\(0% 25% 0% 25%\)/);

  // Somebody sits further away, and somebody is not found.
  const heights: Record<string, number> = { A: 0.3, B: 0.2 };
  // An empty list means that a look found nobody, which makes C faceless; undefined would not
  // count as a look.
  const look = async (rel: string) => {
    const h = heights[rel];
    return h ? [{ x: 0.4, y: 0.3, w: 0.1, h, score: 1, embedding: [1] }] : [];
  };
  const sizes = new Map(seats.map(({ camera }) => [camera, frame]));
  const { closeups: framed, faceless } = await splitCloseups({ ...order, look, sizes, signal }, [shot], seats);
  // Face height over crop height is the share of the tile that a face takes. It has to agree for
  // both, although A's face is half as tall again as B's.
  const [a, b] = framed.map(({ camera, crop }) => heights[camera]! / crop!.height);
  expect(a).toBeCloseTo(b!, 2);
  expect(faceless).toEqual(['C']);
});
