import type { EffectType } from '@vantora/core/lanes/effectTypes.data.ts';

interface EffectWords {
  /** What it does for a sound, in everyday words. */
  label: string;
  /** The parameter that says most about it. */
  primary: string;
  /** What that one's slider leads to, at its left and right end. */
  ends?: [low: string, high: string];
  /** Hertz: the part of the sound that it is for. */
  band?: [low: number, high: number];
}

export const EFFECT_WORDS: Record<EffectType, EffectWords> = {
  highpass: { label: 'Low cut', primary: 'frequency', band: [20, 250] },
  lowpass: { label: 'High cut', primary: 'frequency', band: [4_000, 20_000] },
  lowshelf: { label: 'Bass', primary: 'gain', ends: ['Thinner', 'Fuller'], band: [20, 250] },
  peaking: { label: 'Tone', primary: 'gain', ends: ['Less of it', 'More of it'], band: [250, 4_000] },
  highshelf: { label: 'Treble', primary: 'gain', ends: ['Duller', 'Brighter'], band: [4_000, 20_000] },
  compressor: { label: 'Even out', primary: 'threshold', ends: ['Firm', 'Gentle'] },
  limiter: { label: 'Limit', primary: 'threshold', ends: ['Early', 'Late'] },
  gain: { label: 'Gain', primary: 'gain', ends: ['Quieter', 'Louder'] },
};

/** The hearing range, from low to high. Hertz. */
export const BANDS = [
  { name: 'Rumble', from: 20, to: 60, says: 'felt more than heard' },
  { name: 'Bass', from: 60, to: 250, says: 'the weight of voices and engines' },
  { name: 'Body', from: 250, to: 800, says: 'warmth, and what sounds boxy' },
  { name: 'Middle', from: 800, to: 2_500, says: 'where words are told apart' },
  { name: 'Presence', from: 2_500, to: 6_000, says: 'how near it seems' },
  { name: 'Air', from: 6_000, to: 20_000, says: 'breath, cymbals and hiss' },
] as const;
