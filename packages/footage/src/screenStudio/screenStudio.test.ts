/*
 * Takes a made-up recording along the whole path: metadata to tracks and clicks, clicks to
 * moments, and a track in pieces to one playable file. The media are made with ffmpeg, so the
 * joined result can be probed for its real frames. The tables after that cover playlists that have
 * to be refused and the way clicks are grouped and cut to the recording's length.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { clickMoments } from './clickMoments.ts';
import { placeableTrack } from './placeableTrack.ts';
import { readPlaylistParts, readScreenStudioProject } from './readScreenStudioProject.ts';

/**
 * Each call makes a folder of its own and removes it when the calling test ends. `write` stores
 * text as it is and anything else as JSON, which lets the tests write broken playlists too.
 */
async function makeProject() {
  const folder = await mkdtemp(join(tmpdir(), 'vna-recording-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const recording = join(folder, 'recording');
  await mkdir(recording);
  const write = (name: string, content: unknown) =>
    writeFile(join(recording, name), typeof content === 'string' ? content : JSON.stringify(content));
  return { folder, recording, write };
}

test('a recording is read with its clicks, and a track in pieces becomes one file', async () => {
  const { folder, recording, write } = await makeProject();
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=size=64x48:rate=10:duration=3', '-g', '10'];
  // The display's session names no file, so this one is found by its id, 7.
  await runFfmpeg([...picture, join(recording, '7-0.mp4')]);
  const pieces = ['-f', 'hls', '-hls_time', '1', '-hls_segment_type', 'fmp4', '-hls_playlist_type', 'vod'];
  // Ten pictures a second with a key frame every ten let the copy be cut at each second, which
  // makes three pieces.
  await runFfmpeg([...fileInput(join(recording, '7-0.mp4')), '-c', 'copy', ...pieces, join(recording, 'cam.m3u8')]);
  const session = { durationMs: 3000, processTimeStartMs: 500, bounds: { width: 200, height: 100 } };
  await write('metadata.json', {
    recorders: [
      { type: 'display', id: 7, sessions: [session] },
      { type: 'camera', id: 'c', sessions: [{ outputFilename: 'cam.m3u8', durationMs: 3000 }] },
      { type: 'input', sessions: [{ mouseClicksFilename: 'clicks.json' }] },
      'something newer',
    ],
  });
  const click = (processTimeMs: number, x: number) => ({ type: 'mouseDown', processTimeMs, x, y: 50 });
  // With the start at 500 these clicks come at -100, 200, 400 and 8500. The first and last fall
  // outside the 3000 milliseconds and are dropped, as is the event that is no press.
  await write('clicks.json', [click(400, 1), click(700, 20), click(900, 60), { type: 'mouseUp' }, click(9000, 1)]);

  const { camera, clicks, durationMs, microphone, screen, size } = await readScreenStudioProject(folder);
  expect([screen.file, microphone]).toEqual([join(recording, '7-0.mp4'), null]);
  // Clicks at 200 and 400 are one visit. Its lead would begin at -400 and is cut to 0, and its end
  // is 400 + 1200. The mean x of 20 and 60 is 40, a 0.2 share of 200.
  expect(clickMoments(clicks, size, durationMs)).toEqual([{ startS: 0, endS: 1.6, x: 0.2, y: 0.5, clicks: 2 }]);
  const { signal } = new AbortController();
  const whole = await placeableTrack(camera!, { scratch: folder, name: 'camera', signal });
  // All 30 pictures of the three seconds must survive the joining.
  expect((await probe(whole)).video).toMatchObject({ frames: 30, width: 64 });
});

// The case with no part ends its line with a carriage return, so it also shows that such line ends
// are not what gets a playlist refused.
test.each([
  ['a file outside', '#EXTM3U\n../../outside.m4s\n', /outside/],
  ['a missing part', '#EXTM3U\ngone.m4s\n', 'A part of this Screen Studio recording is missing: gone.m4s.'],
  ['no part at all', '#EXTM3U\r\n', 'is damaged: list.m3u8'],
  ['something else', '#EXTM3U\u0000\na.m4s', 'is damaged: list.m3u8'],
])('a playlist with %s is refused', async (_why, text, words) => {
  const { folder, write } = await makeProject();
  await write('list.m3u8', text);
  await expect(readPlaylistParts(folder, 'recording/list.m3u8')).rejects.toThrow(words);
});

test.each([
  {
    why: 'far apart',
    clicks: [100, 2900],
    found: [
      [0, 1.3],
      [2.3, 3],
    ],
  },
  { why: 'a moment apart', clicks: [1000, 1100], found: [[0.4, 2.3]] },
])('clicks $why', ({ clicks, found }) => {
  const at = clicks.map((atMs) => ({ atMs, x: 1, y: 1 }));
  // Clicks at 100 and 2900 are 2800 apart, more than the 2000 that join a visit, and the second
  // one's end is cut from 4100 to 3000. A size of 0 gives no share to work out, so the place falls
  // to the middle.
  const moments = clickMoments(at, { width: 0, height: 0 }, 3000);
  expect(moments.map(({ startS, endS }) => [startS, endS])).toEqual(found);
  expect(moments[0]).toMatchObject({ x: 0.5, y: 0.5 });
});
