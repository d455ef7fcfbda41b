/*
 * Checks grading against real project folders, from refused controls to the lanes in the episode
 * and clip pages. A helper builds pages with one lane for each camera and a write function that
 * notes every step, so the tests can tell both what was written and that it went in one step. The
 * long test builds on its own earlier grades, so its calls must stay in order.
 */
import { parseCubeLut, sampleCube } from '@vantora/core/grading/cubeLut.ts';
import { makeHome } from '@vantora/projects/list/list.testkit.ts';
import type { CameraGrade } from '@vantora/studio-contracts/podcast/grade.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { laneElements, readLanes } from './colourLanes.ts';
import { readControls } from './controls.ts';
import { records } from '../projectPaths.ts';
import { cubeWith } from './gradeCubes.ts';
import { gradedPictures, lanedCameras, readGrades, setLaneGrade, setLaneGrades } from './laneGrades.ts';

// A refusal names the control, its range and the value given; an unknown name is refused even when
// its value is 0.
test.each([
  { given: { exposure: 2 }, says: 'exposure must be a number from -1 to 1, not 2.' },
  { given: { tint: 'red' }, says: 'tint must be a number from -1 to 1, not "red".' },
  {
    given: { glow: 0 },
    says: 'glow is not a grade control; the controls are exposure, shadows, highlights, blacks, whites, temperature, tint, contrast, vibrance, saturation.',
  },
])('refused: $says', ({ given, says }) => {
  expect(() => readControls(given)).toThrow(says);
});

async function makeEpisode(cameras: string[], grades: Record<string, CameraGrade> = {}) {
  const { project } = await makeHome();
  const folder = await project('Talk');
  const page = `<!doctype html><body>${laneElements(cameras, grades).join('\n')}</body>`;
  const steps: { label: string; files: string[] }[] = [];
  const write = async (label: string, files: Record<string, string>) => {
    for (const [path, text] of Object.entries(files)) await writeInside(folder, path, text);
    // Sorted, so that expectations do not depend on the order in which files are handed over.
    steps.push({ label, files: Object.keys(files).sort() });
    return 'step';
  };
  // The old clip has no lanes and must stay out of every step. With no cameras no page is written
  // at all, which gives the case without an episode.
  if (cameras.length) await write('', { 'index.html': page, 'clips/clip-1.html': page, 'clips/old.html': '<p>' });
  // The pages made here are not a step under test; the array is emptied in place because write
  // keeps adding to it.
  steps.length = 0;
  const lutIn = async (file: string, camera: string) =>
    readLanes(await readFile(join(folder, file), 'utf8')).find((lane) => lane.camera === camera)?.lut;
  return { folder, lutIn, steps, write };
}

