/*
 * Tries the package against real FFmpeg and ffprobe processes, and checks the functions that read
 * logs and stream facts on hand-written input. One temporary folder holds the files: a clip of
 * thirty flat frames with a tone, written before the first test, is what several tests read or
 * name inside a trap. Frames are compared by byte value and by length, which works because the
 * clip is stored without loss.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { listProcesses } from '@vantora/system/process/processTable.ts';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';

import { whyFailed } from './failure.ts';
import { fileInput, pipeInput } from './inputs.ts';
import { toneMap } from './pictures.ts';
import { probe, readFacts } from './probe.ts';
import { readFrames } from './readFrames.ts';
import { runFfmpeg } from './runFfmpeg.ts';
import { startFfmpeg } from './startFfmpeg.ts';

const folder = mkdtempSync(join(tmpdir(), 'ffmpeg-'));
const at = (name: string) => join(folder, name);
/**
 * yuv420p takes one byte of brightness per pixel and two colour planes of a quarter of the size:
 * 3072 + 768 + 768 = 4608 bytes.
 */
const frameBytes = 64 * 48 * 1.5;

beforeAll(async () => {
  const run = startFfmpeg([
    ...pipeInput('-f', 'rawvideo', '-pix_fmt', 'yuv420p', '-s', '64x48', '-r', '30000/1001'),
    ...['-f', 'lavfi', '-i', 'sine=d=1', '-c:v', 'ffv1', '-c:a', 'flac', at('-clip %03d.mkv')],
  ]);
  const frame = new Uint8Array(frameBytes); // reused at once after each write
  // Every byte of frame n is n * 8, at most 29 * 8 = 232, so no value wraps and each frame shows
  // its place in the order.
  for (let number = 0; number < 30; number++) await run.write(frame.fill(number * 8));
  // FFmpeg reads raw video until its input ends, so the input is finished before the end of the
  // run is awaited.
  run.finish();
  await run.done;
});
afterAll(() => rmSync(folder, { recursive: true }));

test('raw frames go in and come out in order, from a file whose name looks like an option and a row of pictures', async () => {
  const file = at('-clip %03d.mkv');
  expect(await probe(file)).toMatchObject({
    video: { width: 64, height: 48, frameRate: { num: 30000, den: 1001 }, hasAlpha: false, hdr: null },
    audio: { codec: 'flac', channels: 1 },
  });
  const run = startFfmpeg([...fileInput(file), '-map', '0:v', '-f', 'rawvideo', 'pipe:1']);
  const next = readFrames(run.output);
  const frame = new Uint8Array(frameBytes);
  const seen: number[] = [];
  while (await next(frame)) {
    // The first byte is brightness and the last is colour; a cut at the wrong place would mix the
    // values of two neighbouring frames.
    expect(frame[0]).toBe(frame.at(-1));
    seen.push(frame[0]!);
  }
  await run.done;
  expect(seen).toEqual(Array.from({ length: 30 }, (_, number) => number * 8));
});

// The first two texts point at a clip that really exists, so a reader that followed them would
// find a film and the rejections expected below would not come.
test.each([
  {
    why: 'a playlist',
    text: (file: string) => `#EXTM3U\n#EXT-X-TARGETDURATION:9\n#EXTINF:1,\n${file}\n#EXT-X-ENDLIST\n`,
  },
  { why: 'a list of files', text: (file: string) => `ffconcat version 1.0\nfile '${file}'\n` },
  { why: 'a text', text: () => 'root:x:0:0' },
])('$why named as a film is refused, not followed', async ({ text }) => {
  writeFileSync(at('trap.mp4'), text(at('-clip %03d.mkv')));
  await expect(probe(at('trap.mp4'))).rejects.toMatchObject({ name: 'MediaFailure', reason: 'invalid' });
  await expect(runFfmpeg([...fileInput(at('trap.mp4')), at('out.mkv')])).rejects.toMatchObject({ reason: 'invalid' });
});

test('an FFmpeg that stands still ends, and the writer hears why', async () => {
  // Nothing is written to the pipe, so FFmpeg waits for its first picture until 200 ms of silence
  // end the run.
  const run = startFfmpeg([...pipeInput('-f', 'rawvideo', '-pix_fmt', 'gray', '-s', '9x9'), at('never.mkv')], {
    silenceMs: 200,
  });
  await expect(run.done).rejects.toMatchObject({ reason: 'silent' });
  // 81 bytes are one whole 9x9 gray frame; even a well-formed write after the end is answered with
  // the run's own reason.
  await expect(run.write(new Uint8Array(81))).rejects.toMatchObject({ reason: 'silent' });
});

test('an FFmpeg that another program ends says so', async () => {
  const children = async () => (await listProcesses()).filter(({ parent }) => parent === process.pid);
  // Children alive beforehand are noted, so that the new one can be told apart by its absence from
  // this set.
  const before = new Set((await children()).map(({ pid }) => pid));
  const run = startFfmpeg([...pipeInput('-f', 'rawvideo', '-pix_fmt', 'gray', '-s', '9x9'), at('ended.mkv')]);
  const own = async () => (await children()).find(({ pid }) => !before.has(pid))?.pid;
  // The process may not be in the table yet; undefined fails the comparison, and the poll asks
  // again.
  await expect.poll(own).toBeGreaterThan(0);
  process.kill((await own())!, 'SIGKILL');
  await expect(run.done).rejects.toThrow('ended from outside (SIGKILL)');
});

