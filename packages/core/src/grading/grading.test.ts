/*
 * Follows a grade from its written form to its colours and back to text. Written values are
 * normalized, then either graded directly, baked into a cube table or serialized, and the results
 * are compared with each other or with traced numbers. LUT parsing, curve tables and the checker
 * are also called on their own, mostly with input they must refuse. The normalizer quietly repairs
 * or drops what is wrong, while the checker names it, so the same mistake can appear in both kinds
 * of test with different outcomes.
 */
import { expect, test } from 'vitest';
import { bakeVnaColorGradingCube } from './bakeCube.ts';
import { checkGrading } from './checkGrading.ts';
import { parseCubeLut, sampleCube, type Color } from './cubeLut.ts';
import { colorCurveLut, hueCurveLut } from './curveTables.ts';
import { createGrader } from './gradeColor.ts';
import {
  hasVnaColorGradingAuthoredValues,
  changeVnaColorGrading,
  resolveVnaColorGradingVariables,
  serializeVnaColorGrading,
} from './gradeText.ts';
import {
  VNA_COLOR_GRADING_EFFECT_APPLY_DEFAULTS,
  VNA_COLOR_GRADING_EFFECT_PRESETS,
  VNA_COLOR_GRADING_GRADE_PRESETS,
  VNA_COLOR_GRADING_PALETTES,
} from './gradingPresets.data.ts';
import { isVnaColorGradingActive, normalizeVnaColorGrading } from './normalizeGrading.ts';

// Vignette counts even at intensity 0, because spatial stages are looked at before intensity,
// while exposure does not. Contrast 0.00005 lies under the threshold of 0.0001 and 0.0002 above
// it. The point [0.5, 0.5] lies on the diagonal, so its curve is dropped.
test.each([
  [{ intensity: 0, details: { vignette: 0.2 } }, true],
  [{ intensity: 0, adjust: { exposure: 1 } }, false],
  [{ lut: { src: 'a.cube', intensity: 0 } }, false],
  [{ adjust: { contrast: 0.00005 } }, false],
  [{ adjust: { contrast: 0.0002 } }, true],
  [{ curves: { red: [[0.5, 0.5]] } }, false],
  ['skin-soft', true],
  ['{"preset":"skin-soft","enabled":false}', false],
  ['no such look', false],
  ['{', false],
])('%j changes the picture: %s', (value, isActive) => {
  // An unknown look still gives a neutral grade, while the lone brace and the grade that is off
  // give null; both must answer false.
  expect(isVnaColorGradingActive(normalizeVnaColorGrading(value))).toBe(isActive);
});

test('a baked table gives the colours of the grade', () => {
  // Red runs fastest, so the second entry belongs to pure red and holds pure blue: the table swaps
  // red and blue, which makes a wrong axis order visible.
  const look = parseCubeLut('TITLE "swap"\nLUT_3D_SIZE 2\n0 0 0\n0 0 1\n0 1 0\n0 1 1\n1 0 0\n1 0 1\n1 1 0\n1 1 1\n');
  const grade = {
    intensity: 0.8,
    adjust: { exposure: 0.3, contrast: 0.2, temperature: 0.4, vibrance: 0.3 },
    wheels: { shadows: { hue: 220, amount: 0.6 } },
    curves: {
      master: [
        [0.3, 0.2],
        [0.7, 0.85],
      ],
    },
    hueCurves: {
      hueVsSaturation: [
        [0, 0.3],
        [120, -0.2],
        [240, 0],
      ],
    },
    lut: { src: 'swap.cube', intensity: 0.25 },
  };
  // The look is handed over as a parsed table, since src only names it. With 65 steps an input of
  // 0.5 lies on entry 32, but 0.2 lies at 12.8, so values between entries are tested too.
  const baked = parseCubeLut(bakeVnaColorGradingCube(grade, { size: 65, lut: look }));
  const grader = createGrader(normalizeVnaColorGrading(grade)!, look);
  for (const color of [
    [0.2, 0.4, 0.6],
    [0.9, 0.5, 0.31],
    [0.5, 0.5, 0.5],
    [0.05, 0.02, 0.1],
  ] as Color[]) {
    // The grader may leave the range from 0 to 1, so its result is clamped before it is compared
    // with the table.
    const wanted = grader(color).map((part) => Math.min(1, Math.max(0, part)));
    // Two digits allow a difference below 0.005, which leaves room for reading between entries and
    // for the six decimals of the text.
    for (const [channel, value] of sampleCube(baked, color).entries()) expect(value).toBeCloseTo(wanted[channel]!, 2);
  }
});

