/** What reports may tell of a media file: nothing by which it could be known again. */
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';

/**
 * Text that is no number, such as `N/A`, becomes 0 and does not fail the whole parse.
 */
const number = z.coerce.number().catch(0);
const tags = z.record(z.string(), z.unknown()).catch({});
/**
 * Fills in each absent field, so the code below needs no checks for missing ones. An unreadable
 * duration becomes null, not 0. A text field that holds something other than text still makes
 * `parse` throw.
 */
const probed = z.object({
  format: z
    .object({ duration: z.coerce.number().nullable().catch(null).default(null), tags: tags.default({}) })
    .default({
      duration: null,
      tags: {},
    }),
  streams: z
    .array(
      z.object({
        codec_type: z.string().optional(),
        codec_name: z.string().default(''),
        width: number.default(0),
        height: number.default(0),
        pix_fmt: z.string().default(''),
        r_frame_rate: z.string().default(''),
        avg_frame_rate: z.string().default(''),
        color_transfer: z.string().default(''),
        channels: number.default(0),
        tags: tags.default({}),
        disposition: z.object({ attached_pic: z.number().optional() }).default({}),
        side_data_list: z.array(z.object({ rotation: z.number().optional() })).default([]),
      }),
    )
    .default([]),
});

/** What ffprobe is asked for. */
export const footageEntries = [
  'format=duration',
  'format_tags=timecode,com.apple.quicktime.model,com.android.version',
  'stream=codec_type,codec_name,width,height,pix_fmt,r_frame_rate,avg_frame_rate,color_transfer,channels',
  'stream_tags=rotate,timecode',
  'stream_disposition=attached_pic',
  'stream_side_data=rotation',
].join(':');

const codecs = ['h264', 'hevc', 'prores', 'av1', 'vp9', 'mjpeg', 'dnxhd'];
const containers: Record<string, string> = { mp4: 'mp4', m4v: 'mp4', mov: 'mov', mkv: 'mkv', webm: 'webm' };
/**
 * The first group that holds the transfer name gives the label. A name in no group ends as
 * `untagged`, just like an absent one.
 */
const colours: [string, string[]][] = [
  ['hlg', ['arib-std-b67']],
  ['pq', ['smpte2084']],
  ['log', ['log100', 'log316']],
  ['sdr', ['bt709', 'smpte170m', 'smpte240m', 'bt470bg', 'bt470m', 'iec61966-2-1', 'bt2020-10', 'bt2020-12']],
];
/**
 * More than eight bits a sample: `yuv420p10le` matches by its ending, while `nv12` does not, as it
 * lacks `le` or `be`. The names at the start are formats whose ending need not show the depth of
 * one sample.
 */
const deepFormat = /(?:9|1[0-6])(?:le|be)$|^(?:rgb48|bgr48|rgba64|bgra64|ayuv64|xv30|xv36|y21[026])/;

export interface FootageFacts {
  seconds: Seconds | null;
  audio: 'surround' | 'stereo' | 'mono' | null;
  isVideo: boolean;
  /**
   * Absent for anything but a video, and for a video in which no picture stream other than a cover
   * is found.
   */
  picture?: {
    longEdge: number;
    fps: string;
    codec: string;
    container: string;
    color: string;
  } & Record<PictureMark, boolean>;
}

/**
 * Both the list at run time and the source of the type: a mark added here must also be set in
 * `footageFacts`, or it will not compile.
 */
export const pictureMarks = ['vfr', 'deep', 'portrait', 'phone', 'timecoded', 'noSound', 'severalAudio'] as const;
export type PictureMark = (typeof pictureMarks)[number];

/**
 * `30000/1001` gives about 29.97; an empty text or `0/0` gives 0, which stands for unknown.
 */
function rateOf(text: string): number {
  const [over = 0, under = 0] = text.split('/').map(Number);
  return under > 0 ? over / under : 0;
}

/**
 * Reduces an ffprobe answer to labels, flags and two numbers. The path serves only for its
 * extension, and neither it nor any tag's text is passed on.
 */
export function footageFacts(path: string, kind: MediaKind, answer: unknown): FootageFacts {
  const { format, streams } = probed.parse(answer);
  const sounds = streams.filter((stream) => stream.codec_type === 'audio');
  // The sound with the most channels decides. The leading 0 keeps `Math.max` from giving -Infinity
  // when there are no sounds.
  const channels = Math.max(0, ...sounds.map((sound) => sound.channels));
  const facts: FootageFacts = {
    seconds: format.duration,
    audio: channels > 2 ? 'surround' : channels === 2 ? 'stereo' : channels === 1 ? 'mono' : null,
    isVideo: kind === 'video',
  };
  const picture = streams.find((stream) => stream.codec_type === 'video' && !stream.disposition.attached_pic);
  if (kind !== 'video' || !picture) return facts;
  // Side data wins over the older `rotate` tag. The sign does not matter, since a quarter turn
  // either way swaps the sides: 1920x1080 at -90 becomes 1080 wide and 1920 high.
  const turned = picture.side_data_list.find(({ rotation }) => rotation !== undefined)?.rotation ?? picture.tags.rotate;
  const { height, width } =
    Math.abs(Number(turned ?? 0)) % 180 === 90 ? { width: picture.height, height: picture.width } : picture;
  // The average picks the `fps` label; the two together show a varying rate. 29.97 against 30 is
  // within the 2 percent allowed, 29.97 against 60 is not.
  const [average, real] = [rateOf(picture.avg_frame_rate), rateOf(picture.r_frame_rate)];
  const model = format.tags['com.apple.quicktime.model'];
  return {
    ...facts,
    picture: {
      longEdge: Math.max(width, height),
      fps: String([24, 25, 30, 50, 60].find((rate) => Math.abs(rate - average) < 0.5) ?? 'other'),
      codec: codecs.includes(picture.codec_name) ? picture.codec_name : 'other',
      container: containers[path.slice(path.lastIndexOf('.') + 1).toLowerCase()] ?? 'other',
      color: colours.find(([, transfers]) => transfers.includes(picture.color_transfer))?.[0] ?? 'untagged',
      vfr: average > 0 && real > 0 && Math.abs(average - real) > real * 0.02,
      deep: deepFormat.test(picture.pix_fmt),
      portrait: height > width,
      phone: /^iP(?:hone|ad)/.test(String(model ?? '')) || format.tags['com.android.version'] !== undefined,
      timecoded: format.tags.timecode !== undefined || picture.tags.timecode !== undefined,
      noSound: sounds.length === 0,
      severalAudio: sounds.length > 1,
    },
  };
}
