import type { CubeLut } from './cubeLut.ts';
import { clamp } from './curveTables.ts';
import { createGrader, type Grader } from './gradeColor.ts';
import { normalizeVnaColorGrading, spatialStagesOf } from './normalizeGrading.ts';

/** The colour part of a grade as a `.cube` file, for FFmpeg and other programs. `lut` is the one that the grade names. */
export function bakeVnaColorGradingCube(
  value: unknown,
  { size = 33, lut }: { size?: number; lut?: CubeLut } = {},
): string {
  if (!Number.isInteger(size) || size < 2 || size > 256) {
    throw new RangeError(`A .cube size must be a whole number from 2 to 256, not ${size}.`);
  }
  const grade = normalizeVnaColorGrading(value);
  const spatial = grade ? spatialStagesOf(grade) : [];
  if (spatial.length > 0) {
    throw new Error(`A 3D LUT holds only colour; this grading also has spatial stages: ${spatial.join(', ')}.`);
  }
  const named = grade?.lut && grade.lut.intensity > 0 ? grade.lut.src : null;
  if (named !== null && !lut) {
    throw new Error(`The grading applies the LUT ${named}; pass its parsed .cube as options.lut to bake it.`);
  }
  const graded = grade && createGrader(grade, named === null ? null : lut);
  return cubeText(graded ?? ((input) => input), size);
}

/** A table of colours in the text format of `.cube` files: what the map makes of each point of the lattice. */
export function cubeText(map: Grader, size = 33): string {
  const lines = [`LUT_3D_SIZE ${size}`, 'DOMAIN_MIN 0 0 0', 'DOMAIN_MAX 1 1 1'];
  const last = size - 1;
  for (let blue = 0; blue < size; blue++) {
    for (let green = 0; green < size; green++) {
      for (let red = 0; red < size; red++) {
        const input: [number, number, number] = [red / last, green / last, blue / last];
        lines.push(
          map(input)
            .map((part) => clamp(part, 0, 1).toFixed(6))
            .join(' '),
        );
      }
    }
  }
  return `${lines.join('\n')}\n`;
}