test('colours of one hue are turned, greys and other hues stay', () => {
  // Only hue is given, so saturation and luma fall back to their full range and cannot shut a
  // colour out. The key reaches 20 degrees to each side of red and fades over 10 more; 120 degrees
  // turn red into green.
  const secondaries = [{ key: { hue: { center: 0, range: 20, softness: 10 } }, correction: { hueShift: 120 } }];
  const grader = createGrader(normalizeVnaColorGrading({ secondaries })!);
  const [red, green, blue] = grader([0.8, 0.1, 0.1]);
  expect(green).toBeGreaterThan(Math.max(red, blue));
  // This blue has a hue of about 231 degrees, far outside the key.
  for (const [channel, value] of grader([0.1, 0.2, 0.8]).entries())
    expect(value).toBeCloseTo([0.1, 0.2, 0.8][channel]!);
  // Equal channels have no hue, yet common conversions report 0 for them, the very centre of this
  // key.
  expect(grader([0.4, 0.4, 0.4])[0]).toBeCloseTo(0.4);
});

test('red runs fastest, and sizes have bounds', () => {
  const lines = bakeVnaColorGradingCube(null, { size: 2 }).split('\n');
  // Three header lines take indices 0 to 2 and black takes 3, so index 4 is the entry where only
  // red has moved.
  expect(lines[4]).toBe('1.000000 0.000000 0.000000');
  expect(lines).toHaveLength(3 + 8 + 1);
  // 2.5 lies within the bounds but is no whole number, and is refused as well.
  expect(() => bakeVnaColorGradingCube(null, { size: 2.5 })).toThrow('from 2 to 256, not 2.5');
  expect(() => bakeVnaColorGradingCube({ details: { grain: 1 } })).toThrow('spatial stages: grain');
  // A plain string is a LUT at full strength; without its parsed table the bake must fail instead
  // of leaving the look out.
  expect(() => bakeVnaColorGradingCube({ lut: 'a.cube' })).toThrow('applies the LUT a.cube');
});

test.each([
  ['LUT_3D_SIZE 256\n0 0 0', 'asks for 16777216 entries'],
  [`LUT_3D_SIZE 2\n${'0 0 0\n'.repeat(7)}# a remark`, '7 entries instead of 8'],
  [`LUT_3D_SIZE 2\n${'0 0 0\n'.repeat(9)}`, 'Line 10 of the LUT is one entry too many'],
  [`LUT_3D_SIZE 2\n${'0 0 x\n'.repeat(8)}`, 'Line 2 of the LUT needs three numbers'],
  ['LUT_1D_SIZE 2\n0 0 0\n1 1 1', 'one-dimensional'],
  ['hello', 'no LUT_3D_SIZE'],
  [`LUT_3D_SIZE 2\nLUT_3D_INPUT_RANGE 1 0\n${'0 0 0\n'.repeat(8)}`, 'ends before it begins'],
])('a LUT file that says %j is refused', (text, reason) => {
  expect(() => parseCubeLut(text)).toThrow(reason);
});

test('curves stay between their points, and hue curves go round', () => {
  const curve = colorCurveLut(
    [
      [0, 0],
      [0.5, 0.9],
      [0.6, 0.9],
      [1, 1],
    ],
    101,
  );
  // With 101 samples index 50 is input 0.5 and index 60 is 0.6; a smooth curve that overshoots
  // would rise above 0.9 between these two equal points.
  expect(Math.max(...curve.slice(50, 61))).toBeCloseTo(0.9);
  expect(curve.every((value, index) => index === 0 || value >= curve[index - 1]! - 1e-6)).toBe(true);
  const hues = hueCurveLut(
    [
      [350, 0.5],
      [10, 0.5],
      [180, 0],
    ],
    -1,
    1,
    36,
  );
  // Steps are 10 degrees wide, so index 0 lies between the points at 350 and 10 and is only right
  // if the curve closes across 0.
  expect(hues[0]).toBeCloseTo(0.5, 1);
  expect(hues[18]).toBeCloseTo(0);
  // 360 is the same hue as 0. The normalizer folds it back, but the table builder refuses it.
  expect(() =>
    hueCurveLut(
      [
        [0, 0],
        [90, 0],
        [360, 0],
      ],
      -1,
      1,
    ),
  ).toThrow('from 0 up to 360');
  // The normalizer adds the ends at 0 and 1 itself; a direct caller has to supply them.
  expect(() =>
    colorCurveLut([
      [0.1, 0],
      [1, 1],
    ]),
  ).toThrow('endpoints 0 and 1');
});

