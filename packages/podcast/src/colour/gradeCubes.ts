import { bakeVnaColorGradingCube, cubeText } from '@vantora/core/grading/bakeCube.ts';
import { type Color, mix, parseCubeLut, sampleCube } from '@vantora/core/grading/cubeLut.ts';
import { createGrader } from '@vantora/core/grading/gradeColor.ts';
import { normalizeVnaColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import type { CameraGrade, GradeControls } from '@vantora/studio-contracts/podcast/grade.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { gradeFolder } from '../projectPaths.ts';
import { isNeutral, setControls } from './controls.ts';

/** What a camera shows beside its own controls: the fitted cube, at a strength, with controls baked over it. */
export type CubePart = Pick<CameraGrade, 'lut' | 'base' | 'strength' | 'after'>;

export interface CubeAsk {
  /** How much of the fitted cube is used. */
  strength?: number | undefined;
  /** Off: without the fitted cube. */
  baseGrade?: boolean | undefined;
  /** The fitted cubes hold tone and skin, and controls go over them. */
  tone?: boolean | undefined;
  after?: GradeControls | undefined;
  /** Fitted cubes that are not written yet. */
  cubes?: Readonly<Record<ProjectPath, string>> | undefined;
}

export const baseOf = ({ base, lut }: CameraGrade): ProjectPath | undefined => base ?? lut;

/** A name that any disk takes. */
export const safeName = (camera: string): string =>
  camera
    .normalize('NFC')
    .replace(/[^\p{L}\p{N}]+/gu, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 60) || 'camera';

/** Where a cube is kept: one with the same colours is the same file. */
export const cubePath = (camera: string, text: string): ProjectPath =>
  `${gradeFolder}/${safeName(camera)}-${contentHash(text).slice(0, 12)}.cube`;

const graderOf = (adjust: GradeControls) => createGrader(normalizeVnaColorGrading({ adjust })!);

/** The controls over a cube, or over the picture as it was shot. */
export function cubeWith(controls: GradeControls, cube?: string, strength = 1): string {
  if (!cube) return bakeVnaColorGradingCube({ adjust: controls });
  const lut = parseCubeLut(cube);
  const graded = isNeutral(controls) ? (color: Color) => color : graderOf(controls);
  return cubeText((color) => {
    const fitted = sampleCube(lut, color);
    return graded(color.map((value, channel) => mix(value, fitted[channel]!, strength)) as Color);
  }, lut.size);
}

async function readCube(project: Folder, path: ProjectPath): Promise<string | undefined> {
  try {
    const text = String(await readInside(project, path));
    parseCubeLut(text);
    return text;
  } catch (failure) {
    noteError(failure, 'gradeCube');
    return undefined;
  }
}

/** Answers the new part, and its cube where there is one to write; nothing where the fitted cube cannot be read. */
export async function cubePartOf(
  project: Folder,
  camera: string,
  present: CameraGrade,
  { strength: asked, baseGrade = true, tone = false, after: askedAfter, cubes = {} }: CubeAsk,
): Promise<{ part: CubePart; cube?: string } | undefined> {
  const { lut, strength: had, after: hadAfter } = present;
  const base = baseOf(present);
  if (!base) return { part: {} };
  if (asked === undefined && askedAfter === undefined) {
    if (baseGrade)
      return {
        part: {
          ...(lut && { lut }),
          ...(present.base && { base, strength: had }),
          ...(hadAfter && { after: hadAfter }),
        } as CubePart,
      };
    if (!tone) return { part: {} };
  }
  const after = setControls(askedAfter ?? hadAfter ?? {});
  const strength = asked ?? (baseGrade ? (had ?? 1) : 0);
  if (strength === 0 && isNeutral(after)) return { part: { base, strength: 0 } };
  if (strength === 1 && isNeutral(after)) return { part: { lut: base } };
  const fitted = strength > 0 ? (cubes[base] ?? (await readCube(project, base))) : undefined;
  if (strength > 0 && !fitted) return undefined;
  const cube = cubeWith(after, fitted, strength);
  return { part: { lut: cubePath(camera, cube), base, strength, ...(!isNeutral(after) && { after }) }, cube };
}
