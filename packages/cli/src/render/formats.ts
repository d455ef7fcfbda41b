import type { FrameRate } from '@vantora/studio-contracts/render/frameRate.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

export const FORMATS = ['mp4', 'webm', 'mov', 'gif', 'png'] as const;
export type Format = (typeof FORMATS)[number];
export const QUALITIES = ['draft', 'standard', 'high'] as const;
export type Quality = (typeof QUALITIES)[number];
/** As FFmpeg counts them. */
export const PRORES = { proxy: 0, lt: 1, standard: 2, hq: 3, '4444': 4 } as const;
export type ProresProfile = keyof typeof PRORES;

export interface Encoding {
  format: Format;
  quality: Quality;
  crf?: number;
  proresProfile: ProresProfile;
}

const colour = ['-color_range', 'tv', '-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];

/** Pictures as the lanes hand them over. */
export function rawPictures({ width, height }: Size, rate: FrameRate): string[] {
  const size = ['-s', `${width}x${height}`, '-r', `${rate.num}/${rate.den}`];
  return ['-f', 'rawvideo', '-pix_fmt', 'yuv420p', ...size, ...colour];
}

const h264 = {
  draft: { preset: 'superfast', crf: 28 },
  standard: { preset: 'veryfast', crf: 18 },
  high: { preset: 'fast', crf: 15 },
};
const vp9 = { draft: 40, standard: 31, high: 22 };

/** One encoder cannot use more, and the pages need the rest. */
const H264_THREADS = '3';

/** What the encoder makes of the pictures; `open` films keep what lies behind them see-through. */
export function videoArguments({ format, quality, crf, proresProfile }: Encoding, isOpen: boolean): string[] {
  switch (format) {
    case 'mp4': {
      const { preset, crf: usual } = h264[quality];
      const how = ['-preset', preset, '-crf', String(crf ?? usual), '-threads', H264_THREADS];
      return ['-c:v', 'libx264', ...how, '-pix_fmt', 'yuv420p', ...colour, '-movflags', '+faststart'];
    }
    case 'webm': {
      const speed = ['-deadline', 'realtime', '-cpu-used', quality === 'high' ? '5' : '8', '-row-mt', '1'];
      const how = ['-crf', String(crf ?? vp9[quality]), '-b:v', '0', '-threads', '8', '-tile-columns', '2'];
      const pixels = isOpen ? ['-pix_fmt', 'yuva420p', '-auto-alt-ref', '0'] : ['-pix_fmt', 'yuv420p'];
      return ['-c:v', 'libvpx-vp9', ...speed, ...how, ...pixels, ...colour];
    }
    case 'mov': {
      const pixels = proresProfile === '4444' ? 'yuva444p10le' : 'yuv422p10le';
      const how = ['-profile:v', String(PRORES[proresProfile]), '-vendor', 'apl0', '-pix_fmt', pixels];
      return ['-c:v', 'prores_ks', ...how, ...colour];
    }
    case 'gif':
      return ['-vf', 'split[a][b];[a]palettegen=stats_mode=diff[p];[b][p]paletteuse=dither=bayer:bayer_scale=4'];
    case 'png':
      return ['-pix_fmt', isOpen ? 'rgba' : 'rgb24', '-start_number', '0'];
  }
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
