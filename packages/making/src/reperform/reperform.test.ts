/*
 * Takes a re-performance from plan to finished clip on a small film drawn by ffmpeg, in which
 * people are coloured squares. `facesIn` finds the squares, and `lookAt` and `lookAlong` hand them
 * to the code in the place of a face model. `begin` sets up a project with the film and a photo,
 * and `launch` can be called repeatedly on it, which is how a program that dies and starts again
 * is played. The number of charges is compared after the steps, as paying twice is the main thing
 * to rule out.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { videoInfo } from '@vantora/ffmpeg/pieces/videoInfo.ts';
import { type Face, type FaceLook, largestOf, type LookAlong, type LookAt } from '@vantora/footage/faces/face.ts';
import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import { randomUUID } from 'node:crypto';
import { readFile, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createCreations } from '../creations.ts';
import { openMaking } from '../making.testkit.ts';
import { createFaceStore } from './faceStore.ts';
import { noteWords } from './noteWords.ts';
import { planReperformance } from './planReperformance.ts';

const [width, height] = [80, 45];

/** A face is a square in a pure colour, which is all that it looks like. */
function facesIn(rgb: Uint8Array): Face[] {
  return [0, 1, 2].flatMap((colour) => {
    const [one, other] = [(colour + 1) % 3, (colour + 2) % 3];
    // The colour has to be above 150 and both others below 90. That leaves room for what encoding
    // does to a colour, yet keeps out the grounds: 0xB0A890 has enough red, but far too much
    // green.
    const seen: number[] = [];
    for (let pixel = 0; pixel < width * height; pixel++)
      if (rgb[pixel * 3 + colour]! > 150 && rgb[pixel * 3 + one]! < 90 && rgb[pixel * 3 + other]! < 90)
        seen.push(pixel);
    // A square of the film covers more than 300 pixels at this size, so fewer than 15 are stray
    // ones.
    if (seen.length < 15) return [];
    const [xs, ys] = [seen.map((pixel) => pixel % width), seen.map((pixel) => Math.floor(pixel / width))];
    const [x, y] = [Math.min(...xs), Math.min(...ys)];
    // Red is 0, green 1 and blue 2. Two colours share nothing, so their similarity is 0.
    const embedding = [0, 1, 2].map((at) => (at === colour ? 1 : 0));
    return [{ x, y, w: Math.max(...xs) - x + 1, h: Math.max(...ys) - y + 1, embedding }];
  });
}
/** Each file is read once: starting programs is what takes long. */
const files = new Map<string, Promise<Face[][]>>();
/**
 * The same as the film's own rate, so a time multiplied by it is the index of a frame.
 */
const rate = 24;
async function readFaces(file: string): Promise<Face[][]> {
  const picture = `fps=${rate},scale=${width}:${height},format=rgb24`;
  const { output } = await runFfmpeg(['-i', file, '-vf', picture, '-f', 'rawvideo', 'pipe:1']);
  const bytes = width * height * 3;
  return Array.from({ length: Math.floor(output.length / bytes) }, (_, at) =>
    facesIn(output.subarray(at * bytes, (at + 1) * bytes)),
  );
}
const lookAt: LookAt = async (file, at): Promise<FaceLook | undefined> => {
  const known = files.get(file) ?? readFaces(file);
  // The promise is kept before it is awaited, so looks that run side by side share one reading. A
  // file written anew under the same path would still give its first faces.
  files.set(file, known);
  const faces = (await known)[Math.round(at * rate)];
  return faces && { size: { width, height }, faces };
};
const lookAlong: LookAlong = async (file, { end, rate: looks, start }) => {
  // The 0.01 keeps a product such as 2.9999 from losing its last look.
  const times = Array.from({ length: Math.floor((end - start) * looks + 0.01) }, (_, at) => start + at / looks);
  return (await Promise.all(times.map(async (at) => lookAt(file, at)))).filter((look) => look !== undefined);
};

/**
 * The sum of the three shots, 2 + 0.5 + 0.75, which makes 78 frames.
 */
const filmSeconds = 3.25;

/** A red person speaks, a green one answers, the red one goes on. */
async function film(file: string) {
  // The square starts in the middle and sways by 6 pixels, so that there is a movement for a take
  // to follow.
  const shot = (name: string, ground: string, face: string, seconds: number) =>
    `color=${ground}:s=240x136:r=24:d=${seconds}[g${name}];color=${face}:s=56x56:r=24:d=${seconds}[f${name}];[g${name}][f${name}]overlay=92+6*sin(2*t):40[${name}]`;
  const shots = [
    shot('a', '0x404850', '0xF00000', 2),
    shot('b', '0xB0A890', '0x00F000', 0.5),
    shot('c', '0x202830', '0xF00000', 0.75),
  ];
  const graph = `${shots.join(';')};[a][b][c]concat=n=3,format=yuv420p[v]`;
  await runFfmpeg([
    ...[
      '-f',
      'lavfi',
      '-i',
      'sine=300:d=4',
      '-filter_complex',
      graph,
      '-map',
      '[v]',
      '-map',
      '0:a',
      '-t',
      String(filmSeconds),
    ],
    ...['-c:v', 'libx264', '-crf', '12', '-c:a', 'aac', file],
  ]);
}

