/*
 * Runs the camera script of the app in a bare VM context and checks its arithmetic from outside.
 * The script puts its functions on the `window` object that it is given, and both the round trip
 * and the merging of pushes are then tested on that one shared object.
 */
import { readFile } from 'node:fs/promises';
import { runInNewContext } from 'node:vm';
import { beforeAll, expect, test } from 'vitest';

interface Move {
  start: number;
  duration: number;
  kind: string;
  zoom: number;
}
interface State {
  cz: number;
  m: number;
}
interface ReelCamera {
  PROF: Record<string, (u: number) => number>;
  camFromSegments: (base: object, segments: object[], distance: number) => { at: (t: number) => State };
  project: (state: State, x: number, y: number, distance: number) => { x: number; y: number; k: number };
  unproject: (state: State, x: number, y: number, distance: number) => { x: number; y: number };
  mergePushes: (moves: Move[]) => Move[];
}

let camera: ReelCamera;
beforeAll(async () => {
  const window = {} as { REEL_CAMERA: ReelCamera };
  const script = new URL('../../../../app/resources/clip-camera/reel-camera.js', import.meta.url);
  runInNewContext(await readFile(script, 'utf8'), { window });
  camera = window.REEL_CAMERA;
});

test('what the camera shows can be traced back to where it is', () => {
  const moves = [
    { t0: 1, dur: 2, m: 0.5, px: 40, ty: 12 },
    { t0: 2, dur: 0, prof: 'step', m: 0.25 },
  ];
  const { at } = camera.camFromSegments({ m: 1 }, moves, 900);
  expect(at(0.5)).toMatchObject({ m: 1, cz: 0 });
  // Both moves are over by 4, and their `m` adds to that of the base: 1 + 0.5 + 0.25 = 1.75.
  expect(at(4).m).toBeCloseTo(1.75);
  // At 2.2 the first move is still under way and the step has been taken, so the way back is tried
  // in mid-move.
  const shown = camera.project(at(2.2), 300, 200, 900);
  expect(shown.k).toBeCloseTo(at(2.2).m);
  const back = camera.unproject(at(2.2), shown.x, shown.y, 900);
  expect([back.x, back.y]).toEqual([expect.closeTo(300), expect.closeTo(200)]);
  expect([camera.PROF.arrive!(1), camera.PROF.swing!(0.25), camera.PROF.swing!(0.2499)]).toEqual([
    1,
    0.354,
    expect.closeTo(0.354, 2),
  ]);
});

const push = (start: number, end: number, zoom = 1.2): Move => ({ start, duration: end - start, kind: 'push', zoom });
const cut: Move = { start: 1.5, duration: 0, kind: 'cut', zoom: 1 };
// Pushes may come unsorted. A pause of 1 s (1 to 2) is bridged, one of 1.5 s (1 to 2.5) is not,
// and the merged push has the zoom 1.4 of its two, 1.4 and 1.2.
test.each([
  ['close pushes are one', [push(2, 3, 1.4), push(0, 1)], [push(0, 3, 1.4)]],
  ['a cut keeps them apart', [push(0, 1), cut, push(2, 3)], [push(0, 1), cut, push(2, 3)]],
  ['so does a long pause', [push(0, 1), push(2.5, 3)], [push(0, 1), push(2.5, 3)]],
])('%s', (_, moves, merged) => expect(camera.mergePushes(moves)).toEqual(merged));
