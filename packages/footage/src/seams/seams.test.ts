/*
 * Follows a blend from the cut to the page: which cuts get one and how long it is, how its file is
 * made and judged, and where its tag lands. Planning and placing work on numbers and strings
 * alone. The making test runs real FFmpeg on a generated clip, with a mocked face finder and
 * engines that count calls or give too few frames.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Face, LookAt } from '../faces/face.ts';
import { cutEdges, type TimelineClip } from './cutEdges.ts';
import { placeJoins, talksOf } from './filmSeams.ts';
import { motionEngine, type JoinEngine } from './joinEngine.ts';
import { makeJoins } from './makeJoins.ts';
import { planSeams } from './planSeams.ts';

const fps = { num: 25, den: 1 };
/** What is left of a talk: stretches of its file, end to end in the film. */
function keep(...pieces: [number, number][]) {
  // `keep([0, 2], [3, 5])` gives clips from 0 to 2 and from 2 to 4 s of the film, with one edge at
  // 2.
  let start = 0;
  const clips = pieces.map(([from, to]): TimelineClip => {
    const clip = { start, end: start + to - from, track: 0, rel: 'talk.mp4', fps, mediaStart: from };
    start = clip.end;
    return clip;
  });
  return {
    clips,
    edges: cutEdges(
      pieces.map(([from, to]) => ({ start: from, end: to })),
      clips,
    ),
  };
}
/**
 * Half of 0.3 s at 25 frames a second is 3.75 frames, rounded to 4, so a blend with enough room
 * has 8.
 */
const order = { span: 0.3, words: [], model: 'm', fps, width: 64, height: 48, ids: new Map([['talk.mp4', 'id']]) };

// Cuts at 2 and 2.2 s are frames 50 and 55: the first blend holds frames 45 to 54, and the second
// would need 50. The word from 1.96 to 2.1 has its middle 0.03 s from the cut, less than a frame.
// The one from 1.7 to 2 leaves 0.15 s, so 3 whole frames a side. A span of 0.01 rounds to no
// frames, and then the hard list stays empty too.
test.each([
  { why: 'one piece has no cut', pieces: [[0, 2]], frames: [], hard: [] },
  {
    why: 'a cut',
    pieces: [
      [0, 2],
      [3, 5],
    ],
    frames: [8],
    hard: [],
  },
  {
    why: 'two cuts closer together than a blend',
    pieces: [
      [0, 2],
      [3, 3.2],
      [4, 6],
    ],
    frames: [8],
    hard: ['another cut is too close'],
  },
  {
    why: 'a word across the cut',
    pieces: [
      [0, 2],
      [3, 5],
    ],
    words: [{ start: 1.96, end: 2.1 }],
    frames: [],
    hard: ['too short'],
  },
  {
    why: 'words that leave some room',
    pieces: [
      [0, 2],
      [3, 5],
    ],
    words: [{ start: 1.7, end: 2 }],
    frames: [6],
    hard: [],
  },
  {
    why: 'a style without blends',
    pieces: [
      [0, 2],
      [3, 5],
    ],
    span: 0.01,
    frames: [],
    hard: [],
  },
])('$why', ({ pieces, frames, hard, ...more }) => {
  const { edges } = keep(...(pieces as [number, number][]));
  const plan = planSeams(edges, { ...order, ...more });
  expect(plan.seams.map((seam) => seam.frames)).toEqual(frames);
  expect(plan.hard.map(({ why }) => why)).toEqual(hard);
});

test('a cut that the person made hard stays so; a picture above the cut keeps it as it is', () => {
  const { clips, edges } = keep([0, 2], [3, 5]);
  const [seam] = planSeams(edges, order).seams;
  // Frames 46 to 53 are blended, so 45 and 54 are the ends. Film frame 54 is at 2.16 s, which is
  // 3.16 s of the recording, its frame 79.
  expect([seam!.a.frame, seam!.b.frame, seam!.cut.map(({ frame }) => frame)]).toEqual([45, 79, [49, 75]]);
  expect(planSeams(edges, { ...order, hand: [seam!.cut] }).hard).toEqual([{ at: 2, why: 'by hand' }]);
  // It ends before the cut, but still shows at 1.8 s, where the last frame before the blend
  // begins.
  const title = { ...clips[0]!, rel: 'title.mp4', track: 4, start: 1, end: 1.9 };
  const covered = cutEdges(
    [
      { start: 0, end: 2 },
      { start: 3, end: 5 },
    ],
    [...clips, title],
  );
  expect(planSeams(covered, order).hard).toEqual([{ at: 2, why: 'something else shows' }]);
});

