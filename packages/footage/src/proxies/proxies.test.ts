/*
 * Checks the working copies in two ways. One test runs ffmpeg for real: it films a clip with a
 * changing rate, makes a copy, then makes a copy of that copy to show that the second is taken
 * over unchanged. The table after it feeds made-up facts to the pure check, so each reason for
 * refusing a source is tried without a file.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { askFfprobe, probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { sourceFitsProxy } from './fitsProxy.ts';
import { grabStill, makeProxy, type ProxyPart } from './makeProxy.ts';

test('a phone clip whose frame rate changes becomes a copy of one rate; the copy needs none', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vna-proxy-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const [phone, proxy, again] = ['phone.mp4', 'proxy.mp4', 'again.mp4'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  // Of the 120 pictures made here, the filter below keeps all 60 of the first two seconds and 20
  // of the other 60. The last one kept is number 117, at 3.9 seconds.
  const sources = ['-f', 'lavfi', '-i', 'testsrc2=size=202x360:rate=30:duration=4', '-f', 'lavfi', '-i', 'sine=d=4'];
  // Two seconds of every picture, then of every third.
  const changing = ['-vf', "select='lt(t,2)+not(mod(n,3))'", '-vsync', 'vfr', '-c:a', 'libmp3lame'];
  await runFfmpeg([...sources, ...changing, phone]);
  const parts: ProxyPart[] = [];
  const fps = { num: 25, den: 1 };
  // Both `duration` and `onPart` are needed for progress: without either, no still is written and
  // no part is told.
  await makeProxy(phone, proxy, { fps, duration: 4, onPart: (part) => parts.push(part) });

  const { audio, video } = await probe(proxy);
  expect([video, audio]).toMatchObject([{ codec: 'h264', variableFrameRate: false, frameRate: fps }, { codec: 'aac' }]);
  // The last picture of the source lasts a tenth of a second.
  expect(Math.abs(video!.frames! - 4 * 25)).toBeLessThanOrEqual(3);
  expect(parts.at(-1)?.done).toBeGreaterThan(0);
  // Nothing else may be left in the folder, neither the still that is written for progress nor a
  // temporary file.
  expect((await readdir(folder)).toSorted()).toEqual(['phone.mp4', 'proxy.mp4']);

  await makeProxy(proxy, again, { fps });
  // Hashes the picture stream as it is stored, without decoding it. A second encoding would give
  // other bytes, so equal hashes show that the stream was copied.
  const hashOf = async (file: string) =>
    (await runFfmpeg([...fileInput(file), '-map', '0:v', '-c', 'copy', '-f', 'md5', 'pipe:1'])).output.toString();
  expect(await hashOf(again)).toBe(await hashOf(proxy));
  // The sound has to come along with the picture, which the hash above does not cover.
  expect(await askFfprobe(again, ['-show_entries', 'format=nb_streams'])).toMatchObject({ format: { nb_streams: 2 } });
  expect(await grabStill(proxy, 1)).toMatch(/^data:image\/jpeg;base64,/);
  // Second 9 lies beyond the four seconds of the clip, so ffmpeg puts out no picture.
  expect(await grabStill(proxy, 9)).toBeUndefined();
});

/**
 * A stream that passes every check. Each refused case below changes one thing about it, its
 * company or its key frames.
 */
const video = {
  codec_type: 'video',
  codec_name: 'h264',
  pix_fmt: 'yuv420p',
  ...{ width: 1920, height: 1080, r_frame_rate: '30000/1001', avg_frame_rate: '30000/1001' },
};
const sound = { codec_type: 'audio', codec_name: 'aac' };
const cover = { codec_type: 'video', codec_name: 'mjpeg', disposition: { attached_pic: 1 } };
test.each([
  { why: 'a cover picture does not count', streams: [cover, video, sound], fits: true },
  { why: 'two pictures', streams: [video, video], fits: false },
  { why: 'a rate that changes', streams: [{ ...video, avg_frame_rate: '29/1' }], fits: false },
  { why: 'sound that not every player takes', streams: [video, { ...sound, codec_name: 'opus' }], fits: false },
  { why: 'a turned picture', streams: [{ ...video, side_data_list: [{ rotation: -90 }] }], fits: false },
  { why: 'a wide range of light', streams: [{ ...video, color_transfer: 'arib-std-b67' }], fits: false },
  { why: 'key frames far apart', streams: [video], keys: [0, 3], fits: false },
  { why: 'a short file without a key frame near its end', streams: [video], keys: [0], fits: false },
])('$why', ({ streams, keys = [0, 2], fits }) => {
  // The duration is text, as ffprobe gives it. With the usual keys at 0 and 2 the gaps are 2 and
  // 1.5 seconds, within the limit; keys at 0 and 3 fail on the first gap, and a lone key at 0 on
  // the 3.5 seconds up to the end.
  const facts = { streams, format: { duration: '3.5' } };
  expect(sourceFitsProxy(facts, keys, { num: 30000, den: 1001 })).toBe(fits);
});
