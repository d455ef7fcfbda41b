/*
 * Turns the cut cameras of an episode's page into one encoded video and writes a second page that
 * plays it. Rows and page go through planFlat, the lanes' grades become cubes, and both, with the
 * state of the source files, decide the video's name. A video that already has that name is used
 * again; otherwise the folder is cleared and a new one encoded. The result is undefined where
 * there is nothing to flatten or nothing to gain. The caller gets the new page's path and a
 * function that removes that page.
 */
import { COLOR_GROUP_TAG, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { flatPath, hardCutsPath } from '@vantora/core/facts/blends.ts';
import { readGrade } from '@vantora/core/grading/normalizeGrading.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import type { FlattenCameras } from '@vantora/exports/renderJob.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { even } from '@vantora/footage/seams/workingFile.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder, ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import {
  insideProject,
  mkdirInside,
  readInside,
  removeInside,
  replaceUnder,
  writeInside,
} from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { readControls, isNeutral } from '../colour/controls.ts';
import { cubeWith } from '../colour/gradeCubes.ts';
import { readRows } from '../episode/readEpisode.ts';
import { gradeFolder, workFolder } from '../projectPaths.ts';
import { encodeFlat } from './encodeFlat.ts';
import { planFlat } from './planFlat.ts';

/** With the finished films: no step of the history, and made anew at any time. */
const flatFolder = 'renders/flat';
const cubesFolder = `${workFolder}/flat`;

/** One video for the many pieces of an episode's cameras, colours and all. The film is then rendered from that. */
export const flattenCameras: FlattenCameras = async (
  { composition = FILM_PAGE, fps, project: { dir: project } },
  { onProgress, signal },
) => {
  const rows = [FILM_PAGE, hardCutsPath(FILM_PAGE)].includes(composition) ? await readRows(project) : undefined;
  if (!rows) return undefined;
  const html = String(await readInside(project, composition));
  const plan = planFlat(html, rows, fps);
  if (!plan) return undefined;

  // All lanes of the page are read, and a grade that cubes cannot express throws here, before
  // anything is written.
  const { cubes, missing } = await readCubes(project, html);
  // Pieces are drawn as fast as one video; what takes its time in a page are their colours.
  if (!cubes.size && !missing.length) return undefined;
  const files = new Map<ProjectPath, string>();
  const states: unknown[] = [];
  let widest = plan.size.width;
  // Many pieces share a recording, so each file is examined once. The map filled here has to hold
  // the source of every piece, since fileOf relies on finding it.
  for (const src of new Set(plan.pieces.map((piece) => piece.src))) {
    const file = await insideProject(project, src);
    const { mtimeMs, size } = await stat(file);
    files.set(src, file);
    // Size and time of change go into the key, so a recording replaced under the same name leads
    // to a new video.
    states.push([src, size, mtimeMs]);
    const { video } = await probe(file, signal);
    // A film in 4K has cameras of their full size.
    widest = Math.max(widest, video?.width ?? 0);
  }
  const size = scaled(plan.size, widest);
  // The cubes are spread into a list because a Map turns into {} in JSON, and a changed grade
  // would then keep the old name.
  const key = JSON.stringify([1, plan.stretches, states, [...cubes], size, fps]);
  const name = `${contentHash(key).slice(0, 16)}.mp4`;
  const path = `${flatFolder}/${name}`;
  // A file by this name counts as finished, which is why the encoder below is given a temporary
  // path and not this one.
  if (!(await unlessMissing(stat(join(project, path))))) {
    await removeInside(project, cubesFolder);
    // Whatever was made for another key goes first, so old videos do not pile up with each change
    // to the cut or the colours.
    for (const old of await readdir(await mkdirInside(project, flatFolder)))
      await removeInside(project, `${flatFolder}/${old}`);
    const cubeFiles = new Map<string, string>();
    // Files are named by their content, so two lanes with the same cube share one.
    for (const [lane, text] of cubes)
      cubeFiles.set(lane, await writeInside(project, `${cubesFolder}/${contentHash(text).slice(0, 16)}.cube`, text));
    await replaceUnder(project, path, (temporary) =>
      encodeFlat(plan, temporary, {
        ...{ rate: fps, size, signal, onProgress },
        fileOf: async (src) => files.get(src)!,
        // Undefined for a lane that changes nothing, or whose cube is missing while its controls
        // are neutral.
        cubeOf: (lane) => cubeFiles.get(lane),
      }),
    );
  }
  const flat = flatPath(composition);
  await writeInside(project, flat, plan.pageWith(path));
  // Only the page goes when the caller is done; the video stays for the next render with the same
  // key.
  return { composition: flat, missing, done: () => removeInside(project, flat) };
};

/**
 * Keeps the proportions: a page of 1920 by 1080 with a camera 3840 wide asks for 3840 by 2160.
 */
const scaled = ({ height, width }: Size, to: number): Size => ({
  width: even(to),
  height: even((height * to) / width),
});

/** By lane, what it does to colours. `missing`: lanes whose fitted cube cannot be read. */
async function readCubes(project: Folder, html: string): Promise<{ cubes: Map<string, string>; missing: string[] }> {
  const [cubes, missing] = [new Map<string, string>(), [] as string[]];
  for (const lane of openSource(html).page.querySelectorAll(COLOR_GROUP_TAG)) {
    const label = lane.getAttribute(ATTRIBUTE.label) ?? lane.id;
    const { adjust, lut, ...more } = readGrade(lane.getAttribute(ATTRIBUTE.colorGrading) ?? '') ?? {};
    // A lut may be a plain path or an object with src and intensity. An object without src falls
    // back to itself, which is no string, and so counts as no cube.
    const { intensity = 1, src = lut } =
      typeof lut === 'object' && lut !== null ? (lut as Record<string, unknown>) : {};
    // Stops the export instead of dropping part of a grade: an intensity of 0.5, or any key
    // besides adjust and lut, ends up here.
    if (Object.keys(more).length || intensity !== 1)
      throw new Error(`the ${label} lane's grade uses more than the primary controls`);
    const controls = readControls(adjust);
    let cube: string | undefined;
    if (typeof src === 'string') {
      if (!src.startsWith(`${gradeFolder}/`) || !src.endsWith('.cube'))
        throw new Error(`the ${label} lane's cube is not one this app wrote`);
      cube = await unlessMissing(readInside(project, src)).then((text) => text?.toString('utf8'));
      if (cube === undefined) missing.push(label);
    }
    // A lane whose cube is missing still gets its own controls when they are not neutral, and is
    // reported as well. The key is the lane's id, which a piece's colour group has to equal for
    // its cube to be found.
    if (cube !== undefined || !isNeutral(controls)) cubes.set(lane.id, cubeWith(controls, cube));
  }
  return { cubes, missing };
}
