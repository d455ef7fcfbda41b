/*
 * Feeds hand-written ffprobe answers to `footageFacts` and checks the coarse labels that come out,
 * then checks how `summarizeFootage` merges several files and how `handedFormats` sorts file
 * names.
 */
import { expect, test } from 'vitest';
import { footageFacts } from './footageFacts.ts';
import { handedFormats, summarizeFootage } from './summarizeFootage.ts';

/**
 * A silent full HD film of 61.5 s; `more` is spread last, so it overrides the stream's fields.
 */
const film = (more: object = {}, tags: object = {}) =>
  footageFacts('a.MOV', 'video', {
    format: { duration: '61.5', tags },
    streams: [
      { codec_type: 'video', codec_name: 'h264', width: 1920, height: 1080, avg_frame_rate: '30000/1001', ...more },
    ],
  });

// 47/2 is 23.5, exactly 0.5 from 24, and a rate must be nearer than that to count.
test.each([
  { why: '29.97 is 30', more: {}, picture: { fps: '30', container: 'mov', color: 'untagged', noSound: true } },
  { why: '23.5 is none', more: { avg_frame_rate: '47/2' }, picture: { fps: 'other' } },
  {
    why: 'an upright phone',
    more: { side_data_list: [{ rotation: -90 }] },
    tags: { 'com.apple.quicktime.model': 'iPhone 15' },
    picture: { portrait: true, longEdge: 1920, phone: true },
  },
  {
    why: 'ten bits, and HLG',
    more: { pix_fmt: 'yuv420p10le', color_transfer: 'arib-std-b67' },
    picture: { deep: true, color: 'hlg' },
  },
  { why: 'a rate that varies', more: { r_frame_rate: '60/1' }, picture: { vfr: true } },
])('$why', ({ more, picture, tags }) => {
  expect(film(more, tags).picture).toMatchObject(picture);
});

test('only buckets and what all have in common are told', () => {
  const file = { path: 'a.mov', kind: 'video' as const, bytes: 25_000_000, existing: false };
  // Four times 25 MB just reaches the 100 MB bucket, and four times 61.5 s is 246 s. The one hevc
  // film makes the codec `mixed`.
  const facts = [film(), film(), film(), film({ codec_name: 'hevc' })];
  expect(summarizeFootage([file, file, file, file], { facts, refused: 0 })).toMatchObject({
    ...{ files: 4, size: '100mb_1gb', total_length: '1_5m', longest: '1_5m', res: 'fhd' },
    ...{ codec: 'mixed', fps: '30', no_sound: 4, audio: undefined },
  });
  // `MTS` and `m2ts` count as one format; a plain mp4 appears in neither group.
  expect(handedFormats(['x.MTS', 'y.m2ts', 'z.avi', 'ok.mp4'])).toEqual({
    ...{ unsupported_video: 2, unsupported_format: 'mts' },
    ...{ converted_video: 1, converted_format: 'avi' },
  });
});
