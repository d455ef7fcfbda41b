/*
 * Checks how faces decide what a camera shows, with made-up looks in place of real pictures. Most
 * tests run closeups on pieces of one camera and compare the spans that are left or the crops; the
 * others call cameraPerson and shotsWithCauses directly. The faces' embeddings point along
 * separate axes, so two persons have nothing in common.
 */
import { expect, test } from 'vitest';
import { cameraPerson } from './cameraPerson.ts';
import { closeups } from './closeups.ts';
import type { SeenFace } from './seenFaces.ts';
import { shotsWithCauses } from './shotsWithCauses.ts';

/** Faces of one person are alike. */
const face = (person: number, x = 0.4, w = 0.2): SeenFace => ({
  ...{ x, y: 0.2, w, h: 0.3, score: 0.9 },
  embedding: [0, 1, 2].map((at) => (at === person ? 1 : 0)),
});
/**
 * Episode time is recording time less 90 here: a look at 104 falls on second 14 of the episode.
 */
const piece = { camera: 'A', rel: 'A.mp4', seat: 0, start: 10, duration: 20, mediaStart: 100, zoom: 1 };
/**
 * With hasWide a piece may lose the parts where its person is not seen.
 */
const order = {
  ...{ pieces: [piece], sizes: new Map([['A', { width: 1920, height: 1080 }]]), frame: { width: 1920, height: 1080 } },
  ...{ hasWide: true, boundaries: [10, 13.4, 13.9, 20.2, 21, 30], signal: new AbortController().signal },
};
const spans = (pieces: { start: number; duration: number; mediaStart: number }[]) =>
  pieces.map(({ duration, mediaStart, start }) => [start, duration, mediaStart].map((time) => +time.toFixed(3)));

// Looks at 104 to 108 find nobody, which is 14 to 18 in the episode. The piece stops at 13.9, the
// last word edge before that, and resumes at 20.2, the first one after the face is seen again at
// 20.
test.each([
  { why: 'a face that one look misses', missing: [106], left: [[10, 20, 100]] },
  {
    why: 'a face that is gone for longer, from word to word',
    missing: [104, 106, 108],
    left: [
      [10, 3.9, 100],
      [20.2, 9.8, 110.2],
    ],
  },
  {
    why: 'somebody else in the place of the person',
    missing: [104, 106, 108, 110, 112, 114, 116, 118, 120],
    other: 1,
    left: [[10, 3.9, 100]],
  },
])('$why', async ({ left, missing, other }) => {
  const look = async (_rel: string, t: number) => {
    if (!missing.includes(t)) return [face(0)];
    // An empty list is a look that found nobody; undefined would be dropped as no look at all.
    return other === undefined ? [] : [face(other)];
  };
  // The person is known from other pieces of the camera.
  const before = { ...piece, start: 0, duration: 10, mediaStart: 0 };
  // The other person can turn up in nine looks, so the first needs more than eighteen to stay
  // clear under clearShare. This long piece supplies them.
  const longBefore = { ...before, mediaStart: 40, duration: 40 };
  const shown = await closeups({ ...order, look, pieces: [longBefore, before, piece] });
  // The two earlier pieces show their person throughout and give one part each, so they are
  // skipped.
  expect(spans(shown.slice(2))).toEqual(left);
});

test('a close-up keeps its crop until the head leaves it, and an upright one stands on the face', async () => {
  const look = async (_rel: string, t: number) => [face(0, t < 110 ? 0.4 : t < 130 ? 0.42 : 0.7)];
  const pieces = [100, 110, 130].map((mediaStart) => ({ ...piece, mediaStart, duration: 8, zoom: 1.25 }));
  const [first, second, third] = await closeups({ ...order, look, pieces });
  expect(first!.crop).toEqual({ x: 0.1, y: 0.014, width: 0.8, height: 0.8 });
  expect(first!.style).toContain('left:-12.5%;top:-1.75%;width:125%;height:125%');
  // The face moves by 0.02, which is 0.025 of the crop's width and within stillWithin, so the very
  // same box is handed on.
  expect(second!.crop).toBe(first!.crop);
  // The crop stops at the picture's edge, 1 - 0.8 = 0.2. That is 0.125 of its width away from the
  // held one, just over the 0.12 allowed.
  expect(third!.crop!.x).toBeCloseTo(0.2);
  const [upright] = await closeups({ ...order, look, frame: { width: 1080, height: 1920 } });
  expect(upright!.crop!.x + upright!.crop!.width / 2).toBeCloseTo(0.52);
});

test('whom a camera shows: who is seen most often, and of two the nearer one', () => {
  const looks = [
    [face(0), face(1, 0.7, 0.3)],
    [face(0), face(1, 0.7, 0.3)],
  ].map((faces, t) => ({ t, faces }));
  // Both are seen twice, so the area decides: 0.09 against 0.06. It is not aimed, as 0.09 falls
  // short of 1.6 times 0.06.
  expect(cameraPerson(looks)).toEqual({ person: [0, 1, 0], clear: false, aimed: false });
  // Three more looks make it five against two, and two is less than half of five.
  expect(cameraPerson([...looks, ...[2, 3, 4].map((t) => ({ t, faces: [face(0)] }))])).toMatchObject({ clear: true });
  expect(cameraPerson([{ t: 0, faces: [] }])).toBeNull();
});

test('where the face is gone the plan names the camera of everybody, and not for a moment at the end', () => {
  const planned = [
    { start: 0, end: 10, camera: 'A', seat: 0, zoom: 1, why: 'speaks' },
    { start: 10, end: 20, camera: 'B', seat: 1, zoom: 1, why: 'speaks' },
  ];
  const pieces = [
    { camera: 'A', start: 0, duration: 4 },
    { camera: 'A', start: 7, duration: 3 },
    { camera: 'B', start: 10, duration: 9.7 },
  ];
  // The gap from 4 to 7 goes to the wide camera, while the last 0.3 seconds stay with B.
  expect(shotsWithCauses(planned, pieces, 'W').map(({ camera, cause, end }) => `${camera} ${end} ${cause}`)).toEqual([
    'A 4 speaker change',
    'W 7 face out of frame',
    'A 10 face back in frame',
    'B 20 speaker change',
  ]);
});
