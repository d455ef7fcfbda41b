import type { CutoutStyles } from './pictureCommit.ts';

/** The filter that draws a cut-out's outline and shadow, in the film as in the picture editor; empty for neither. */
export function cutoutFilter({ outline, shadow }: Pick<CutoutStyles, 'outline' | 'shadow'>): string {
  const around = [
    [5, 0],
    [-5, 0],
    [0, 5],
    [0, -5],
  ].map(([x, y]) => `drop-shadow(${x}px ${y}px 0 #fff)`);
  return [...(outline ? around : []), ...(shadow ? ['drop-shadow(0 12px 24px rgb(0 0 0 / 0.4))'] : [])].join(' ');
}

/** For a picture that lies in its box as `objectFit` says, how large a mask is that lies on it. */
export function maskSizeOf(objectFit: string): string {
  if (objectFit === 'contain' || objectFit === 'cover') return objectFit;
  if (objectFit === 'scale-down') return 'contain';
  return objectFit === 'none' ? 'auto' : '100% 100%';
}

/** Place and size of a texture, as `background` takes them. */
export const textureSize = (scale: number): string =>
  Math.abs(scale - 1) < 0.001 ? 'center / cover' : `center / ${Math.round(scale * 1000) / 10}%`;

export const BLEND_MODES = [
  ...['normal', 'multiply', 'screen', 'overlay', 'darken', 'lighten', 'color-dodge', 'color-burn', 'hard-light'],
  ...['soft-light', 'difference', 'exclusion', 'hue', 'saturation', 'color', 'luminosity'],
] as const;
