import { parseCubeLut, type CubeLut } from '../../grading/cubeLut.ts';
import { createGrader } from '../../grading/gradeColor.ts';
import type { ColorGrading } from '../../grading/normalizeGrading.ts';

/** Entries along each side of a grade's colour table, as in a baked one. */
export const TABLE_SIZE = 33;

export interface Look {
  grade: ColorGrading;
  lut: CubeLut | null;
}

/** Red, green, blue and 1 for each entry, from 0 to 1 as in a baked table; red is counted fastest. */
export function colorTable({ grade, lut }: Look): Float32Array {
  const grader = createGrader(grade, lut);
  const table = new Float32Array(TABLE_SIZE ** 3 * 4);
  const last = TABLE_SIZE - 1;
  let entry = 0;
  for (let blue = 0; blue <= last; blue += 1) {
    for (let green = 0; green <= last; green += 1) {
      for (let red = 0; red <= last; red += 1) {
        const color = grader([red / last, green / last, blue / last]);
        for (let channel = 0; channel < 3; channel += 1)
          table[entry + channel] = Math.min(1, Math.max(0, color[channel]!));
        table[entry + 3] = 1;
        entry += 4;
      }
    }
  }
  return table;
}

export async function loadLut(address: string): Promise<CubeLut> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`It could not be read (${answer.status}).`);
  return parseCubeLut(await answer.text());
}
