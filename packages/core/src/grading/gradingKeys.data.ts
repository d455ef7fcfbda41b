/** The fields of a grade, the JSON of `data-color-grading`, with what each may hold. */

export interface Range {
  min: number;
  max: number;
}

const CENTRED: Range = { min: -1, max: 1 };
const AMOUNT: Range = { min: 0, max: 1 };
const DEGREES: Range = { min: 0, max: 360 };

/** Colours are graded as they are stored, in the range of BT.709. */
export const VNA_COLOR_GRADING_COLOR_SPACE = 'rec709';

export const VNA_COLOR_GRADING_TOP_LEVEL_KEYS = [
  'enabled',
  'preset',
  'intensity',
  'adjust',
  'wheels',
  'curves',
  'hueCurves',
  'secondaries',
  'details',
  'effects',
  'palette',
  'lut',
  'colorSpace',
] as const;

/** 0 changes nothing. Exposure is in stops. */
export const ADJUST_RANGES = {
  exposure: { min: -2, max: 2 },
  contrast: CENTRED,
  highlights: CENTRED,
  shadows: CENTRED,
  whites: CENTRED,
  blacks: CENTRED,
  temperature: CENTRED,
  tint: CENTRED,
  vibrance: CENTRED,
  saturation: CENTRED,
} as const;
export type AdjustKey = keyof typeof ADJUST_RANGES;

/** Each adds a colour to its part of the brightness. */
export const VNA_COLOR_GRADING_WHEEL_KEYS = ['shadows', 'midtones', 'highlights'] as const;
export type WheelKey = (typeof VNA_COLOR_GRADING_WHEEL_KEYS)[number];
export const WHEEL_RANGES = { hue: DEGREES, amount: AMOUNT } as const;

export const VNA_COLOR_GRADING_CURVE_KEYS = ['red', 'green', 'blue', 'master'] as const;
export type CurveKey = (typeof VNA_COLOR_GRADING_CURVE_KEYS)[number];

/** What a hue curve adds: degrees, or parts of the whole. */
export const HUE_CURVE_RANGES = {
  hueVsHue: { min: -180, max: 180 },
  hueVsSaturation: CENTRED,
  hueVsLuma: CENTRED,
} as const;
export type HueCurveKey = keyof typeof HUE_CURVE_RANGES;
export const CURVE_POINT_LIMIT = 16;

/** Vignette and grain are amounts; the others shape them. */
export const DETAIL_RANGES = {
  vignette: AMOUNT,
  vignetteMidpoint: AMOUNT,
  vignetteRoundness: CENTRED,
  vignetteFeather: AMOUNT,
  grain: AMOUNT,
  grainSize: AMOUNT,
} as const;
export type DetailKey = keyof typeof DETAIL_RANGES;

export const EFFECT_RANGES = {
  bloom: AMOUNT,
  blur: AMOUNT,
  chromaticAberration: AMOUNT,
  dither: AMOUNT,
  halftone: AMOUNT,
  pixelate: AMOUNT,
  posterize: AMOUNT,
  scanlines: AMOUNT,
} as const;
export type EffectKey = keyof typeof EFFECT_RANGES;

export const VNA_COLOR_GRADING_LUT_KEYS = ['src', 'intensity'] as const;

/** A correction of the colours within a range. Hues and their softness are degrees. */
export const SECONDARY_RANGES = {
  key: {
    hue: { center: DEGREES, range: { min: 0, max: 180 }, softness: { min: 0, max: 180 } },
    saturation: { min: AMOUNT, max: AMOUNT, softness: { min: 0, max: 0.5 } },
    luma: { min: AMOUNT, max: AMOUNT, softness: { min: 0, max: 0.5 } },
  },
  correction: {
    hueShift: { min: -180, max: 180 },
    saturation: CENTRED,
    luma: CENTRED,
    temperature: CENTRED,
    tint: CENTRED,
  },
} as const;
/** Range and softness reach to both sides of the centre: more would meet itself. */
export const WIDEST_HUE_KEY = 180;
