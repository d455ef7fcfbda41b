/*
 * Holds the named looks and the starting values that a grade can be built from. The normalizer
 * finds a look by its key and uses its numbers wherever the written grade has none of its own,
 * after which they are limited to the ranges of their keys. Names are trimmed and lowercased
 * before the lookup, so a key with a capital letter could not be found. Effect strengths and
 * palettes are separate tables that the normalizer does not consult; their values take effect once
 * they are written into a grade.
 */
import type { AdjustKey, DetailKey, EffectKey } from './gradingKeys.data.ts';

/** What a preset sets; all else stays neutral. */
export interface GradingPreset {
  /**
   * Plays no part in normalizing; the key of the record is what a grade stores.
   */
  label: string;
  /**
   * Falls back to 1 when left out, and a written intensity takes precedence.
   */
  intensity?: number;
  /**
   * Overridden key by key: skin-soft with a written contrast of 0 still keeps its highlights at
   * -0.12.
   */
  adjust?: Partial<Record<AdjustKey, number>>;
  /**
   * Laid over the usual shape values, so deep-contrast sets vignette 0.18 and keeps the midpoint
   * of 0.5.
   */
  details?: Partial<Record<DetailKey, number>>;
  /**
   * Effects that are not named stay at 0.
   */
  effects?: Partial<Record<EffectKey, number>>;
}

/** Looks: colour and light. */
export const VNA_COLOR_GRADING_GRADE_PRESETS: Record<string, GradingPreset> = {
  'skin-soft': {
    label: 'Soft skin',
    adjust: { contrast: -0.06, highlights: -0.12, shadows: 0.1, temperature: 0.08, vibrance: 0.12 },
  },
  'clear-day': {
    label: 'Clear day',
    adjust: { exposure: 0.1, contrast: 0.1, highlights: -0.1, whites: 0.08, vibrance: 0.2 },
  },
  'golden-hour': {
    label: 'Golden hour',
    adjust: { exposure: 0.08, highlights: -0.15, shadows: 0.08, temperature: 0.35, tint: 0.05, saturation: 0.08 },
  },
  'blue-hour': {
    label: 'Blue hour',
    adjust: { exposure: -0.15, contrast: 0.06, highlights: -0.1, temperature: -0.35, tint: 0.06, saturation: -0.08 },
  },
  'warm-print': {
    label: 'Warm print',
    adjust: { contrast: 0.12, highlights: -0.18, blacks: 0.12, temperature: 0.18, saturation: -0.06 },
    details: { grain: 0.12 },
  },
  faded: {
    label: 'Faded',
    adjust: { contrast: -0.18, shadows: 0.15, blacks: -0.35, whites: -0.2, saturation: -0.22 },
  },
  'silver-retained': {
    label: 'Retained silver',
    adjust: { contrast: 0.32, highlights: 0.08, blacks: 0.15, saturation: -0.55 },
  },
  'deep-contrast': {
    label: 'Deep contrast',
    adjust: { contrast: 0.28, shadows: -0.1, blacks: 0.2, vibrance: 0.15 },
    details: { vignette: 0.18 },
  },
  'black-and-white': { label: 'Black and white', adjust: { contrast: 0.14, saturation: -1 } },
};

/** Looks that need the picture around a pixel. */
export const VNA_COLOR_GRADING_EFFECT_PRESETS: Record<string, GradingPreset> = {
  'old-television': {
    label: 'Old television',
    adjust: { saturation: -0.15 },
    details: { vignette: 0.3 },
    effects: { scanlines: 0.5, chromaticAberration: 0.25, bloom: 0.2 },
  },
  'dream-glow': { label: 'Dream glow', adjust: { contrast: -0.1, highlights: 0.1 }, effects: { bloom: 0.6 } },
  'newspaper-dots': { label: 'Newspaper dots', adjust: { saturation: -1, contrast: 0.25 }, effects: { halftone: 0.6 } },
  'few-colors': { label: 'Few colors', effects: { posterize: 0.6, dither: 0.4 } },
};

/**
 * Both groups share one set of names; if a key stood in both, the effect preset would replace the
 * look.
 */
export const VNA_COLOR_GRADING_PRESETS: Record<string, GradingPreset> = {
  ...VNA_COLOR_GRADING_GRADE_PRESETS,
  ...VNA_COLOR_GRADING_EFFECT_PRESETS,
};

/** How strong an effect is when it is switched on. */
export const VNA_COLOR_GRADING_EFFECT_APPLY_DEFAULTS: Record<EffectKey, number> = {
  bloom: 0.5,
  blur: 0.2,
  chromaticAberration: 0.3,
  dither: 0.6,
  halftone: 0.6,
  pixelate: 0.3,
  posterize: 0.6,
  scanlines: 0.5,
};

/** For the effects that draw with few colours, from dark to light. */
export const VNA_COLOR_GRADING_PALETTES: Record<string, { label: string; colors: string[] }> = {
  newsprint: { label: 'Newsprint', colors: ['#1b1a17', '#f1ece0'] },
  blueprint: { label: 'Blueprint', colors: ['#0d2a55', '#3f6fb0', '#e6eef8'] },
  ember: { label: 'Ember', colors: ['#1d1b2a', '#7a2e3a', '#c8553d', '#f2e8cf'] },
  moss: { label: 'Moss', colors: ['#16261b', '#3d5a35', '#8fa862', '#e4edc4'] },
};
