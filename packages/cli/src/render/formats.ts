import type { FrameRate } from '@vantora/studio-contracts/render/frameRate.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import type { Pixels } from '../page/messages.ts';

export const FORMATS = ['mp4', 'webm', 'mov', 'gif', 'png'] as const;
export type Format = (typeof FORMATS)[number];
export const QUALITIES = ['draft', 'standard', 'high'] as const;
type Quality = (typeof QUALITIES)[number];
/** As FFmpeg counts them. */
export const PRORES = { proxy: 0, lt: 1, standard: 2, hq: 3, '4444': 4 } as const;
type ProresProfile = keyof typeof PRORES;

export interface Encoding {
  format: Format;
  quality: Quality;
  crf?: number;
  proresProfile: ProresProfile;
}

const colour = ['-color_range', 'tv', '-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];

/** Encoders that keep more of the colours are given all of them. */
export function pixelsFor(format: Format): Pixels {
  return format === 'mp4' || format === 'webm' ? 'yuv420p' : 'bgr0';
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

const h264 = {
  draft: { preset: 'superfast', crf: 28 },
  standard: { preset: 'veryfast', crf: 18 },
  high: { preset: 'fast', crf: 15 },
};
const vp9 = { draft: 40, standard: 31, high: 22 };

/** One encoder cannot use more, and the pages need the rest. */
const H264_THREADS = '3';

/** What the encoder makes of the pictures. */
export function videoArguments({ format, quality, crf, proresProfile }: Encoding, transparent: boolean): string[] {
  switch (format) {
    case 'mp4': {
      const { preset, crf: usual } = h264[quality];
      const how = ['-preset', preset, '-crf', String(crf ?? usual), '-threads', H264_THREADS];
      return ['-c:v', 'libx264', ...how, ...toFilm, '-pix_fmt', 'yuv420p', ...colour];
    }
    case 'webm': {
      const speed = ['-deadline', 'realtime', '-cpu-used', quality === 'high' ? '5' : '8', '-row-mt', '1'];
      const how = ['-crf', String(crf ?? vp9[quality]), '-b:v', '0', '-threads', '8', '-tile-columns', '2'];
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

/** By the format that was asked for, whatever the file is called. An MP4 plays before all of it has arrived. */
export function containerArguments(format: Format): string[] {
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