async function begin() {
  const { close, parts, project, spent } = await openMaking({ newest: true });
  onTestFinished(close);
  await film(join(project, 'assets/talk.mp4'));
  // Blue occurs nowhere in the film, so a blue face in the result can only be the new person.
  await runFfmpeg(['-f', 'lavfi', '-i', 'color=0x0000F0:s=400x400', '-frames:v', '1', join(project, 'assets/me.png')]);
  const faces = createFaceStore(join(project, 'faces'), lookAt);
  // Each launch has its own stop signal but the same project and parts, so a second one finds what
  // the first left behind.
  const launch = () => {
    const stop = new AbortController();
    onTestFinished(() => stop.abort());
    const performers = { faces, lookAlong, lookAt, mayReplace: async () => true, removeFile: async () => undefined };
    const how = { changed: () => undefined, signal: stop.signal, pollMs: 50, performers };
    return { ...createCreations({ ...parts, ...how }), kill: () => stop.abort() };
  };
  const plan = async (more: object) =>
    (await planReperformance(
      project,
      { reference_video: 'assets/talk.mp4', references: ['assets/me.png'], ...more },
      {
        ...{ faces, lookAt, signal: new AbortController().signal, wordsOf: async () => undefined },
        importFile: async (file, name) => parts.importFile(project, file, name),
      },
    )) as { job_id: string; answer: string; people?: object[]; pieces: { name: string }[] };
  return { project, launch, plan, charges: async () => (await spent()).length };
}

test('one of two people is replaced: cuts, sound and the other shots stay, and no take is paid for twice', async () => {
  const { charges, launch, plan, project } = await begin();
  // Without a performer the plan asks which of the two is meant.
  expect(await plan({})).toMatchObject({
    answer: expect.stringContaining('2 people are in this video'),
    people: [{}, {}],
  });
  const { job_id: job, pieces } = await plan({ performer: 'a', takes: 1 });
  // The film has three shots, but the green person's is not re-performed, so there are pieces for
  // two.
  expect(pieces.map(({ name }) => name)).toEqual(['P0a', 'P1a']);
  // What the faces measure must not end up in the job's own file.
  expect(await readFile(join(project, `.vantora/zentrik-reperform/${job}/job.json`), 'utf8')).not.toMatch(
    /embedding|cast/,
  );
  await noteWords(project, job, { words: [], notes: { P1a: { moves: 'leaks once' } } });
  expect(await charges()).toBe(0);

  const wish = { kind: 'video', prompt: 'Me', reperform_job: job } as const;
  const [photo, refused] = [join(project, 'assets/me.png'), randomUUID()];
  const bytes = await readFile(photo);
  // Makes the photo too large after planning, by adding zeros at its end. The run has to notice
  // before anything is paid for; the saved bytes are put back afterwards.
  await truncate(photo, 41 * 1024 * 1024);
  const none = launch();
  await none.generate(project, wish, { id: refused, via: 'tool' });
  expect([await none.settled(project, refused), await charges()]).toMatchObject([
    { state: 'failed', message: expect.stringMatching(/0 of 2 takes ready, 0 still rendering.*me\.png is too large/) },
    0,
  ]);
  await writeFile(photo, bytes);

  const id = randomUUID();
  const first = launch();
  // Not awaited, because this run is killed halfway.
  void first.generate(project, wish, { id, via: 'tool' });
  // Looks every 5 ms, to stop the run soon after its first payment and before it can finish.
  await vi.waitFor(async () => expect(await charges()).toBeGreaterThan(0), { timeout: 60_000, interval: 5 });
  first.kill();

  const second = launch();
  // The same id goes on with the same creation. One take for each of two pieces and one further
  // try make 3; a take paid for again after the kill would make more.
  await second.generate(project, wish, { id, via: 'tool' });
  const row = (await second.settled(project, id)) as CreationRow;
  expect([row.message, row.state, await charges()]).toEqual([
    expect.stringMatching(/^Re-performed in 2 pieces over 2 shot\(s\).*; 3 takes were made/),
    'done',
    3,
  ]);
  const clip = join(project, row.files[0]!.path);
  expect((await videoInfo(clip)).frames).toBe(filmSeconds * 24);
  // The green person stays, from cut to cut.
  for (const [second, seen] of Object.entries({ 0.5: 2, 1.9: 2, 2.1: 1, 2.4: 1, 2.55: 2, 2.9: 2 })) {
    // The cuts are at 2 s and 2.5 s. Most of these times lie a few frames beside one, so a part
    // that is put in too early or too late shows the wrong colour.
    const look = await lookAt(clip, Number(second));
    expect(largestOf(look!.faces)!.embedding[seen], `at ${second} s`).toBe(1);
  }

  const larger = randomUUID();
  await second.generate(
    project,
    { kind: 'video', prompt: '2k', finish_2k: row.files[0]!.path },
    { id: larger, via: 'tool' },
  );
  const finished = (await second.settled(project, larger)) as CreationRow;
  // The larger version adds two charges to the three before.
  expect([finished.message, finished.state, await charges()]).toEqual([null, 'done', 5]);
  expect((await videoInfo(join(project, finished.files[0]!.path))).width).toBeGreaterThan(
    (await videoInfo(clip)).width,
  );
}, 900_000);
