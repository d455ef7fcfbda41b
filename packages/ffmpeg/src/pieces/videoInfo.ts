import { MediaFailure } from '../failure.ts';
import { type MediaFacts, probe } from '../probe.ts';

export interface VideoInfo {
  /** As it is shown. */
  width: number;
  height: number;
  fps: number;
  frames: number;
  /** Seconds of the file, and of its pictures alone. */
  duration: number;
  pictureSeconds: number;
  vfr: boolean;
  hdr: boolean;
  alpha: boolean;
}

export const videoInfo = async (file: string, signal?: AbortSignal): Promise<VideoInfo> =>
  infoOf(await probe(file, signal));

/** A video's facts as plain numbers, for work that counts its frames. */
export function infoOf({ seconds, video }: Pick<MediaFacts, 'seconds' | 'video'>): VideoInfo {
  if (!video?.frameRate) throw new MediaFailure('The file holds no video.', { reason: 'invalid' });
  const { width, height, frameRate, hdr } = video;
  const fps = frameRate.num / frameRate.den;
  const duration = seconds ?? video.seconds ?? 0;
  return {
    width,
    height,
    fps,
    frames: video.frames ?? Math.round(duration * fps),
    duration,
    pictureSeconds: video.seconds ?? duration,
    vfr: video.variableFrameRate,
    hdr: hdr === 'pq' || hdr === 'hlg',
    alpha: video.hasAlpha,
  };
}
