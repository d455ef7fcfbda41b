import type { Seconds, Size } from '../units.ts';
import { cloudFps } from './frameRate.ts';

const shapes = [16 / 9, 9 / 16, 1];

/** "missing": a file that its pages name. */
type CloudFitProblem = 'missing' | 'shape' | 'size' | 'fps';

/** "left-out": the cloud would not get all of its files. */
export type WhyHere = CloudFitProblem | 'left-out';

/** Why a film cannot be rendered in the cloud; the first reason that applies. */
export function cloudFitProblem({
  film,
  fps,
  tooBig,
  missing,
}: {
  film?: Size;
  fps: number;
  tooBig?: boolean;
  missing?: boolean;
}): CloudFitProblem | undefined {
  if (missing) return 'missing';
  if (film && shapes.every((shape) => Math.abs(film.width / film.height - shape) > 0.05)) return 'shape';
  if (tooBig) return 'size';
  return cloudFps(fps) === undefined ? 'fps' : undefined;
}

/** Films longer than this are offered to the cloud first, where that is switched on. */
const longFilms: Record<string, Seconds | undefined> = { darwin: 180, win32: 30 };

export function preselectedPlace(seconds: Seconds | null, platform: string): 'mac' | 'cloud' {
  return seconds !== null && seconds > (longFilms[platform] ?? Infinity) ? 'cloud' : 'mac';
}
