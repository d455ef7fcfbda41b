/*
 * Decides whether a video can be used without re-encoding. Two ffprobe runs go side by side, one
 * for the facts of the streams and one for the key frame times of the opening seconds, and a pure
 * check then judges both against the wanted frame rate. Every condition has to hold, so a fact
 * that is missing or unreadable generally counts against the source.
 */
import { askFfprobe } from '@vantora/ffmpeg/probe.ts';
import { type FrameRate, sameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';

/** Pixels of a proxy's longer side, at most. */
export const proxySize = 1920;
/** Every seek lands close to a key frame; that is looked at in the first seconds only. */
const keyWindow: Seconds = 10;
const keyGap: Seconds = 2;
const wideTransfers = ['smpte2084', 'arib-std-b67'];

/**
 * ffprobe writes times as text, so they are coerced. Text that is no number becomes 0 rather than
 * failing the whole answer.
 */
const seconds = z.coerce.number().catch(0);
const stream = z.object({
  codec_type: z.string().optional(),
  codec_name: z.string().optional(),
  pix_fmt: z.string().optional(),
  width: z.number().optional(),
  height: z.number().optional(),
  r_frame_rate: z.string().optional(),
  avg_frame_rate: z.string().optional(),
  color_transfer: z.string().optional(),
  side_data_list: z.array(z.object({ rotation: z.number().optional() })).default([]),
  disposition: z.object({ attached_pic: z.number().optional() }).default({}),
});
const streams = z.object({
  streams: z.array(stream),
  format: z.object({ duration: seconds }).default({ duration: 0 }),
});
const keyFrames = z.object({ frames: z.array(z.object({ pts_time: seconds })) });

const entries =
  'stream=codec_type,codec_name,pix_fmt,width,height,r_frame_rate,avg_frame_rate,color_transfer:stream_side_data=rotation:stream_disposition=attached_pic:format=duration';

/** Whether a source can be worked with as it is. One that cannot be asked cannot. */
export async function probeFitsProxy(file: string, fps: FrameRate, signal?: AbortSignal): Promise<boolean> {
  // Decodes key frames alone and stops after the window, which keeps the question cheap for long
  // files.
  const keys = ['-select_streams', 'v:0', '-skip_frame', 'nokey', '-read_intervals', `%+${keyWindow}`];
  const [facts, found] = await Promise.all([
    askFfprobe(file, ['-show_entries', entries], signal).catch(() => undefined),
    askFfprobe(file, [...keys, '-show_entries', 'frame=pts_time'], signal).catch(() => undefined),
  ]);
  // Both questions swallow their failures, an abort among them. Without this line a cancelled
  // probe would be taken for a source that does not fit.
  signal?.throwIfAborted();
  const times = keyFrames.safeParse(found).data?.frames.map(({ pts_time }) => pts_time);
  return times !== undefined && sourceFitsProxy(facts, times, fps);
}

export function sourceFitsProxy(facts: unknown, keyTimes: readonly Seconds[], fps: FrameRate): boolean {
  const { data } = streams.safeParse(facts);
  const pictures = data?.streams.filter((one) => one.codec_type === 'video' && !one.disposition.attached_pic);
  if (!data || pictures?.length !== 1) return false;
  const [{ width = 0, height = 0, r_frame_rate: rate = '', ...picture }] = pictures as [(typeof pictures)[number]];
  const [num = 0, den = 1] = rate.split('/').map(Number);
  const end = Math.min(keyWindow, data.format.duration);
  // The end counts as a mark, so the stretch after the last key frame is measured too. Keys at 0
  // and 2 in a file of 3.5 seconds leave gaps of 2 and 1.5, which pass; a key at 0 alone leaves
  // 3.5, which does not. In longer files the window's end stands in for the file's.
  const marks = [...keyTimes, end];
  return (
    picture.codec_name === 'h264' &&
    picture.pix_fmt === 'yuv420p' &&
    Math.max(width, height) <= proxySize &&
    width % 2 === 0 &&
    height % 2 === 0 &&
    !wideTransfers.includes(picture.color_transfer ?? '') &&
    picture.side_data_list.every(({ rotation = 0 }) => rotation % 360 === 0) &&
    rate === picture.avg_frame_rate &&
    sameRate({ num, den }, fps) &&
    data.streams.every((one) => one.codec_type !== 'audio' || one.codec_name === 'aac') &&
    keyTimes.length > 0 &&
    marks.slice(1).every((mark, at) => mark - marks[at]! <= keyGap)
  );
}
