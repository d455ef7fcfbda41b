/*
 * Checks the decisions behind a re-performance on made-up numbers: how shots are cut into pieces,
 * where two takes are joined, how many takes are still owed, which take is picked and what part of
 * the picture is covered. Small builders make the input: `signed` gives flat grey pictures,
 * `moving` a head that swings along a sine, and `take` and `piece` wrap such tracks as a job would
 * hold them. Only `leakTest` needs something that looks at video, and it is handed a function that
 * answers from the time alone.
 */
import { expect, test } from 'vitest';
import { missingTakes } from './answers.ts';
import { driftOf, type HeadTrack } from './headTrack.ts';
import type { ReperformPiece } from './job.ts';
import { leakTest } from './leakTest.ts';
import { faceBoxes } from './motionGuide.ts';
import { pickTake } from './pickTakes.ts';
import { planPieces } from './planPieces.ts';
import { planSeams, seamFrames, type SignedPiece } from './seamPlan.ts';

// The second shot has 584 frames. Six pieces of 116 would share only about 22 frames at a join,
// less than the 30 asked for below; seven at full length share 38, hence P1a to P1g.
test('pieces cover each shot, reach no further than a take, and overlap', () => {
  const shots = [
    { start: 0, end: 116 },
    { start: 116, end: 700 },
  ];
  const pieces = planPieces(shots);
  expect(pieces.map(({ name }) => name)).toEqual(['P0a', 'P1a', 'P1b', 'P1c', 'P1d', 'P1e', 'P1f', 'P1g']);
  for (const [at, piece] of pieces.entries()) {
    const shot = shots[piece.shot]!;
    const before = pieces[at - 1];
    expect([piece.use <= 116, piece.end - piece.start]).toEqual([true, piece.use]);
    // With 8 seam frames this is 30. `planSeams` keeps 8 frames away from both ends of an overlap,
    // so a shorter one leaves it little choice of place.
    if (before?.shot === piece.shot) expect(before.end - piece.start).toBeGreaterThanOrEqual(4 * seamFrames - 2);
    else expect(piece.start).toBe(shot.start);
    if (pieces[at + 1]?.shot !== piece.shot) expect(piece.end).toBe(shot.end);
  }
});

/** Each frame is as grey as `greyAt` says. */
const signed = (name: string, start: number, end: number, greyAt: (frame: number) => number): SignedPiece => ({
  ...{ name, shot: 0, start, end, use: end - start, file: `${name}.mp4`, offset: 0 },
  signature: Array.from({ length: end - start }, (_, at) => Uint8Array.of(greyAt(start + at))),
});

// First case: the overlap 40 to 100 is searched from 48 to 92, the alike run starts at 70, and its
// middle is 74. With equal differences the first run wins, 48 + 4 = 52. An overlap from 88 is too
// short for margins of 8, so they shrink to 2 and the seam is 90 + 4 = 94.
test.each([
  {
    why: 'where both are alike',
    start: 40,
    seam: 74,
    differs: (frame: number) => (frame >= 70 && frame < 78 ? 0 : 90),
  },
  { why: 'the first of equal places', start: 40, seam: 52, differs: () => 9 },
  { why: 'also in a short overlap', start: 88, seam: 94, differs: () => 9 },
])('a seam lies $why', ({ differs, seam, start }) => {
  const pieces = [signed('P0a', 0, 100, () => 100), signed('P0b', start, 200, (frame) => 100 + differs(frame))];
  const segments = planSeams(pieces, [{ start: 0, end: 200 }]);
  expect(segments.map(({ from, to }) => [from, to])).toEqual([
    [0, seam + seamFrames / 2],
    [seam - seamFrames / 2, 200],
  ]);
});

/**
 * `late` counts quarters of a track entry, so `moving(3)` lags by three quarters of one and is
 * expected back as offset 3. `by` widens the swing without changing its rhythm.
 */
const moving = (late: number, by = 1): HeadTrack =>
  Array.from({ length: 30 }, (_, at) => [0.1 * by * Math.sin((at - late / 4) / 3), 0.4, 0.3]);
const take = (number: number, track: HeadTrack, read: object = {}) => ({
  ...{ number, since: 0, file: { path: 'assets/a.mp4' } },
  read: { track, leakWhy: null, scene: 5, ...read },
});
const piece = (...takes: ReperformPiece['takes']): ReperformPiece => ({
  ...{ name: 'P0a', shot: 0, start: 0, end: 116, use: 116, want: takes.length, takes },
});

