import { toEvenSize } from '@vantora/ffmpeg/pictures.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

const heights = [180, 360, 540, 720, 1080, 2160];
/** A preview is seldom shown larger; the film itself is rendered from the real file. */
const usual = 720;
const light = 360;

/** Few sizes, so that a window that is resized does not have every film converted anew. */
export function copyBox(asked: string | undefined, isLight = false): Size {
  const [, width, height] = /^(\d{1,5})x(\d{1,5})$/.exec(asked ?? '') ?? [];
  const wanted = height === undefined ? usual : Math.max(Number(height), Number(width) * (9 / 16));
  const fitting = heights.find((one) => one >= wanted) ?? heights.at(-1)!;
  const chosen = isLight ? Math.min(light, fitting) : fitting;
  return { width: Math.round((chosen * 16) / 9), height: chosen };
}

/** Filter that makes a picture no larger than the box; `even` for coders that take only such sizes. */
export function fitInto({ width, height }: Size, { even = false } = {}): string {
  const fit = `scale=w='min(${width},iw)':h='min(${height},ih)':force_original_aspect_ratio=decrease`;
  return even ? `${fit},${toEvenSize}` : fit;
}
