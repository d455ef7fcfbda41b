/** Everything that is wrong with the value of `data-color-grading`, each at its own place. */
import { variableNamedBy } from './gradeText.ts';
import {
  ADJUST_RANGES,
  CURVE_POINT_LIMIT,
  DETAIL_RANGES,
  EFFECT_RANGES,
  HUE_CURVE_RANGES,
  SECONDARY_RANGES,
  VNA_COLOR_GRADING_CURVE_KEYS,
  VNA_COLOR_GRADING_LUT_KEYS,
  VNA_COLOR_GRADING_TOP_LEVEL_KEYS,
  VNA_COLOR_GRADING_WHEEL_KEYS,
  WHEEL_RANGES,
  WIDEST_HUE_KEY,
  type Range,
} from './gradingKeys.data.ts';

/**
 * `path` is written as one would reach the value, such as `secondaries[0].key.hue`; a wrong value
 * as a whole has the path `value`.
 */
export interface GradingIssue {
  path: string;
  message: string;
  hint?: string;
}

const PALETTE_HINT =
  'Use 2 to 6 colors in the intended mapping order, each written as exact "#RRGGBB", or use a project variable reference.';

/**
 * Collects issues instead of throwing, so one call shows them all; an empty list means that
 * nothing was found. A reference to a variable passes unexamined, here and further down, because
 * what it stands for is not known at this point.
 */
export function checkGrading(value: unknown): GradingIssue[] {
  if (isReference(value)) return [];
  if (!isRecord(value)) return [{ path: 'value', message: 'must be an object' }];
  const issues: GradingIssue[] = [];
  const report = (path: string, message: string, hint?: string) =>
    issues.push({ path, message, ...(hint === undefined ? {} : { hint }) });

  // Unknown keys are reported here once. The checks below ask for sections by name and so do not
  // meet them again.
  checkKeys(value, VNA_COLOR_GRADING_TOP_LEVEL_KEYS, '', report);
  checkNumber(value.intensity, AMOUNT, 'intensity', report);
  for (const [section, ranges] of Object.entries({
    adjust: ADJUST_RANGES,
    details: DETAIL_RANGES,
    effects: EFFECT_RANGES,
  }))
    checkNumbers(value[section], ranges, section, report);

  // sectionOf hands back just the known entries that are neither absent nor references. checkCurve
  // and checkHueCurve depend on that, as they would report such a value as a wrong list of points.
  const wheels = sectionOf(value, 'wheels', VNA_COLOR_GRADING_WHEEL_KEYS, report);
  for (const [key, wheel] of Object.entries(wheels)) checkNumbers(wheel, WHEEL_RANGES, `wheels.${key}`, report);
  const curves = sectionOf(value, 'curves', VNA_COLOR_GRADING_CURVE_KEYS, report);
  for (const [key, curve] of Object.entries(curves)) checkCurve(curve, `curves.${key}`, report);
  const hueCurves = sectionOf(value, 'hueCurves', Object.keys(HUE_CURVE_RANGES), report);
  for (const [key, curve] of Object.entries(hueCurves))
    checkHueCurve(curve, `hueCurves.${key}`, HUE_CURVE_RANGES[key as keyof typeof HUE_CURVE_RANGES], report);

  checkSecondaries(value.secondaries, report);
  checkPalette(value.palette, report);
  checkLut(value.lut, report);
  return issues;
}

type Report = (path: string, message: string, hint?: string) => void;
const AMOUNT: Range = { min: 0, max: 1 };

const isReference = (value: unknown) => variableNamedBy(value) !== undefined;
/**
 * An absent value is fine, but null is not covered: it is reported as a wrong type, except for
 * `palette` and `lut`, which let it pass themselves.
 */
const isUnchecked = (value: unknown) => value === undefined || isReference(value);

function checkKeys(value: Record<string, unknown>, keys: readonly string[], path: string, report: Report) {
  for (const key of Object.keys(value)) {
    if (keys.includes(key)) continue;
    report(path === '' ? key : `${path}.${key}`, 'is not a known key', `Use one of: ${keys.join(', ')}.`);
  }
}

