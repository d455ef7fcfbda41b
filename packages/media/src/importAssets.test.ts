/*
 * Runs the import on real files that ffmpeg, sharp and plain writes make in one temporary folder.
 * All tests share one project and one file history, and they build on each other: the second needs
 * the assets that the first leaves after its redo. Undo and redo go through the same history that
 * the import writes to, which shows whether an import is one step.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { createProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { openFileHistory, type FileHistory } from '@vantora/studio-server/history/fileHistory.ts';
import { PERSON } from '@vantora/studio-server/history/steps.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import { once } from 'node:events';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { importAssets, type ImportRequest } from './importAssets.ts';

/** 64 by 48 pixels of red. */
const photo =
  'AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAa1tZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAAA5waXRtAAAAAAACAAAAEGlkYXQAAAAAAEAAMAAAADhpbG9jAQAAAERAAAIAAQAAAAAAAAHRAAEAAAAAAAAAGwACAAEAAAAAAAAAAQAAAAAAAAAIAAAAOGlpbmYAAAAAAAIAAAAVaW5mZQIAAAEAAQAAaHZjMQAAAAAVaW5mZQIAAAAAAgAAZ3JpZAAAAADYaXBycAAAALZpcGNvAAAAdmh2Y0MBA3AAAAAAAAAAAAAe8AD8/fj4AAAPAyAAAQAYQAEMAf//A3AAAAMAkAAAAwAAAwAeugJAIQABACpCAQEDcAAAAwCQAAADAAADAB6gIIEFlurkprm4EBAwIAAAAwAgAAADACEiAAEABkQBwXPAiQAAABRpc3BlAAAAAAAAAEAAAABAAAAAFGlzcGUAAAAAAAAAQAAAADAAAAAQcGl4aQAAAAADCAgIAAAAGmlwbWEAAAAAAAAAAgABAoECAAICA4QAAAAaaXJlZgAAAAAAAAAOZGltZwACAAEAAQAAACNtZGF0AAAAFygBrxmA70mlv//ihh/5rWv+v61pj5uA';

const base = mkdtempSync(join(tmpdir(), 'import-'));
const project = join(base, 'film');
const source = join(base, 'head first.mp4');
let history: FileHistory;

beforeAll(async () => {
  mkdirSync(project);
  history = await openFileHistory({
    project,
    root: join(base, 'histories'),
    // A reported failure is not 0, so this throws and shows it.
    onError: (failure) => expect(failure).toBe(0),
  });
  const film = ['-f', 'lavfi', '-i', 'testsrc2=s=64x48:r=10:d=1', '-pix_fmt', 'yuv420p'];
  await runFfmpeg([...film, '-c:v', 'libx264', join(base, 'clip.mp4')]);
  await runFfmpeg([...film, '-c:v', 'mpeg4', join(base, 'old.avi')]);
  await runFfmpeg([...film, '-c:v', 'libvpx', join(base, 'sized.webm')]);
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=1', join(base, 'horn.aiff')]);
  // As a page records it: nobody goes back to write the length.
  const recorded = await runFfmpeg([...fileInput(join(base, 'sized.webm')), '-c', 'copy', '-f', 'webm', 'pipe:1']);
  writeFileSync(join(base, 'recorded.webm'), recorded.output);
  // Equal bytes under another name, for the check that equal content is kept once.
  copyFileSync(join(base, 'clip.mp4'), join(base, 'twin.mp4'));
  // Without faststart ffmpeg writes the index of an MP4 at the end, so the first 900 bytes lack
  // it.
  writeFileSync(join(base, 'cut.mp4'), readFileSync(join(base, 'clip.mp4')).subarray(0, 900));
  // 1e9 seconds after 1970 falls in 2001, so nobody seems to be still writing the file.
  utimesSync(join(base, 'cut.mp4'), 1e9, 1e9); // its rest will never come
  // With faststart the index moves to the front, which the last test needs: there even half of the
  // file describes the whole film.
  await runFfmpeg([...fileInput(join(base, 'old.avi')), '-c:v', 'libx264', '-movflags', '+faststart', source]);
  writeFileSync(join(base, 'photo.heic'), Buffer.from(photo, 'base64'));
  writeFileSync(join(base, 'notes.pdf'), 'words');
});
afterAll(async () => {
  // The history keeps its files below this folder, so it is closed before the folder goes.
  await history.close();
  rmSync(base, { recursive: true });
});

const writes = createProjectWrites({ historyOf: async () => history });
/**
 * Names lead from the temporary folder; the import is told only their last part, so
 * 'other/photo.jpg' arrives as photo.jpg.
 */
const importNamed = (names: string[], more: Partial<ImportRequest> = {}) =>
  importAssets(writes, {
    project,
    files: names.map((name) => ({ file: join(base, name), name: basename(name) })),
    ...more,
  });
const assets = () => (existsSync(join(project, 'assets')) ? readdirSync(join(project, 'assets')).sort() : []);

