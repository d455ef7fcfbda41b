/** The effects that a sound can pass through, the same in preview and film. */
export type EffectParameter = NumberParameter | EnumParameter;

export interface NumberParameter {
  kind: 'number';
  key: string;
  label: string;
  min: number;
  max: number;
  step: number;
  unit: string;
  /**
   * Decides what lies between two points of a lane: half way from 100 to 10,000 is 1000 on a log
   * scale and 5050 on a linear one.
   */
  scale: 'linear' | 'log';
  default: number;
  /** A lane may move it. */
  automatable: boolean;
}

/** One of a few values; no lane moves it. */
interface EnumParameter {
  kind: 'enum';
  key: string;
  label: string;
  /**
   * A given value must equal one of these exactly; unlike a number out of range, it is not moved
   * to the nearest but gives way to `default`.
   */
  options: readonly { value: number; label: string }[];
  default: number;
}

/**
 * The tuple is read by place: lowest, highest, step, then the default.
 */
const parameter = (
  key: string,
  label: string,
  [min, max, step, usual]: readonly [number, number, number, number],
  unit: string,
  { scale = 'linear', automatable = true }: Partial<Pick<NumberParameter, 'scale' | 'automatable'>> = {},
): NumberParameter => ({ kind: 'number', key, label, min, max, step, unit, scale, default: usual, automatable });

const frequency = (usual: number) =>
  parameter('frequency', 'Frequency', [20, 20_000, 1, usual], 'Hz', { scale: 'log' });
const gain = parameter('gain', 'Gain', [-40, 24, 0.1, 0], 'dB');
/**
 * A log scale works by ratios, so the range has to start above 0.
 */
const q = parameter('q', 'Q', [0.1, 18, 0.1, 1], '', { scale: 'log' });
/**
 * The 24 is played as the same filter twice, which is why `playedNodes` looks for that very
 * number.
 */
const slope: EnumParameter = {
  kind: 'enum',
  key: 'slope',
  label: 'Slope',
  options: [12, 24].map((value) => ({ value, label: `${value} dB an octave` })),
  default: 12,
};
/**
 * The arguments are defaults only; compressor and limiter share the ranges. Attack, release and
 * knee ignore lanes.
 */
const dynamics = (threshold: number, ratio: number, attack: number, release: number, knee: number) => [
  parameter('threshold', 'Threshold', [-60, 0, 0.5, threshold], 'dB'),
  parameter('ratio', 'Ratio', [1, 20, 0.1, ratio], ':1'),
  parameter('attack', 'Attack', [0, 1, 0.001, attack], 's', { automatable: false }),
  parameter('release', 'Release', [0.01, 1, 0.01, release], 's', { automatable: false }),
  parameter('knee', 'Knee', [0, 40, 1, knee], 'dB', { automatable: false }),
];

/**
 * `satisfies` checks the entries yet keeps their keys, from which `EffectType` is drawn. A new
 * effect therefore also needs its resting values in `AT_REST`. Plain gain copies the shared
 * parameter to reach down to -60, so the shelves and the bell keep -40.
 */
export const EFFECT_TYPES = {
  gain: { label: 'Gain', params: [{ ...gain, min: -60 }] },
  lowshelf: { label: 'Low shelf', params: [frequency(120), gain, q] },
  peaking: { label: 'Bell', params: [frequency(1000), gain, q] },
  highshelf: { label: 'High shelf', params: [frequency(8000), gain, q] },
  lowpass: { label: 'Low pass', params: [frequency(12_000), q, slope] },
  highpass: { label: 'High pass', params: [frequency(80), q, slope] },
  compressor: { label: 'Compressor', params: dynamics(-24, 4, 0.005, 0.25, 12) },
  limiter: { label: 'Limiter', params: dynamics(-1, 20, 0.001, 0.1, 0) },
} satisfies Record<string, { label: string; params: EffectParameter[] }>;

export type EffectType = keyof typeof EFFECT_TYPES;
