/** A grade with every value in place and in its range: what preview, film and panel work with. */
import {
  ADJUST_RANGES,
  CURVE_POINT_LIMIT,
  DETAIL_RANGES,
  EFFECT_RANGES,
  HUE_CURVE_RANGES,
  SECONDARY_RANGES,
  VNA_COLOR_GRADING_COLOR_SPACE,
  VNA_COLOR_GRADING_CURVE_KEYS,
  VNA_COLOR_GRADING_WHEEL_KEYS,
  WHEEL_RANGES,
  type AdjustKey,
  type CurveKey,
  type DetailKey,
  type EffectKey,
  type HueCurveKey,
  type Range,
  type WheelKey,
} from './gradingKeys.data.ts';
import { VNA_COLOR_GRADING_PRESETS } from './gradingPresets.data.ts';

type CurvePoint = [input: number, output: number];

/**
 * The hue means nothing while the amount is 0, so a wheel is judged by its amount alone.
 */
interface ColorWheel {
  /** Degrees. */
  hue: number;
  amount: number;
}

/**
 * Derived from the range tables, so a key added there must also appear in the values.
 */
type Numbers<Ranges> = { [Key in keyof Ranges]: number };
type SecondaryKey = { [Part in keyof typeof SECONDARY_RANGES.key]: Numbers<(typeof SECONDARY_RANGES.key)[Part]> };

export interface SecondaryCorrection {
  enabled: boolean;
  /** Which colours it corrects. */
  key: SecondaryKey;
  correction: Numbers<typeof SECONDARY_RANGES.correction>;
}

/**
 * Every section is present, so readers need no fallbacks; only preset, palette and lut can be
 * null.
 */
export interface ColorGrading {
  /**
   * A grade that is off is represented by null, never by false here.
   */
  enabled: true;
  /**
   * Trimmed and lowercased. An unknown name is kept as well, though it sets no values.
   */
  preset: string | null;
  intensity: number;
  adjust: Record<AdjustKey, number>;
  wheels: Record<WheelKey, ColorWheel>;
  /** Empty where a curve changes nothing. */
  curves: Record<CurveKey, CurvePoint[]>;
  hueCurves: Record<HueCurveKey, CurvePoint[]>;
  secondaries: SecondaryCorrection[];
  details: Record<DetailKey, number>;
  effects: Record<EffectKey, number>;
  palette: string[] | null;
  lut: { src: string; intensity: number } | null;
  colorSpace: string;
}

const AMOUNT: Range = { min: 0, max: 1 };
/**
 * These only shape a vignette or grain and are therefore not 0; alone they do not make a grade
 * active.
 */
const USUAL_DETAILS: Partial<Record<DetailKey, number>> = {
  vignetteMidpoint: 0.5,
  vignetteFeather: 0.5,
  grainSize: 0.25,
};
/**
 * A range of 180 to both sides covers the whole circle, so a part of the key that is left out
 * excludes no colour.
 */
const USUAL_KEY: SecondaryKey = {
  hue: { center: 0, range: 180, softness: 0 },
  saturation: { min: 0, max: 1, softness: 0 },
  luma: { min: 0, max: 1, softness: 0 },
};

/**
 * Takes the attribute's text, the name of a preset, or the value itself. Null for no grade, and for one that is off.
 */
