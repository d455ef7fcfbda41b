/*
 * Compares two routes from one grade to a colour table and bounds the largest difference in a
 * channel.
 */
import { expect, test } from 'vitest';
import { bakeVnaColorGradingCube } from '../../grading/bakeCube.ts';
import { parseCubeLut } from '../../grading/cubeLut.ts';
import { normalizeVnaColorGrading } from '../../grading/normalizeGrading.ts';
import { colorTable } from './look.ts';

test('the graphics card gets the table that is baked for other programs, also where colours burn out', () => {
  const grade = { adjust: { exposure: 0.7, contrast: 0.6, saturation: 0.8 } };
  const baked = parseCubeLut(bakeVnaColorGradingCube(grade)).table;
  // Entries here hold four numbers, the last being 1; without it the indexes line up with the
  // baked table.
  const drawn = colorTable({ grade: normalizeVnaColorGrading(grade)!, lut: null }).filter((_, at) => at % 4 < 3);
  expect(drawn.reduce((most, value, at) => Math.max(most, Math.abs(value - baked[at]!)), 0)).toBeLessThan(1e-5);
});