test('a grade reaches the episode and its clips in one step', async () => {
  // The quotes in the name check that it survives being written into an HTML attribute and read
  // back.
  const { folder, lutIn, steps, write } = await makeEpisode(['Cam "A"', 'Cam B']);
  await expect(setLaneGrade(folder, 'Cam C', {}, {}, write)).rejects.toThrow('the cameras are Cam "A", Cam B');
  // A strength needs a fitted cube to act on, and neither camera has one yet.
  await expect(setLaneGrade(folder, 'all', {}, { strength: 0.5 }, write)).rejects.toThrow('Grade the episode first');

  const base = 'podcast/grade/base.cube';
  // Full desaturation makes the effect easy to calculate: pure red turns into grey at its luma
  // weight, 0.2126.
  const cubes = { [base]: cubeWith({ saturation: -1 }) };
  await setLaneGrades(folder, { 'Cam "A"': { lut: base } }, { label: 'Grade', cubes }, write);
  expect([await lutIn('index.html', 'Cam "A"'), await lutIn('clips/clip-1.html', 'Cam "A"')]).toEqual([base, base]);

  const { grades, passedOver } = await setLaneGrade(folder, 'all', { exposure: 0.2 }, { strength: 0.5 }, write);
  // This camera has no cube, so the strength passes it over, though the call as a whole succeeds.
  expect(passedOver).toEqual(['Cam B']);
  const half = parseCubeLut(await readFile(join(folder, grades['Cam "A"']!.lut!), 'utf8'));
  // At half strength red lies midway between untouched and grey: (1 + 0.2126) / 2 = 0.6063. The
  // exposure of 0.2 does not show, so it is kept beside the cube and not baked into it.
  expect(sampleCube(half, [1, 0, 0])[0]).toBeCloseTo((1 + 0.2126) / 2, 3);
  expect(steps.at(-1)).toEqual({
    label: 'Color grade: every camera',
    files: ['analysis/grades.json', 'clips/clip-1.html', 'index.html', grades['Cam "A"']!.lut!],
  });

  // At full strength the grade points back to the base cube, so no mixed cube is written and the
  // step has three files instead of four.
  const whole = await setLaneGrade(folder, 'Cam "A"', {}, { strength: 1 }, write);
  expect(whole.grades).toEqual({ 'Cam "A"': { exposure: 0.2, lut: base } });
  expect(steps.at(-1)?.files).toHaveLength(3);
  // Where there is a fitted cube the look is kept as a separate part over it; the camera without
  // one takes the look's controls as its own.
  const looked = await setLaneGrade(folder, 'all', {}, { replace: true, after: { exposure: 0.5 } }, write);
  expect(looked.grades).toMatchObject({
    'Cam "A"': { base, strength: 1, after: { exposure: 0.5 } },
    'Cam B': { exposure: 0.5 },
  });
  expect((await readGrades(folder)).cameras).toEqual(looked.grades);

  // What was fitted to one recording says nothing of the next.
  const session = { duration: 9, clips: [], audio: [], flags: [] };
  const analysis = { cameras: [], session, takes: [], mics: [] };
  await setLaneGrades(folder, {}, { label: 'Grade', matches: { 'Cam B': {} } }, write);
  expect((await readGrades(folder)).matches).toEqual({ 'Cam B': {} });
  // The record now names another recording folder, which is enough for the kept matches to be
  // dropped on reading.
  await writeInside(folder, records.cameras, JSON.stringify({ schema: 1, folder: '/next', analysis }));
  expect((await readGrades(folder)).matches).toBeUndefined();
});

test('a camera that only a clip shows is graded too', async () => {
  const { folder, lutIn, write } = await makeEpisode(['Cam A']);
  const lane = laneElements(['Cam B'], {})[0]!;
  // The picture belongs to a camera through the id of its lane, so the id is taken from the lane's
  // own markup.
  const video = `<video src="podcast/b%20b.mp4" data-start="1" data-duration="4" data-media-start="30" data-color-group="${/id="([^"]+)"/.exec(lane)![1]}"></video>`;
  await writeInside(folder, 'clips/clip-2.html', `<!doctype html><body>${video}${lane}</body>`);
  expect(await lanedCameras(folder)).toEqual(['Cam A', 'Cam B']);
  // The source comes back with its %20 decoded to a space, as a project path and not as a page
  // address.
  expect(await gradedPictures(folder)).toMatchObject([{ camera: 'Cam B', src: 'podcast/b b.mp4', mediaStart: 30 }]);
  await setLaneGrades(folder, { 'Cam B': { lut: 'b.cube' } }, { label: 'Grade' }, write);
  expect(await lutIn('clips/clip-2.html', 'Cam B')).toBe('b.cube');
});

test('without an episode, or with an old one, nothing is written', async () => {
  const { folder, steps, write } = await makeEpisode([]);
  await expect(setLaneGrade(folder, 'all', {}, {}, write)).rejects.toThrow('restyling it from the podcast card');
  // The refusal must come before the first write, leaving no step behind.
  expect(steps).toEqual([]);
});
