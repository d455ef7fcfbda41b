import type { EncoderOptions } from '@vantora/studio-contracts/exports/encoderOptions.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import type { Pixels } from '../page/messages.ts';

export const FORMATS = ['mp4', 'webm', 'mov', 'gif', 'png'] as const;
export type Format = (typeof FORMATS)[number];
export const QUALITIES = ['draft', 'standard', 'high'] as const;
type Quality = (typeof QUALITIES)[number];
/** As FFmpeg counts them. */
const PRORES = { proxy: 0, lt: 1, default: 2, hq: 3, '4444': 4 } as const;

export interface Encoding extends EncoderOptions {
  format: Format;
  quality: Quality;
}

const colour = ['-color_range', 'tv', '-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];

/** Encoders that keep more of the colours are given all of them. */
export function pixelsFor({ format, chromaSubsampling }: Encoding): Pixels {
  return (format === 'mp4' || format === 'webm') && chromaSubsampling !== '444' ? 'yuv420p' : 'bgr0';
}

/** Whether what a film leaves empty can stay so. */
export function keepsTransparency({ format, proresProfile }: Encoding): boolean {
  return format === 'png' || format === 'webm' || (format === 'mov' && proresProfile === '4444');
}

/** Pictures as they come from the pages. */
export function pictureInput({ width, height }: Size, rate: FrameRate, pixels: Pixels | null): string[] {
  const pace = `${rate.num}/${rate.den}`;
  if (!pixels) return ['-f', 'image2pipe', '-c:v', 'png', '-framerate', pace];
  const picture = ['-f', 'rawvideo', '-pix_fmt', pixels, '-s', `${width}x${height}`, '-r', pace];
  return [...picture, ...(pixels === 'yuv420p' ? colour : [])];
}

/** Does nothing to pictures that are so already. */
const toFilm = [
  '-vf',
  'scale=out_color_matrix=bt709:out_range=tv,setparams=range=tv:colorspace=bt709:color_primaries=bt709:color_trc=bt709',
];

/** A page's colours in an HDR file: its white is the white that HDR films keep for writing. */
const toHdr = [
  '-vf',
  `${toFilm[1]},format=yuv420p10le,zscale=t=linear:npl=203,format=gbrpf32le,zscale=p=bt2020:t=arib-std-b67:m=bt2020nc:r=tv:npl=203,format=yuv420p10le`,
  ...['-color_range', 'tv', '-colorspace', 'bt2020nc', '-color_primaries', 'bt2020', '-color_trc', 'arib-std-b67'],
];

const h264 = {
  draft: { preset: 'superfast', crf: 28 },
  standard: { preset: 'veryfast', crf: 18 },
  high: { preset: 'fast', crf: 15 },
};
const vp9 = { draft: 40, standard: 31, high: 22 };

/** One encoder cannot use more, and the pages need the rest. */
const H264_THREADS = '3';

/** What the encoder makes of the pictures. */
export function videoArguments(encoding: Encoding, transparent: boolean): string[] {
  const { format, quality, crf, videoBitrate, proresProfile = 'default' } = encoding;
  const amount = (usual: number) => (videoBitrate ? ['-b:v', videoBitrate] : ['-crf', String(crf ?? usual)]);
  switch (format) {
    case 'mp4': {
      const { preset, crf: usual } = h264[quality];
      const how = ['-preset', preset, ...amount(usual), ...limits(encoding)];
      if (encoding.hdrMode === 'force-hdr')
        return ['-c:v', 'libx265', ...how, '-x265-params', 'log-level=error', '-tag:v', 'hvc1', ...toHdr];
      const pixels = encoding.chromaSubsampling === '444' ? 'yuv444p' : 'yuv420p';
      return ['-c:v', 'libx264', ...how, '-threads', H264_THREADS, ...toFilm, '-pix_fmt', pixels, ...colour];
    }
    case 'webm': {
      const speed = ['-deadline', 'realtime', '-cpu-used', quality === 'high' ? '5' : '8', '-row-mt', '1'];
      const how = ['-b:v', '0', ...amount(vp9[quality]), '-threads', '8', '-tile-columns', '2'];
      const pixels = transparent ? ['-pix_fmt', 'yuva420p', '-auto-alt-ref', '0'] : ['-pix_fmt', 'yuv420p'];
      return ['-c:v', 'libvpx-vp9', ...toFilm, ...speed, ...how, ...pixels, ...colour];
    }
    case 'mov': {
      const profile = ['-profile:v', String(PRORES[proresProfile])];
      // The quick encoder knows no transparency.
      if (proresProfile !== '4444')
        return ['-c:v', 'prores_aw', ...toFilm, ...profile, '-vendor', 'apl0', '-pix_fmt', 'yuv422p10le'];
      return ['-c:v', 'prores_ks', ...toFilm, ...profile, '-vendor', 'apl0', '-pix_fmt', 'yuva444p10le'];
    }
    case 'gif':
      // Without loss, for `makeGif`: its colours are chosen from all pictures, which would not fit into memory.
      return ['-c:v', 'libx264rgb', '-qp', '0', '-preset', 'ultrafast', '-pix_fmt', 'bgr0'];
    case 'png':
      return ['-pix_fmt', transparent ? 'rgba' : 'rgb24', '-start_number', '0'];
  }
}

/** What streaming services ask for. A limit of the rate means nothing without a buffer to measure it in. */
function limits({ keyframeIntervalSeconds: seconds, maxBitrate, bufferSize = maxBitrate }: Encoding): string[] {
  return [
    ...(seconds ? ['-force_key_frames', `expr:gte(t,n_forced*${seconds})`] : []),
    ...(maxBitrate ? ['-maxrate', maxBitrate, '-bufsize', bufferSize!] : []),
  ];
}

/** By the format that was asked for, whatever the file is called. An MP4 plays before all of it has arrived. */
export function containerArguments({ format, gifLoop = 0 }: Encoding): string[] {
  if (format === 'gif') return ['-f', format, '-loop', String(gifLoop)];
  return format === 'png' ? [] : ['-f', format, ...(format === 'mp4' ? ['-movflags', '+faststart'] : [])];
}

export function soundArguments(format: Format): string[] | null {
  switch (format) {
    case 'mp4':
      return ['-c:a', 'aac', '-b:a', '192k'];
    case 'webm':
      return ['-c:a', 'libopus', '-b:a', '160k'];
    case 'mov':
      return ['-c:a', 'pcm_s16le'];
    case 'gif':
    case 'png':
      return null;
  }
}