test('a blend has exactly the planned frames, is made once, and is left out where a face jumps', async () => {
  const project = await mkdtemp(join(tmpdir(), 'vna-joins-'));
  onTestFinished(() => rm(project, { recursive: true }));
  const talk = join(project, 'talk.mp4');
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=size=64x48:rate=25:duration=6', talk]);
  const { seams } = planSeams(keep([0, 2], [3, 5]).edges, order);
  const face: Face = { x: 0, y: 0, w: 20, h: 20, embedding: [1] };
  const lookAt = vi.fn<LookAt>(async () => ({ size: order, faces: [face] }));
  const engine: JoinEngine = { model: 'm', between: vi.fn(motionEngine.between) };
  const options = { engine, lookAt, width: 64, height: 48, where: async () => talk };
  const make = () => makeJoins(project, seams, options);

  const { failed, made } = await make();
  expect(failed).toEqual([]);
  const { video } = await probe(join(project, made[0]!.file));
  expect(video).toMatchObject({ frames: 8, frameRate: fps, width: 64, colour: { space: 'bt709' } });
  expect(await make()).toEqual({ failed, made });
  // The second run adds no calls: the three looks are at the first, middle and last frame of the
  // first run.
  expect([vi.mocked(engine.between).mock.calls.length, lookAt.mock.calls.length]).toEqual([1, 3]);

  const others = seams.map((seam) => ({ ...seam, key: 'other' }));
  // Only the first look finds the face at 40; the last has it at 0. That is two widths of 20, and
  // 0.45 is the most allowed.
  lookAt.mockResolvedValueOnce({ size: order, faces: [{ ...face, x: 40 }] });
  expect((await makeJoins(project, others, options)).failed).toMatchObject([{ why: 'moves', failure: 'other' }]);
  const short: JoinEngine = { model: 'm', between: async ({ a }) => [a] };
  const unlike = seams.map((seam) => ({ ...seam, key: 'short' }));
  expect((await makeJoins(project, unlike, { ...options, engine: short })).failed).toMatchObject([
    { why: 'engine gave 1 of 8 frames', failure: 'engine_output' },
  ]);
});

test('blends stand above all pieces of the talk, and look like them', () => {
  const piece = (id: string, start: number, from: number) =>
    `<video id="${id}" src="talk.mp4" data-start="${start}" data-duration="2" data-media-start="${from}"></video>`;
  const page = `<style>#a { width: 9px; }</style><div data-composition-id="film">${piece('a', 0, 0)}${piece('b', 2, 3)}<p></p></div>`;
  const [talk] = talksOf(page);
  const [seam] = planSeams(keep([0, 2], [3, 5]).edges, order).seams;
  const { html } = placeJoins(page, [{ seam: seam!, file: 'joins/x.mp4' }], talk!);
  // The empty paragraph shows that the blend comes right after the last piece. "2 3" is where the
  // recording is left and where it is taken up again.
  expect(html).toMatch(/id="b"[^>]*><\/video>\s*<video id="blend-[^>]*data-join-cut="2 3"[^>]*><\/video><p>/);
  expect(html).toMatch(/:is\(#a, #blend-\w+\) \{/);

  // While the blend was made, somebody has put a title in front, or cut most of a piece away.
  const place = (film: string) => placeJoins(film, [{ seam: seam!, file: 'joins/x.mp4' }], talksOf(film)[0]!);
  const later = `<div data-composition-id="film">${piece('a', 1.52, 0)}${piece('b', 3.52, 3)}</div>`;
  // Both pieces are 1.52 s later, which is 38 whole frames, and 1.8395 + 1.52 is 3.3595.
  expect(place(later).html).toMatch(/id="blend-[^>]*data-start="3\.3595"/);
  const short = later.replace('data-duration="2" data-media-start="3"', 'data-duration="0.1" data-media-start="3"');
  // Only 0.1 s is left of the second piece, and half a blend less the tolerance is 0.14, so no cut
  // is found and the page comes back unchanged.
  expect(place(short)).toEqual({ html: short, placed: [] });
});