// A variable may stand for a value or a whole section and raises no issue. Fifteen points plus the
// two inferred ends make 17, one over the limit. A hue key of range 100 and softness 90 reaches
// 190 degrees.
test.each([
  [
    { adjust: { exposure: 2, contrast: -1.1 }, details: { vignetteRoundness: -1 } },
    ['adjust.contrast must be between -1 and 1'],
  ],
  [{ adjust: 3, ajust: {} }, ['ajust is not a known key', 'adjust must be an object']],
  [{ adjust: '$warm', palette: 'var(--colors)', intensity: { var: 'look' } }, []],
  [{ curves: { red: [[0.5, 0.5]] } }, ['curves.red must contain 2 to 16 [input, output] points']],
  [
    {
      curves: {
        red: [
          [0.2, 0.3],
          [0.2, 0.4],
        ],
      },
    },
    ['curves.red contains duplicate input 0.2'],
  ],
  [
    { curves: { red: Array.from({ length: 15 }, (_, at) => [(at + 1) / 20, 0]) } },
    ['curves.red must contain at most 16 points including inferred 0 and 1 endpoints'],
  ],
  [
    {
      hueCurves: {
        hueVsLuma: [
          [0, 0],
          [360, 2],
          ['a', 1],
        ],
      },
    },
    [
      'hueCurves.hueVsLuma[1][0] must be from 0 up to 360 degrees',
      'hueCurves.hueVsLuma[1][1] must be between -1 and 1',
      'hueCurves.hueVsLuma[2] must be a finite [hue, delta] tuple',
    ],
  ],
  [{ palette: ['#fff', '#000000'] }, ['palette[0] must be a six-digit hex color']],
  [{ palette: [] }, ['palette must contain 2 to 6 hex colors']],
  [{ lut: { src: 'look.png' } }, ['lut.src must name a .cube file']],
  [
    { secondaries: [{ key: { hue: { center: 360, range: 100, softness: 90 } } }] },
    ['secondaries[0].key.hue range plus softness must not exceed 180 degrees'],
  ],
])('what is wrong with %j', (value, issues) => {
  // Comparing the whole list also fixes the order of the issues and that there are no further
  // ones.
  expect(checkGrading(value).map(({ path, message }) => `${path} ${message}`)).toEqual(issues);
});

test.each([
  ...Object.keys({ ...VNA_COLOR_GRADING_GRADE_PRESETS, ...VNA_COLOR_GRADING_EFFECT_PRESETS }).map((preset) => ({
    preset,
  })),
  ...Object.values(VNA_COLOR_GRADING_PALETTES).map(({ colors }) => ({ palette: colors })),
  { effects: VNA_COLOR_GRADING_EFFECT_APPLY_DEFAULTS },
  { preset: 'skin-soft', adjust: { contrast: 0 } },
  { intensity: 0 },
])('%j is a valid grade, and is written as it was read', (written) => {
  const grade = normalizeVnaColorGrading(written)!;
  expect(checkGrading(written)).toEqual([]);
  // Values equal to the preset are left out when written. Contrast 0 survives on skin-soft because
  // the preset has -0.06 there.
  expect(JSON.parse(serializeVnaColorGrading(grade))).toEqual(written);
  expect(hasVnaColorGradingAuthoredValues(grade)).toBe(true);
});

test.each([
  ['$look', '{"preset":"mono"}'],
  ['{"intensity":{"var":"amount"}}', '{"intensity":0.5}'],
  ['{"adjust":{"contrast":"var(--amount)"}}', '{"adjust":{"contrast":0.5}}'],
])('the variables of the grade %s are filled in', (text, filled) => {
  // The answer 0.5 is read as JSON, so it arrives as a number and not as a quoted string.
  expect(resolveVnaColorGradingVariables(text, (name) => (name === 'look' ? '{"preset":"mono"}' : '0.5'))).toBe(filled);
});

test('a changed grade keeps what was written elsewhere in it: variables, and the address of its table', () => {
  const text =
    '{"enabled":false,"preset":"faded","adjust":{"exposure":"$light","tint":0.2},"palette":["$ink","#ffffff"],"lut":{"src":"../a.cube"}}';
  // Stands for what is on screen: variables filled in and the address resolved. It is switched on,
  // since normalizing a grade that is off gives null.
  const seen = normalizeVnaColorGrading({
    ...JSON.parse(text),
    enabled: true,
    adjust: { exposure: 0.5, tint: 0.2 },
    palette: ['#112233', '#ffffff'],
    lut: { src: 'a.cube' },
  })!;
  const after = { ...seen, adjust: { ...seen.adjust, tint: 0 }, palette: ['#112233', '#eeeeee'] };
  // Tint 0 equals what faded gives and drops out. The LUT has nothing usual to be compared with,
  // so it is written whole, with its intensity of 1.
  expect(JSON.parse(changeVnaColorGrading(text, seen, after))).toEqual({
    preset: 'faded',
    adjust: { exposure: '$light' },
    palette: ['$ink', '#eeeeee'],
    lut: { src: '../a.cube', intensity: 1 },
  });
  // A grade that is one variable has no parts to keep, so only the new look is written.
  expect(changeVnaColorGrading('$look', seen, normalizeVnaColorGrading('faded')!)).toBe('{"preset":"faded"}');
});
