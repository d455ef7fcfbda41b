/*
 * Converts sRGB colours with channels from 0 to 1 to CIE Lab and back, by way of linear light and
 * XYZ. The two smaller measures follow the same path one way, so their results agree with `toLab`.
 */
import { clamp } from '@vantora/core/grading/curveTables.ts';
import type { Color } from '@vantora/core/grading/cubeLut.ts';

/** Lightness from 0 to 100, then green to red, then blue to yellow. */
export type Lab = [lightness: number, a: number, b: number];

export const toLinear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);
export const fromLinear = (value: number) => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055);

/** Of daylight. */
const white = [0.95047, 1, 1.08883] as const;
/**
 * The straight piece near black gives 16/116 for 0, which makes the lightness of black exactly 0.
 */
const root = (value: number) => (value > 216 / 24389 ? Math.cbrt(value) : (value * 24389) / 27 / 116 + 16 / 116);
/**
 * Undoes `root`; 6/29 is what `root` gives at 216/24389, so both change pieces at the same colour.
 */
const cube = (value: number) => (value > 6 / 29 ? value ** 3 : ((value - 16 / 116) * 116 * 27) / 24389);

export function toLab(color: Color): Lab {
  const [r, g, b] = [toLinear(color[0]), toLinear(color[1]), toLinear(color[2])];
  // Dividing by the white point brings `a` and `b` of a grey to about 0.
  const x = root((0.4124564 * r + 0.3575761 * g + 0.1804375 * b) / white[0]);
  const y = root(0.2126729 * r + 0.7151522 * g + 0.072175 * b);
  const z = root((0.0193339 * r + 0.119192 * g + 0.9503041 * b) / white[2]);
  return [116 * y - 16, 500 * (x - y), 200 * (y - z)];
}

export function fromLab([lightness, a, b]: Lab): Color {
  const middle = (lightness + 16) / 116;
  const [x, y, z] = [white[0] * cube(middle + a / 500), cube(middle), white[2] * cube(middle - b / 200)];
  // Lab holds colours that a screen cannot show; their channels are cut here, so these do not
  // survive the way back unchanged.
  return [
    fromLinear(clamp(3.2404542 * x - 1.5371385 * y - 0.4985314 * z, 0, 1)),
    fromLinear(clamp(-0.969266 * x + 1.8760108 * y + 0.041556 * z, 0, 1)),
    fromLinear(clamp(0.0556434 * x - 0.2040259 * y + 1.0572252 * z, 0, 1)),
  ];
}

export const lightnessOf = (color: Color): number =>
  116 * root(0.2126729 * toLinear(color[0]) + 0.7151522 * toLinear(color[1]) + 0.072175 * toLinear(color[2])) - 16;

export const chromaOf = (color: Color): number => {
  const [, a, b] = toLab(color);
  return Math.hypot(a, b);
};

/** The grey of this lightness. */
export const greyOf = (lightness: number): number => fromLinear(clamp(cube((lightness + 16) / 116), 0, 1));