test('files of all kinds come in as one step: converted where pages need it, equal ones once, broken ones told', async () => {
  const names = ['clip.mp4', 'twin.mp4', 'photo.heic', 'old.avi', 'recorded.webm', 'horn.aiff', 'cut.mp4', 'notes.pdf'];
  const { files, notes } = await importNamed(names);
  // Seven rows in the order of the request, without cut.mp4. The twin has the path of the clip but
  // no `existing` mark, because this same import placed that file.
  expect(files.map(({ relPath, durationSeconds, existing }) => [relPath, durationSeconds, existing])).toEqual([
    ['assets/clip.mp4', 1, undefined],
    ['assets/clip.mp4', 1, undefined],
    ['assets/photo.jpg', null, undefined],
    ['assets/old.mp4', 1, undefined],
    ['assets/recorded.webm', expect.closeTo(1, 1), undefined],
    ['assets/horn.flac', 1, undefined],
    ['assets/notes.pdf', null, undefined],
  ]);
  expect(notes).toEqual(["cut.mp4 can't be read. It may be damaged, or not finished copying."]);
  const { dominant, channels } = await sharp(join(project, 'assets/photo.jpg')).stats();
  // JPEG shifts colours a little, so red is checked with bounds and not exactly.
  expect([channels.length, dominant.r > 200, dominant.g < 60]).toEqual([3, true, true]);
  expect(readdirSync(join(project, '.vantora/incoming'))).toEqual([]);

  // One undo takes all of them away, so the import was a single step.
  await history.step('undo', PERSON);
  expect(assets()).toEqual([]);
  await history.step('redo', PERSON);
  // Seven rows but six files: the clip and its twin share one.
  expect(assets()).toHaveLength(6);
});

test('what the project has is found again under any name, and nothing is ever replaced', async () => {
  const before = history.list().length;
  const again = await importNamed(['twin.mp4']);
  expect(again.files).toMatchObject([{ relPath: 'assets/clip.mp4', existing: true }]);
  // An import that places nothing adds no step to the history.
  expect(history.list()).toHaveLength(before);

  mkdirSync(join(base, 'other'));
  // The same name as the red photo with other content, so it must get a number and leave the first
  // one alone.
  await sharp({ create: { width: 8, height: 8, channels: 3, background: 'blue' } }).toFile(
    join(base, 'other/photo.jpg'),
  );
  const other = await importNamed(['other/photo.jpg']);
  expect(other.files).toMatchObject([{ relPath: 'assets/photo (2).jpg' }]);
});

test('an import that is stopped leaves nothing, and one file that fails says why', async () => {
  const before = assets();
  const stop = new AbortController();
  // The first report of progress stops the import while files are still being taken, before one
  // has a place.
  const stopped = importNamed(['old.avi', 'notes.pdf'], { signal: stop.signal, onProgress: () => stop.abort() });
  await expect(stopped).rejects.toThrow('aborted');
  // With a single file there is nothing else to bring in, so its sentence is thrown and not
  // returned as a note.
  await expect(importNamed(['cut.mp4'])).rejects.toThrow("cut.mp4 can't be read.");
  await expect(importNamed(['gone.mp4'])).rejects.toThrow(`Nothing is at ${join(base, 'gone.mp4')}.`);
  expect([assets(), readdirSync(join(project, '.vantora/incoming'))]).toEqual([before, []]);
});

test('a video whose writer pauses is waited for; one that was broken off is told as such', async () => {
  // The head of the file tells of the whole film, so a part of it looks like all.
  const whole = readFileSync(source);
  // The child writes half, says so, and writes the rest four seconds later. Both cuts round alike,
  // so an odd length loses no byte: of 4001 bytes the halves have 2000 and 2001.
  const script = `
    const { openSync, writeSync } = require('node:fs');
    const { setTimeout: wait } = require('node:timers/promises');
    const whole = require('node:fs').readFileSync(${JSON.stringify(source)});
    const file = openSync(${JSON.stringify(join(base, 'growing.mp4'))}, 'w');
    writeSync(file, whole.subarray(0, whole.length / 2));
    console.log('half');
    wait(4000).then(() => writeSync(file, whole.subarray(whole.length / 2)));`;
  const writer = startChild(process.execPath, ['-e', script]);
  // Only after this output is the first half sure to be on the disk.
  await once(writer.stdout, 'data');
  const { files, notes } = await importNamed(['growing.mp4']);
  expect(readFileSync(join(project, files[0]!.relPath)).equals(whole)).toBe(true);
  expect(notes).toEqual([]);

  // Four fifths of the film with an old time: it still comes in, but with a note.
  writeFileSync(join(base, 'broken off.mp4'), whole.subarray(0, whole.length * 0.8));
  utimesSync(join(base, 'broken off.mp4'), 1e9, 1e9);
  expect((await importNamed(['broken off.mp4'])).notes).toEqual([
    'broken off.mp4 ends too early: it was not copied or downloaded whole.',
  ]);
  // The two imports were a step each, so it takes two undos to remove both.
  await history.step('undo', PERSON);
  await history.step('undo', PERSON);
});
