/*
 * Tests recognition twice over. The first test runs the real engine on short films made from
 * photographs, and checks that a person is found again and strangers are not. The second gives the
 * seat finder invented faces, so its choices can be followed without any model or video.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { builtModule } from '@vantora/system/process/builtModule.ts';
import { expect, onTestFinished, test } from 'vitest';
import { findCameraSeats } from './cameraSeats.ts';
import type { Face } from './face.ts';
import { createFaceEngine } from './faceEngine.ts';
import { createPeople } from './people.ts';

test('a person is known again in another video, and nobody in one of strangers', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vna-faces-'));
  const engine = createFaceEngine(builtModule(import.meta.url, 'faces.process')!);
  // The helper is ended before the folder is removed.
  onTestFinished(async () => {
    await engine.end();
    await rm(folder, { recursive: true });
  });
  // The package brings photographs along.
  const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo');
  const film = (photo: number, name: string, look: string) =>
    runFfmpeg(['-loop', '1', '-i', join(photos, `sample${photo}.jpg`), '-t', '0.4', '-vf', look, join(folder, name)]);
  await film(1, 'first.mp4', 'scale=960:-2,format=yuv420p');
  // Cropped, brighter and smaller than the first film, so the match has to rest on the face and
  // not on equal pictures.
  await film(1, 'again.mp4', 'crop=iw*0.9:ih*0.9,eq=brightness=0.05,scale=800:-2,format=yuv420p');
  await film(3, 'others.mp4', 'scale=960:-2,format=yuv420p');
  const people = createPeople({
    folder: join(folder, 'people'),
    // One look is enough here, at the start unless another second is given.
    looksOf: async (file, around = 0) => [{ ...(await engine.lookAt(file, around))!, at: around }],
    fileOf: async (project, path) => join(project, path),
    hashOf: async (_project, path) => path,
  });
  // Waits for `done` as well, so that the people are noted before anyone is looked up.
  await (
    await people.notePeopleOf(folder, 'first.mp4')
  ).done;
  expect(await people.knownPersonIn(folder, 'again.mp4')).toMatchObject({ file: 'first.mp4', faces: 1 });
  expect(await people.knownPersonIn(folder, 'others.mp4')).toBeNull();
  // The film lasts 0.4 s, so there is no frame at second 9.
  expect(await engine.lookAt(join(folder, 'first.mp4'), 9)).toBeUndefined();
  const [photo, along] = [
    await engine.lookAt(join(photos, 'sample1.jpg'), 0),
    await engine.lookAlong(join(folder, 'first.mp4'), { start: 0, end: 0.4, rate: 5 }),
  ];
  // 0.4 s at 5 looks a second makes two looks, each with as many faces as the photograph.
  expect(along.map(({ faces }) => faces.length)).toEqual([photo!.faces.length, photo!.faces.length]);
});

/**
 * Each number gets an axis of its own, so similarity is 1 for the same person and 0 for two
 * different ones.
 */
const person = (number: number, x: number, w = 40): Face => ({
  ...{ x, y: 10, w, h: w },
  embedding: [0, 1, 2].map((at) => (at === number ? 1 : 0)),
});
// In the first case the wide camera lists person 1 first, but the centres lie at 320 and 40, so
// person 0 gets seat 0. A close-up shows one person, too few to carry seats.
test.each([
  {
    why: 'the widest camera tells who sits where',
    shown: { wide: [person(1, 300), person(0, 20)], left: [person(0, 90, 200)], right: [person(1, 80, 220)] },
    seats: { wide: null, left: 0, right: 1 },
    widest: 'wide',
  },
  {
    why: 'close-ups alone tell nothing',
    shown: { left: [person(0, 90, 200)], right: [person(1, 80, 220)] },
    seats: { left: null, right: null },
    widest: null,
  },
  {
    why: 'a stranger has no seat',
    shown: { wide: [person(0, 20), person(1, 300)], guest: [person(2, 90, 200)] },
    seats: { wide: null, guest: null },
    widest: 'wide',
  },
])('$why', async ({ shown, seats, widest }) => {
  const cameras = Object.keys(shown).map((name) => ({ name, file: name, duration: 10 }));
  // Gives the same faces at every second, so each group is as large as the number of looks.
  const look = async (file: string) => ({ size: { width: 640, height: 360 }, faces: shown[file as never] as Face[] });
  const found = await findCameraSeats(cameras, look);
  expect(found.wide).toBe(widest);
  expect(Object.fromEntries(found.labels.map(({ camera, seat }) => [camera, seat]))).toEqual(seats);
});