export function normalizeVnaColorGrading(value: unknown): ColorGrading | null {
  const grade = readGrade(value);
  // Only a literal false switches a grade off; a missing or odd value leaves it on.
  if (!grade || grade.enabled === false) return null;
  const name = typeof grade.preset === 'string' ? grade.preset.trim().toLowerCase() : '';
  // Looking at own keys alone keeps a name such as constructor from finding something inherited.
  const preset = Object.hasOwn(VNA_COLOR_GRADING_PRESETS, name) ? VNA_COLOR_GRADING_PRESETS[name]! : null;
  const curves = recordOf(grade.curves);
  const hueCurves = recordOf(grade.hueCurves);
  const wheels = recordOf(grade.wheels);
  return {
    enabled: true,
    preset: name === '' ? null : name,
    intensity: within(grade.intensity, AMOUNT, preset?.intensity ?? 1),
    adjust: numbers(grade.adjust, ADJUST_RANGES, preset?.adjust),
    wheels: fromKeys(VNA_COLOR_GRADING_WHEEL_KEYS, (key) => numbers(wheels[key], WHEEL_RANGES)),
    curves: fromKeys(VNA_COLOR_GRADING_CURVE_KEYS, (key) => toneCurve(curves[key])),
    hueCurves: fromKeys(Object.keys(HUE_CURVE_RANGES) as HueCurveKey[], (key) =>
      hueCurve(hueCurves[key], HUE_CURVE_RANGES[key]),
    ),
    secondaries: Array.isArray(grade.secondaries) ? grade.secondaries.filter(isRecord).map(secondary) : [],
    details: numbers(grade.details, DETAIL_RANGES, { ...USUAL_DETAILS, ...preset?.details }),
    effects: numbers(grade.effects, EFFECT_RANGES, preset?.effects),
    palette: palette(grade.palette),
    lut: lut(grade.lut),
    colorSpace: (typeof grade.colorSpace === 'string' && grade.colorSpace.trim()) || VNA_COLOR_GRADING_COLOR_SPACE,
  };
}

/** What does not differ from its neutral value by more than this is neutral. */
const COUNTS = 0.0001;
/**
 * The limit itself is still neutral: 0.0001 does not count, 0.0002 does, in either direction.
 */
const counts = (value: number) => Math.abs(value) > COUNTS;

/** Whether a grade changes any pixel. */
export function isVnaColorGradingActive(grade: ColorGrading | null): boolean {
  // Spatial stages come first because they act even at intensity 0, where changesColors answers
  // false.
  return grade !== null && (spatialStagesOf(grade).length > 0 || changesColors(grade));
}

/**
 * Judges the settings and not their result: a LUT with some intensity counts even if its table
 * maps each colour to itself.
 */
export function changesColors(grade: ColorGrading): boolean {
  if (grade.intensity === 0) return false;
  return (
    (grade.lut !== null && grade.lut.intensity !== 0) ||
    Object.values(grade.adjust).some(counts) ||
    Object.values(grade.wheels).some(({ amount }) => counts(amount)) ||
    [...Object.values(grade.curves), ...Object.values(grade.hueCurves)].some((points) => points.length > 0) ||
    grade.secondaries.some(({ enabled, correction }) => enabled && Object.values(correction).some(counts))
  );
}

/** What a table of colours cannot hold, since it depends on the place in the picture. */
export function spatialStagesOf({ details, effects }: ColorGrading): string[] {
  // Midpoint, feather and grain size are left out on purpose, since their usual values are above 0
  // and would make every grade look spatial.
  const shaped = { vignette: details.vignette, grain: details.grain, ...effects };
  return Object.entries(shaped).flatMap(([name, value]) => (counts(value) ? [name] : []));
}

/** As it was written. The name of a preset alone is one too. */
export function readGrade(value: unknown): Record<string, unknown> | null {
  // The given object itself is handed back and not a copy, so callers must not write to it.
  if (typeof value !== 'string') return isRecord(value) ? value : null;
  const text = value.trim();
  // Text without an opening brace is taken as a name: faded becomes a grade with only that preset,
  // and blank text is no grade.
  if (!text.startsWith('{')) return text === '' ? null : { preset: text };
  try {
    const read: unknown = JSON.parse(text);
    return isRecord(read) ? read : null;
  } catch {
    // Broken JSON counts as no grade, so a half-typed attribute does not throw.
    return null;
  }
}

function within(value: unknown, { min, max }: Range, usual = 0): number {
  // Numbers in quotes, NaN and infinities are not converted but replaced by the usual value.
  // Clamping comes afterwards and so covers presets too: an exposure of 5 becomes 2.
  const number = typeof value === 'number' && Number.isFinite(value) ? value : usual;
  return Math.min(max, Math.max(min, number));
}

function numbers<Key extends string>(
  given: unknown,
  ranges: Readonly<Record<Key, Range>>,
  usual: Partial<Record<Key, number>> = {},
): Record<Key, number> {
  const values = recordOf(given);
  // Walks the keys of the ranges and not those of the input, so unknown keys vanish and missing
  // ones are filled.
  return fromKeys(Object.keys(ranges) as Key[], (key) => within(values[key], ranges[key], usual[key]));
}