test.each([
  {
    log: "Stream map '0:a:0' matches no streams.\nTo ignore this, add a trailing '?' to the map.",
    words: "the file lacks the picture or the sound that is wanted (Stream map '0:a:0' matches no streams).",
  },
  {
    log: '[mov,mp4 @ 0x1] moov atom not found\n/films/a clip.mp4: Invalid data found when processing input',
    words: 'the file is damaged, or not finished copying (a clip.mp4: Invalid data found when processing input).',
  },
  {
    log: 'Input #0\n[libx264 @ 0x1] width not divisible by 2 (63x35)\nError initializing output stream 0:0 -- Error while opening encoder\nConversion failed!\nvideo:0kB muxing overhead: unknown',
    words: 'width not divisible by 2 (63x35).',
  },
])('a failed run ends in its cause: $words', ({ log, words }) => {
  expect(whyFailed(log, ['/films', '/films/a clip.mp4'])).toBe(words);
});

test.each([
  {
    why: 'a phone film is upright',
    stream: { side_data_list: [{ rotation: -90 }] },
    facts: { width: 1080, height: 1920, rotation: 90 },
  },
  { why: 'the older tag says the same', stream: { tags: { rotate: '90' } }, facts: { width: 1080, rotation: 90 } },
  {
    why: 'wide pixels widen the picture',
    stream: { width: 720, height: 576, sample_aspect_ratio: '16:15' },
    facts: { width: 768, height: 576 },
  },
  { why: 'no stated pixel shape means square', stream: { sample_aspect_ratio: '0:1' }, facts: { width: 1920 } },
  { why: 'WebM tells of its alpha in a tag', stream: { tags: { ALPHA_MODE: '1' } }, facts: { hasAlpha: true } },
  {
    why: 'wide colours alone are HDR',
    stream: { color_space: 'bt2020nc', color_transfer: 'bt709' },
    facts: { hdr: 'unknown' },
  },
  { why: '30 against 26 varies', stream: { avg_frame_rate: '26/1' }, facts: { variableFrameRate: true } },
  { why: '30 against 28 does not', stream: { avg_frame_rate: '28/1' }, facts: { variableFrameRate: false } },
])('$why', ({ stream, facts }) => {
  // The cover comes first in the list, so simply taking the first video stream would give 500x500
  // instead of the film.
  const cover = { index: 0, codec_type: 'video', width: 500, height: 500, disposition: { attached_pic: 1 } };
  // The case is spread last and overrides these defaults: 720 wide with 16:15 pixels becomes 720 *
  // 16 / 15 = 768.
  const film = { index: 1, codec_type: 'video', width: 1920, height: 1080, r_frame_rate: '30/1', ...stream };
  expect(readFacts({ format: { format_name: 'mov,mp4' }, streams: [cover, film] }).video).toMatchObject(facts);
});

test.each([
  { tags: ['-color_trc', 'smpte2084'], hdr: 'pq' },
  { tags: ['-color_primaries', 'bt2020'], hdr: 'unknown' },
])(
  'footage of a wide range that says only $tags is still brought down to an ordinary screen',
  async ({ tags, hdr }) => {
    const file = at(`${hdr}.mkv`);
    await runFfmpeg([
      '-f',
      'lavfi',
      '-i',
      'color=gray:s=64x48:d=0.1',
      '-pix_fmt',
      'yuv420p10le',
      ...tags,
      '-c:v',
      'ffv1',
      file,
    ]);
    const { video } = await probe(file);
    // 63x47 has odd sides, which zscale refuses at half colour resolution, so the filters in the
    // middle must cope with them; the last scale restores 64x48 and with it a frame of known
    // length.
    const filters = ['scale=63:47', ...(await toneMap(file, video)), 'scale=64:48,format=yuv420p'].join(',');
    const { output } = await runFfmpeg([
      ...fileInput(file),
      '-vf',
      filters,
      '-frames:v',
      '1',
      '-f',
      'rawvideo',
      'pipe:1',
    ]);
    expect([video?.hdr, output.length]).toEqual([hdr, frameBytes]);
  },
);

test('the copy that comes with the app, which is an old one, understands how it is asked', async () => {
  const copy = `@ffmpeg-installer/${process.platform}-${process.arch}/ffmpeg`;
  // findTool keeps paths under a key that includes this variable, so the stub counts even after
  // another FFmpeg was found.
  vi.stubEnv('VANTORA_FFMPEG_PATH', createRequire(import.meta.url).resolve(copy));
  try {
    const { output } = await runFfmpeg([...fileInput(at('-clip %03d.mkv')), '-an', '-f', 'rawvideo', 'pipe:1']);
    expect(output.length).toBe(30 * frameBytes);
  } finally {
    vi.unstubAllEnvs();
  }
});
