/*
 * Fits colours to the cameras of an episode and shows what a grade would look like, without
 * changing the grades that are kept. For a fit, stills of each camera are taken, faces are found
 * in them, and all cameras go to the fit in one question; fitEpisode then turns the answers into
 * grades and cube texts for its caller to write. A preview instead joins the kept grade with the
 * controls asked for, writes a working cube and renders the same moments without and with it.
 */
import type { LookAt } from '@vantora/footage/faces/face.ts';
import type { CameraGrade, GradeControls, Graded, GradeProgress } from '@vantora/studio-contracts/podcast/grade.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Box, Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { join } from 'node:path';
import { type Moment, momentsOf, previewPath, stillPath, writeStill } from './cameraStills.ts';
import { readControls, setControls } from './controls.ts';
import { baseOf, cubePartOf, cubePath, cubeWith, type CubeAsk } from './gradeCubes.ts';
import type { CameraFit, GradeQuestion } from './grade.process.ts';
import { gradedPictures, type Grades, lanedCameras, readGrades } from './laneGrades.ts';

/** In each camera's pictures so many moments are looked at. */
const momentsEach = 4;
export const noEpisode = 'There is no episode to grade yet.';

export interface FitOptions {
  /** The grade process. */
  fit: (question: GradeQuestion, signal: AbortSignal | undefined) => Promise<CameraFit[]>;
  /** Finds faces; nothing where that cannot be done here. */
  lookAt: LookAt | undefined;
  tone: boolean;
  /**
   * Left out, every camera is fitted; an empty list means none.
   */
  only?: readonly string[];
  /** Asks for controls that would go over what is fitted. */
  suggest?: boolean;
  onProgress?: (progress: GradeProgress) => void;
  signal?: AbortSignal | undefined;
}

/**
 * The fitted fields are optional because a camera without footage never reaches the fit.
 */
export type GradedStills = Partial<CameraFit> & {
  camera: string;
  /** As it is kept now. */
  grade: CameraGrade | null;
  stills: ProjectPath[];
  reason: string | null;
};

/** Takes stills of the cameras and fits their colours; nothing of the episode changes. */
export async function gradeStills(project: Folder, count: number, options: FitOptions): Promise<GradedStills[]> {
  const { fit, lookAt, only, onProgress, signal, suggest = false, tone } = options;
  const cameras = (await lanedCameras(project)).filter((camera) => only?.includes(camera) ?? true);
  const rows = await gradedPictures(project);
  const { cameras: grades } = await readGrades(project);
  const total = cameras.length;
  const shot = new Map<string, { file: string; path: ProjectPath; faces: Box[] }[]>();
  // Cameras go one after another, so progress and a stop take effect between them; the stills of
  // one camera are made together.
  for (const [done, camera] of cameras.entries()) {
    onProgress?.({ step: 'stills', done, total, camera });
    signal?.throwIfAborted();
    const stills = await Promise.all(
      momentsOf(rows, camera, count).map(async (moment, place) => {
        const path = await writeStill(project, moment, stillPath(camera, place), { signal });
        const file = join(project, path);
        return { file, path, faces: await facesIn(file, lookAt, signal) };
      }),
    );
    // A camera without stills is left out of the question but still appears in the answer, with
    // its reason.
    if (stills.length) shot.set(camera, stills);
  }
  onProgress?.({ step: 'fit', done: total, total, camera: null });
  const question = [...shot].map(([camera, stills]) => ({
    stills: stills.map(({ faces, file }) => ({ faces, file })),
    ...(tone && suggest && { present: setControls(grades[camera] ?? {}) }),
  }));
  const fitted = question.length ? await fit({ cameras: question, tone }, signal) : [];
  // Answers are matched by position alone: the fit must return one for each camera, in the order
  // asked.
  const named = new Map([...shot.keys()].map((camera, at) => [camera, fitted[at]!]));
  // The missing footage is a default that the fit's own fields override. Camera, grade and stills
  // come last, so nothing in a fit can replace them.
  return cameras.map((camera) => ({
    reason: noFootage(camera),
    ...named.get(camera),
    ...{ camera, grade: grades[camera] ?? null, stills: shot.get(camera)?.map(({ path }) => path) ?? [] },
  }));
}

const noFootage = (camera: string) => `${camera}'s footage could not be found.`;