const failed = (count: number) =>
  Array.from({ length: count }, (_, number) => ({ number, since: 0, failed: true as const }));
const shaky = take(9, moving(20, 4));

// A failed take does not count towards `want`, but failures are counted too: after two the missing
// take is still asked for, after three nothing more is, although one is short.
test.each([
  { why: 'one that failed is made again', takes: failed(1), want: 1, missing: 1 },
  { why: 'one more than there are is one more', takes: [...failed(2), shaky], want: 2, missing: 1 },
  { why: 'what always fails is given up', takes: [...failed(3), shaky], want: 2, missing: 0 },
])('takes are paid for: $why', ({ missing, takes, want }) => {
  expect(missingTakes({ ...piece(...takes), want })).toBe(missing);
});

test('a take that shows who was filmed only for a moment is not used', async () => {
  const [own, old] = [
    [1, 0],
    [0, 1],
  ] as const;
  // The two embeddings are at right angles, so the filmed person is matched with 1.00 or not at
  // all. They appear after `since` seconds: from 4 on it is reported, from 5 on it is not.
  const leakOf = async (since: number) =>
    leakTest(
      async (_file, at) => ({
        size: { width: 640, height: 360 },
        faces: [{ x: 0, y: 0, w: 90, h: 90, embedding: [...(at > since ? old : own)] }],
      }),
      'take.mp4',
      { cast: [[...own]], performer: [...old] },
      new AbortController().signal,
    );
  expect([(await leakOf(4)).why, (await leakOf(5)).why]).toEqual([expect.stringContaining('performer 1.00'), null]);
});

test.each([
  {
    why: 'the closest one',
    of: piece(take(0, moving(0, 3)), take(1, moving(3))),
    picked: { pick: { number: 1, offset: 3 } },
  },
  { why: 'none that leaks', of: piece(take(0, moving(0), { leakWhy: 'leaks' })), picked: 'none' },
  { why: 'another try for one that moves otherwise', of: piece(take(0, moving(20, 4))), picked: 'more' },
  { why: 'another try for one in another place', of: piece(take(0, moving(0), { scene: 90 })), picked: 'more' },
  {
    why: 'what there is, where no more was allowed',
    of: piece(...[0, 1, 2].map((number) => take(number, moving(20, 4), { scene: 90 }))),
    picked: { pick: { number: 0 } },
  },
  {
    why: 'what there is, where the service makes no others',
    of: piece(...failed(3), shaky),
    picked: { pick: { number: 9 } },
  },
])('of several takes it is $why', ({ of, picked }) => {
  // The 3 limits the tries: one take that is far off asks for more, while three equally bad ones
  // settle for number 0.
  const found = pickTake(of, moving(0), 3);
  if (typeof picked === 'string') expect(found).toBe(picked);
  else expect(found).toMatchObject(picked);
});

test('a head that is lost is as far off as a whole head', () => {
  expect(driftOf(moving(0), [])).toEqual({ drift: 1, offset: 0 });
  // Where the source shows no head there is nothing to follow, so the take is not marked down.
  expect(driftOf([null, null], moving(0)).drift).toBe(0);
});

test('a face that is lost for a moment stays covered, and no box leaves the frame', () => {
  const look = (...xs: number[]) => ({
    size: { width: 640, height: 360 },
    faces: xs.map((x) => ({ x, y: 100, w: 60, h: 80, embedding: [] })),
  });
  const boxes = faceBoxes([look(-10), look(), look(40), look()], { width: 1920, height: 1080 }, 1);
  expect(boxes.map(({ t, width, x }) => [t.toFixed(2), x, width > 0])).toEqual([
    ['0.00', 0, true],
    ['0.17', 0, true],
    ['0.33', expect.any(Number), true],
    ['0.50', boxes[2]!.x, true],
  ]);
  // The empty second look lies between faces at -10 and 40, and its box has to cover both places.
  expect(boxes[1]!.width).toBeGreaterThan(boxes[0]!.width);
  // Faces at 100 and 400, each 60 wide, end up under one box that reaches past 100 and 460.
  const [passing] = faceBoxes([look(100, 400)], { width: 640, height: 360 }, 1);
  expect([passing!.x < 100, passing!.x + passing!.width > 460]).toEqual([true, true]);
});