function fromKeys<Key extends string, Value>(keys: readonly Key[], make: (key: Key) => Value): Record<Key, Value> {
  return Object.fromEntries(keys.map((key) => [key, make(key)])) as Record<Key, Value>;
}

/** Sorted, each input once, from 0 to 1; nothing where it leaves every value as it is. */
function toneCurve(given: unknown): CurvePoint[] {
  const points = pairs(given).map(([input, output]): CurvePoint => [within(input, AMOUNT), within(output, AMOUNT)]);
  // Also true for an empty list. Points on the diagonal change nothing, so [[0.5, 0.5]] gives no
  // curve.
  if (points.every(([input, output]) => !counts(input - output))) return [];
  // The ends stand first so that a written point at 0 or 1 replaces them: [[0, 0.1]] becomes [0,
  // 0.1] and [1, 1].
  return atMost(byInput([[0, 0], [1, 1], ...points]));
}

function hueCurve(given: unknown, range: Range): CurvePoint[] {
  // The remainder keeps the sign of its operand, hence the second turn: -10 becomes 350, and 360
  // becomes 0.
  const points = pairs(given).map(([hue, delta]): CurvePoint => [((hue % 360) + 360) % 360, within(delta, range)]);
  // Merging must follow the folding, since 0 and 360 are only then seen as the same hue.
  const whole = atMost(byInput(points));
  // Fewer than three different hues make no curve; points at 0, 120 and 360 are just two.
  return whole.length < 3 || points.every(([, delta]) => !counts(delta)) ? [] : whole;
}

/** Leaves out points before the last one where there are too many: the two ends of a curve stay. */
function atMost(points: CurvePoint[]): CurvePoint[] {
  // Needs sorted points. Of 17 the first 15 and the last remain, which makes 16.
  return points.length > CURVE_POINT_LIMIT ? [...points.slice(0, CURVE_POINT_LIMIT - 1), points.at(-1)!] : points;
}

/** A later point takes the place of an earlier one. */
function byInput(points: CurvePoint[]): CurvePoint[] {
  // A map keeps the last value for each key, so [0.2, 0.3] and [0.2, 0.4] leave [0.2, 0.4].
  // Sorting is needed because a replaced key keeps its old place.
  return [...new Map(points)].toSorted(([a], [b]) => a - b);
}

function pairs(given: unknown): CurvePoint[] {
  const isPair = (point: unknown): point is CurvePoint =>
    Array.isArray(point) && point.length === 2 && point.every((part) => Number.isFinite(part));
  // Malformed points are skipped one by one and the others stay; anything but a list counts as
  // empty.
  return Array.isArray(given) ? given.filter(isPair) : [];
}

/**
 * A correction that is off stays in the list with its values, and changesColors passes over it.
 */
function secondary(given: Record<string, unknown>): SecondaryCorrection {
  const key = recordOf(given.key);
  const { hue, saturation, luma } = SECONDARY_RANGES.key;
  return {
    enabled: given.enabled !== false,
    key: {
      hue: numbers(key.hue, hue, USUAL_KEY.hue),
      saturation: numbers(key.saturation, saturation, USUAL_KEY.saturation),
      luma: numbers(key.luma, luma, USUAL_KEY.luma),
    },
    correction: numbers(given.correction, SECONDARY_RANGES.correction),
  };
}

function palette(given: unknown): string[] | null {
  const colors = Array.isArray(given) ? given.filter((color) => typeof color === 'string') : [];
  // One bad colour drops the whole palette: #fff beside #000000 gives null, because the short form
  // is not accepted.
  const isWhole = colors.length >= 2 && colors.length <= 6 && colors.every((color) => /^#[\da-f]{6}$/i.test(color));
  return isWhole ? colors : null;
}

function lut(given: unknown): ColorGrading['lut'] {
  // A plain string is short for that source at full strength.
  const { src, intensity } = typeof given === 'string' ? { src: given, intensity: 1 } : recordOf(given);
  if (typeof src !== 'string' || src.trim() === '') return null;
  // An intensity of 0 keeps the address in the grade, though the LUT then changes nothing.
  return { src: src.trim(), intensity: within(intensity, AMOUNT, 1) };
}

const recordOf = (value: unknown) => (isRecord(value) ? value : {});

/**
 * Lists are objects to typeof as well and must be shut out, or one could pass for a section.
 */
function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
