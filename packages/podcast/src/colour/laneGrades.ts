/*
 * Keeps the colour grades of cameras in one record and in the HTML pages that show them.
 * setLaneGrade checks the camera's name, reads what is recorded, lets changedGrades work out new
 * grades and cubes without writing, and passes them to setLaneGrades. That one gathers the record,
 * the film page, the clip pages and the cubes into a single set of files for the caller's
 * WriteStep, so that record and pages change together. Both run under the project's file lock.
 */
import type { EpisodeRow } from '@vantora/studio-contracts/podcast/episode.ts';
import { type CameraGrade, gradeControls } from '@vantora/studio-contracts/podcast/grade.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { readRows } from '../episode/readEpisode.ts';
import { clipPagesFolder, records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { readCameraRecord } from '../session/cameraRecord.ts';
import { sessionKey } from '../words/sessionWords.ts';
import { hasLanes, lanedPictures, readLanes, writeLanes } from './colourLanes.ts';
import { addedControls, readControls, setControls } from './controls.ts';
import { baseOf, type CubeAsk, cubePartOf } from './gradeCubes.ts';

export type Grades = Record<string, CameraGrade>;
/** Writes all files or none, as one step of the history; answers the step. */
export type WriteStep = (label: string, files: Record<ProjectPath, string>) => Promise<string | null>;

/**
 * Every control may be missing and otherwise lies from -1 to 1. zod leaves out keys that it is not
 * told of, so a new field of a grade has to be named in these schemas too.
 */
const controls = z.object(Object.fromEntries(gradeControls.map((key) => [key, z.number().min(-1).max(1).optional()])));
const grade = controls.extend({
  lut: z.string().optional(),
  base: z.string().optional(),
  strength: z.number().min(0).max(1).optional(),
  after: controls.optional(),
});
const gradesRecord = z.object({
  schema: z.literal(1),
  cameras: z.record(z.string(), grade),
  /** What was fitted to each camera, under all looks. */
  matches: z.record(z.string(), grade).optional(),
  /** The recording that it was fitted to: cameras of the next one may have the same names. */
  matchedIn: z.string().optional(),
});

async function recordingOf(project: Folder): Promise<string | undefined> {
  const cameras = await readCameraRecord(project);
  return cameras && sessionKey(cameras);
}

export async function readGrades(project: Folder): Promise<{ cameras: Grades; matches?: Grades }> {
  const { cameras = {}, matchedIn, matches } = (await readRecord(project, records.grades, gradesRecord)) ?? {};
  // Fits of another recording are left out here, and as setLaneGrades writes back what this
  // answers, the next write drops them from the record as well.
  const isKnown = matches !== undefined && matchedIn === (await recordingOf(project));
  return { cameras, ...(isKnown && { matches }) } as { cameras: Grades; matches?: Grades };
}

async function episodePage(project: Folder): Promise<string> {
  const page = await readInside(project, FILM_PAGE).catch((cause: unknown) => {
    throw new Refusal('There is no episode to grade yet.', { cause });
  });
  return String(page);
}

/** The pages of clips that show cameras. */
async function clipPages(project: Folder): Promise<{ path: ProjectPath; html: string }[]> {
  const names = await unlessMissing(readdir(join(project, clipPagesFolder)), []);
  const paths = names.filter((name) => name.endsWith('.html')).map((name) => `${clipPagesFolder}/${name}`);
  const pages = paths.map(async (path) => ({ path, html: String(await readInside(project, path)) }));
  return (await Promise.all(pages)).filter(({ html }) => hasLanes(html));
}

/** What there is to see of each camera. A clip may show one that the episode leaves out. */
export async function gradedPictures(project: Folder): Promise<EpisodeRow[]> {
  const rows = ((await readRows(project))?.rows ?? []).filter(
    (row) => row.kind === 'video' && row.join === undefined && !row.portrait,
  );
  const seen = new Set(rows.map(({ camera }) => camera));
  const pages = [await episodePage(project), ...(await clipPages(project)).map(({ html }) => html)];
  return [...rows, ...pages.flatMap(lanedPictures).filter(({ camera }) => !seen.has(camera))];
}

/** The cameras whose pictures the episode and its clips can show graded. */
export async function lanedCameras(project: Folder): Promise<string[]> {
  const lanes = readLanes(await episodePage(project));
  // Clip pages are read only once the episode itself has lanes; without them this refuses, even if
  // a clip has some.
  const ofClips = lanes.length ? (await clipPages(project)).flatMap(({ html }) => readLanes(html)) : [];
  if (lanes.length) return [...new Set([...lanes, ...ofClips].map(({ camera }) => camera))];
  throw new Refusal(
    'This episode was made before cameras had grades; restyling it from the podcast card gives it lanes to grade.',
  );
}

interface SetGrades {
  label: string;
  matches?: Grades | undefined;
  /** Cubes that the grades name and that are not there yet. */
  cubes?: Record<ProjectPath, string>;
}

/** Writes grades whole into their record and into every page that shows these cameras. Answers the step. */
export async function setLaneGrades(
  project: Folder,
  grades: Grades,
  { label, matches, cubes = {} }: SetGrades,
  write: WriteStep,
): Promise<string | null> {
  return withFileLock(project, async () => {
    const before = await readGrades(project);
    // In the record, new grades replace those of the same cameras whole, and other cameras keep
    // theirs. `matchedIn` can be stamped anew each time, because matches that are carried over
    // were just found to belong to this recording.
    const files: Record<ProjectPath, string> = {
      ...cubes,
      [records.grades]: jsonText({
        schema: 1,
        ...before,
        cameras: { ...before.cameras, ...grades },
        ...(matches && { matches }),
        matchedIn: await recordingOf(project),
      }),
      [FILM_PAGE]: writeLanes(await episodePage(project), grades),
    };
    for (const { html, path } of await clipPages(project)) files[path] = writeLanes(html, grades);
    return write(label, files);
  });
}

export interface GradeAsk extends CubeAsk {
  /** The camera has these controls alone. */
  replace?: boolean | undefined;
}

export interface ChangedGrades {
  grades: Grades;
  cubes: Record<ProjectPath, string>;
  /** They have no fitted cube that a strength could be of. */
  passedOver: string[];
}

/** What the controls make of the cameras' grades; nothing is written. */
export async function changedGrades(
  project: Folder,
  present: Grades,
  given: unknown,
  { replace = false, ...ask }: GradeAsk,
): Promise<ChangedGrades> {
  const cameras = Object.keys(present);
  const after = ask.after && readControls(ask.after);
  const wanted = readControls(given);
  // Just the controls that were given count as named, whatever else readControls answers; the
  // others keep their values unless `replace` is set.
  const named = setControls(
    Object.fromEntries(Object.keys((given ?? {}) as object).map((key) => [key, wanted[key as keyof typeof wanted]])),
  );
  const hasBase = (camera: string) => baseOf(present[camera]!) !== undefined;
  // A strength that no camera can take is refused at once; where at least one has a fitted cube,
  // those without go to `passedOver` instead.
  if (ask.strength !== undefined && !cameras.some(hasBase)) {
    const who = cameras.length === 1 ? `${cameras[0]} has` : 'No camera has';
    throw new Refusal(
      `${who}${cameras.length === 1 ? ' no' : ' a'} fitted grade yet. Grade the episode first, then say how strong it shall be.`,
    );
  }
  const changed: ChangedGrades = { grades: {}, cubes: {}, passedOver: [] };
  const unmade: string[] = [];
  for (const camera of cameras) {
    const own = present[camera]!;
    // Every given key is taken out of the old controls, so that one which setControls leaves out
    // of `named` does not come back with its old value.
    const kept = replace
      ? {}
      : Object.fromEntries(Object.entries(setControls(own)).filter(([key]) => !(key in ((given ?? {}) as object))));
    const overlaid = { ...kept, ...named };
    // Without a fitted cube there is nothing to bake `after` over and cubePartOf answers an empty
    // part, so it is added to the camera's own controls instead.
    const controlled = after && !hasBase(camera) ? addedControls(overlaid, after) : setControls(readControls(overlaid));
    const made = await cubePartOf(project, camera, own, { ...ask, after });
    if (!made) unmade.push(camera);
    // A strength needs a readable fitted cube. The camera is passed over whole, so other controls
    // asked for in the same call do not reach it either.
    if (ask.strength !== undefined && (!made || !hasBase(camera))) {
      changed.passedOver.push(camera);
      continue;
    }
    const { after: hadAfter, base, lut, strength } = own;
    const part = made?.part ?? { lut, base, strength, after: hadAfter };
    // The round trip through JSON drops keys that are undefined, such as a `strength` that the
    // camera never had.
    changed.grades[camera] = JSON.parse(JSON.stringify({ ...controlled, ...part })) as CameraGrade;
    if (made?.cube && part.lut) changed.cubes[part.lut] = made.cube;
  }
  // One unreadable cube refuses the whole change when `after` is asked for; for a strength alone
  // it is enough that some camera took it. A change of plain controls reads no cube and cannot end
  // here.
  if (unmade.length && (after || changed.passedOver.length === cameras.length)) {
    throw new Refusal(`The fitted colours of ${unmade.join(', ')} cannot be read. Grade the episode again.`);
  }
  return changed;
}

/** Grades one camera, or all. */
export async function setLaneGrade(
  project: Folder,
  camera: string,
  given: unknown,
  ask: GradeAsk,
  write: WriteStep,
): Promise<Pick<ChangedGrades, 'grades' | 'passedOver'>> {
  // The lock spans reading the present grades and writing the new ones, so no other change under
  // it can fall between and be overwritten. setLaneGrades takes it again inside, which relies on
  // withFileLock letting its holder in.
  return withFileLock(project, async () => {
    const laned = await lanedCameras(project);
    if (camera !== 'all' && !laned.includes(camera)) {
      throw new Refusal(`There is no camera “${camera}” to grade; the cameras are ${laned.join(', ')}.`);
    }
    const { cameras } = await readGrades(project);
    const asked = camera === 'all' ? laned : [camera];
    // A camera with no grade recorded yet starts from an empty one.
    const present = Object.fromEntries(asked.map((one) => [one, cameras[one] ?? {}]));
    const { grades, cubes, passedOver } = await changedGrades(project, present, given, ask);
    const label = `Color grade: ${camera === 'all' ? 'every camera' : camera}`;
    await setLaneGrades(project, grades, { label, cubes }, write);
    return { grades, passedOver };
  });
}
