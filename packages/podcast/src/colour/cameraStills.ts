/*
 * Chooses moments at which a camera is shown in the episode and writes them as still pictures,
 * with or without a colour cube. Moments carry the source file and the time within it, so writing
 * a still needs no knowledge of the episode's rows.
 */
import { fileInput, filterPath } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeRow } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { replaceUnder } from '@vantora/system/files/insideProject.ts';
import { mediaFileOf } from '../mediaFile.ts';
import { gradeWorkFolder } from '../projectPaths.ts';
import { safeName } from './gradeCubes.ts';

export interface Moment {
  src: ProjectPath;
  at: FileSeconds;
}

/** Spread over all that the episode shows of the camera, so that light that changes counts. */
export function momentsOf(rows: readonly EpisodeRow[], camera: string, count: number): Moment[] {
  const shown = rows.filter((row) => row.camera === camera);
  const total = shown.reduce((sum, { duration }) => sum + duration, 0);
  return Array.from({ length: total > 0 ? count : 0 }, (_, place) => {
    // Each moment is the middle of an equal part of the shown time: four moments over 40 seconds
    // fall at 5, 15, 25 and 35.
    let left = ((place + 0.5) / count) * total;
    // The search uses up the time left as it passes rows. With rows of 10 and 30 seconds, 15
    // becomes 5 and then -25, so the second row is taken, at -25 + 30 = 5 seconds into it.
    const row = shown.find(({ duration }) => (left -= duration) < 0) ?? shown.at(-1)!;
    return { src: row.src, at: row.mediaStart + Math.max(0, left + row.duration) };
  });
}

/** Pictures of a page are no larger on any screen. */
const widest = 960;

/** Writes one picture of a moment, through a cube where one is given. Answers its path in the project. */
export async function writeStill(
  project: Folder,
  { at, src }: Moment,
  path: ProjectPath,
  { cube, signal }: { cube?: string | undefined; signal?: AbortSignal | undefined } = {},
): Promise<ProjectPath> {
  const file = await mediaFileOf(project, src);
  const { video } = await probe(file, signal);
  // Order matters: the cube comes last and works on tone-mapped RGB. Small pictures are not
  // enlarged, and -2 keeps the height even.
  const look = [
    ...(await toneMap(file, video)),
    `scale='min(iw,${widest})':-2:flags=area`,
    'format=rgb24',
    ...(cube ? [`lut3d=file=${filterPath(cube)}`] : []),
  ];
  await replaceUnder(project, path, (temporary) =>
    runFfmpeg(
      [
        ...fileInput(file, ...(at > 0 ? ['-ss', at.toFixed(3)] : [])),
        ...['-an', '-frames:v', '1', '-vf', look.join(','), '-c:v', path.endsWith('.png') ? 'png' : 'mjpeg'],
        ...['-q:v', '3', '-f', 'image2', '-update', '1', temporary],
      ],
      { signal },
    ),
  );
  return path;
}

export const stillPath = (camera: string, place: number): ProjectPath =>
  `${gradeWorkFolder}/stills/${safeName(camera)}-${place + 1}.png`;
/**
 * Names repeat from one preview to the next, so a new preview of a camera replaces its last one.
 */
export const previewPath = (camera: string, ending: string): ProjectPath =>
  `${gradeWorkFolder}/preview/${safeName(camera)}${ending}`;