/** The entries of a section that can be looked at; none where the section itself is wrong. */
function sectionOf(
  grade: Record<string, unknown>,
  name: string,
  keys: readonly string[],
  report: Report,
): Record<string, unknown> {
  const section = grade[name];
  if (isUnchecked(section)) return {};
  if (!isRecord(section)) {
    report(name, 'must be an object');
    return {};
  }
  checkKeys(section, keys, name, report);
  // Unknown keys have just been reported, so they are left out here; this also keeps the lookup in
  // HUE_CURVE_RANGES from meeting a key it lacks.
  return Object.fromEntries(
    Object.entries(section).filter(([key, entry]) => keys.includes(key) && !isUnchecked(entry)),
  );
}

function checkNumbers(value: unknown, ranges: Readonly<Record<string, Range>>, path: string, report: Report) {
  if (isUnchecked(value)) return;
  if (!isRecord(value)) return report(path, 'must be an object');
  checkKeys(value, Object.keys(ranges), path, report);
  // Goes through the ranges and not through the keys of the value: absent numbers arrive as
  // undefined and pass, and an unknown key gets no second report.
  for (const [key, range] of Object.entries(ranges)) checkNumber(value[key], range, `${path}.${key}`, report);
}

/**
 * Both ends of the range are allowed. Numbers written as strings, NaN and infinities fail as not
 * finite before the range is looked at.
 */
function checkNumber(value: unknown, { min, max }: Range, path: string, report: Report) {
  if (isUnchecked(value)) return;
  if (!isNumber(value)) report(path, 'must be a finite number');
  else if (value < min || value > max) report(path, `must be between ${min} and ${max}`);
}

function checkCurve(curve: unknown, path: string, report: Report) {
  if (!Array.isArray(curve) || curve.length < 2 || curve.length > CURVE_POINT_LIMIT)
    return report(path, `must contain 2 to ${CURVE_POINT_LIMIT} [input, output] points`);
  // Inputs seen so far, to find duplicates. The order of the points is not checked here.
  const inputs = new Set<number>();
  for (const [index, point] of curve.entries()) {
    if (!isPair(point)) {
      report(`${path}[${index}]`, 'must be a finite [input, output] tuple');
      // A malformed point has no input to remember, so it counts neither as a duplicate nor as an
      // endpoint below.
      continue;
    }
    if (point.some((part) => part < 0 || part > 1)) report(`${path}[${index}]`, 'coordinates must be between 0 and 1');
    if (inputs.has(point[0])) report(path, `contains duplicate input ${point[0]}`);
    inputs.add(point[0]);
  }
  // Endpoints that are missing at 0 and 1 count towards the limit too: inputs 0.2, 0.5 and 1 lack
  // one endpoint and count as four points. A list that is already at the limit therefore passes
  // only if it has both. colorCurveLut throws above the same limit.
  const inferred = [0, 1].filter((end) => !inputs.has(end)).length;
  if (curve.length + inferred > CURVE_POINT_LIMIT)
    report(path, `must contain at most ${CURVE_POINT_LIMIT} points including inferred 0 and 1 endpoints`);
}

function checkHueCurve(curve: unknown, path: string, { min, max }: Range, report: Report) {
  // hueCurveLut throws for fewer than three points or more than the limit, so the same bounds are
  // reported here first.
  if (!Array.isArray(curve) || curve.length < 3 || curve.length > CURVE_POINT_LIMIT)
    return report(path, `must contain 3 to ${CURVE_POINT_LIMIT} [hueDegrees, delta] points`);
  const hues = new Set<number>();
  for (const [index, point] of curve.entries()) {
    if (!isPair(point)) {
      report(`${path}[${index}]`, 'must be a finite [hue, delta] tuple');
      continue;
    }
    const [hue, delta] = point;
    // 360 is refused because it is the same hue as 0. The last index of the path tells which half
    // of the pair is wrong: 0 for the hue, 1 for the delta.
    if (hue < 0 || hue >= 360) report(`${path}[${index}][0]`, 'must be from 0 up to 360 degrees');
    if (delta < min || delta > max) report(`${path}[${index}][1]`, `must be between ${min} and ${max}`);
    if (hues.has(hue)) report(path, `contains duplicate hue ${hue}`);
    hues.add(hue);
  }
}