async function facesIn(file: string, lookAt: LookAt | undefined, signal: AbortSignal | undefined): Promise<Box[]> {
  const seen = await lookAt?.(file, 0, signal);
  if (!seen) return [];
  const { height, width } = seen.size;
  // Faces come in pixels and leave as shares of the picture: x 480 in a width of 1920 becomes
  // 0.25.
  return seen.faces.map(({ h, w, x, y }) => ({ x: x / width, y: y / height, width: w / width, height: h / height }));
}

/** What was fitted, as grades with the cubes to write for them. */
export interface FittedGrades {
  grades: Grades;
  /**
   * Cube texts by the path at which the grades refer to them, so both must be written together.
   */
  cubes: Record<ProjectPath, string>;
  byCamera: NonNullable<Graded['byCamera']>;
}

export async function fitEpisode(project: Folder, options: FitOptions): Promise<FittedGrades> {
  const fitted: FittedGrades = { grades: {}, cubes: {}, byCamera: [] };
  for (const { camera, cube, reason, route } of await gradeStills(project, momentsEach, options)) {
    fitted.byCamera.push({ camera, graded: reason === null, reason });
    // Without a route there was no fit, so the camera is reported but gets no entry in the grades.
    // A fit without a cube does get one, an empty grade.
    if (route === undefined) continue;
    const lut = cube ? cubePath(camera, cube) : undefined;
    fitted.grades[camera] = lut ? { lut } : {};
    if (cube && lut) fitted.cubes[lut] = cube;
  }
  options.signal?.throwIfAborted();
  return fitted;
}

export interface PreviewAsk extends CubeAsk {
  replace?: boolean | undefined;
  /** So many moments; all have a picture without the grade too. */
  count?: number;
}

export interface GradePreview {
  camera: string;
  grade: GradeControls;
  /** Whether the fitted colours are in it, and how strongly. */
  base: boolean;
  strength: number;
  /**
   * Pairs with the list after it: the same index is the same moment.
   */
  before: ProjectPath[];
  after: ProjectPath[];
}

/** What a grade would look like. */
export async function previewGrade(
  project: Folder,
  camera: string,
  given: unknown,
  { count = momentsEach, replace = false, ...ask }: PreviewAsk,
): Promise<GradePreview> {
  const laned = await lanedCameras(project);
  if (!laned.includes(camera))
    throw new Refusal(`There is no camera “${camera}” to grade; the cameras are ${laned.join(', ')}.`);
  const present = (await readGrades(project)).cameras[camera] ?? {};
  const moments: Moment[] = momentsOf(await gradedPictures(project), camera, count);
  if (!moments.length) throw new Refusal(noFootage(camera));
  const asked = setControls(readControls(given));
  // Without replace, the new controls go over the kept ones: exposure 0.2 and tint 0.1 with
  // exposure 0.5 asked give exposure 0.5 and tint 0.1.
  const grade = replace ? asked : { ...setControls(present), ...asked };
  // The kept look is left out in one case: the base grade is declined and neither tone nor a
  // strength is asked for.
  const keepsAfter = ask.tone || ask.baseGrade !== false || ask.strength !== undefined;
  const { after: _after, ...bare } = present;
  const made = await cubePartOf(project, camera, keepsAfter ? present : bare, ask);
  const lut = made?.part.lut;
  // A cube just made is still in memory and is used directly; otherwise the one the grade names is
  // read, and with no cube the controls stand alone.
  const base = made?.cube ?? (lut === undefined ? undefined : String(await readInside(project, lut)));
  // A camera without a fitted cube has the look's controls beside its own.
  const over = ask.after && !baseOf(present) ? { ...grade, ...setControls(ask.after) } : grade;
  const cube = previewPath(camera, '.cube');
  // The cube has to be on disk before the loop, since each picture after the grade is rendered
  // through this file.
  await writeInside(project, cube, cubeWith(over, base));
  const [before, after]: ProjectPath[][] = [[], []];
  for (const [place, moment] of moments.entries()) {
    before!.push(await writeStill(project, moment, previewPath(camera, `-${place + 1}-before.jpg`)));
    after!.push(
      await writeStill(project, moment, previewPath(camera, `-${place + 1}-after.jpg`), { cube: join(project, cube) }),
    );
  }
  // A cube with no stated strength counts as full, 1; no cube counts as 0.
  const strength = made?.part.strength ?? (lut ? 1 : 0);
  return { camera, grade, base: base !== undefined, strength, before: before!, after: after! };
}