function checkSecondaries(list: unknown, report: Report) {
  if (isUnchecked(list)) return;
  if (!Array.isArray(list)) return report('secondaries', 'must be a list');
  for (const [index, secondary] of list.entries()) {
    const path = `secondaries[${index}]`;
    if (!isRecord(secondary)) {
      report(path, 'must be an object');
      continue;
    }
    checkKeys(secondary, ['enabled', 'key', 'correction'], path, report);
    // The correction is checked before the key, because a missing or wrong key ends the work on
    // this entry.
    checkNumbers(secondary.correction, SECONDARY_RANGES.correction, `${path}.correction`, report);
    const { key } = secondary;
    if (isUnchecked(key)) continue;
    if (!isRecord(key)) {
      report(`${path}.key`, 'must be an object');
      continue;
    }
    checkKeys(key, Object.keys(SECONDARY_RANGES.key), `${path}.key`, report);
    for (const [part, ranges] of Object.entries(SECONDARY_RANGES.key))
      checkNumbers(key[part], ranges, `${path}.key.${part}`, report);
    // Range and softness can each be allowed and still be too wide together, since their sum is
    // how far from its center a key reaches. The sum is tested only when both are numbers; a wrong
    // one has its own report already, and an absent one has none.
    const { range, softness } = isRecord(key.hue) ? key.hue : {};
    if (isNumber(range) && isNumber(softness) && range + softness > WIDEST_HUE_KEY)
      report(`${path}.key.hue`, `range plus softness must not exceed ${WIDEST_HUE_KEY} degrees`);
  }
}

function checkPalette(palette: unknown, report: Report) {
  if (palette === null || isUnchecked(palette)) return;
  if (!Array.isArray(palette) || palette.length < 2 || palette.length > 6)
    return report('palette', 'must contain 2 to 6 hex colors', PALETTE_HINT);
  for (const [index, color] of palette.entries()) {
    // Short forms and names fail: "#FFAA00" and "#ffaa00" pass, "#fa0" does not. A variable can
    // stand for the whole palette but not for one of its colors.
    if (typeof color === 'string' && /^#[\da-f]{6}$/i.test(color)) continue;
    report(`palette[${index}]`, 'must be a six-digit hex color', PALETTE_HINT);
  }
}

/**
 * A string is the short form of an object that has only `src`, which is why the reported path
 * differs between the two.
 */
function checkLut(lut: unknown, report: Report) {
  if (lut === null || isUnchecked(lut)) return;
  if (typeof lut === 'string') return checkLutSource(lut, 'lut', report);
  if (!isRecord(lut)) return report('lut', 'must be the path of a .cube file or an object');
  checkKeys(lut, VNA_COLOR_GRADING_LUT_KEYS, 'lut', report);
  checkNumber(lut.intensity, AMOUNT, 'lut.intensity', report);
  // Tested with isReference and not with isUnchecked, which would let an object without `src`
  // pass.
  if (!isReference(lut.src)) checkLutSource(lut.src, 'lut.src', report);
}

function checkLutSource(source: unknown, path: string, report: Report) {
  // A data URL is accepted by its beginning alone; its content is not read. Otherwise the name
  // must end in `.cube`, before any query or fragment: "warm.cube?v=2" passes, "warm.cube.txt"
  // does not.
  const isUsable = typeof source === 'string' && (/^data:/i.test(source) || /\.cube(?:[?#].*)?$/i.test(source.trim()));
  if (!isUsable) report(path, 'must name a .cube file', 'Use the path of a .cube file of the project.');
}

function isPair(point: unknown): point is [number, number] {
  return Array.isArray(point) && point.length === 2 && point.every(isNumber);
}

/**
 * Number.isFinite converts nothing, so the string "1" is no number here.
 */
const isNumber = (value: unknown): value is number => Number.isFinite(value);

/**
 * Arrays are objects to `typeof`, so they are excluded by hand; otherwise a list would pass for a
 * section.
 */
function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
