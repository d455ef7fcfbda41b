import type { LookAlong } from '@vantora/footage/faces/face.ts';
import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { GraphicSource } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { CutFrames } from './look/cutFrames.ts';
import { motionAt } from './look/footageProfile.ts';
import { pairStep } from './look/pace.ts';
import { type Cut, rowAt } from './readCut.ts';

/** A stretch of a recording that a person can be cut out of. */
export interface CutOutStretch {
  input: ProjectPath;
  at: Seconds;
  seconds: Seconds;
}

const tiny = 1e-6;
const nearly: Seconds = 0.001;
const jump: Seconds = 0.02;
const lookMargin: Seconds = 0.3;
const looksPerSecond = 2;
const mostMotion = 0.045;

/** Where the person behind whom words shall stand is found in the recordings; or why they cannot be cut out there. */
export async function cutOutFit(
  project: Folder,
  window: EpisodeSpan,
  { rows, shots }: Pick<Cut, 'rows' | 'shots'>,
  { frames, lookAlong }: { frames: CutFrames; lookAlong: LookAlong },
): Promise<CutOutStretch | { why: string }> {
  const { end, start } = window;
  if (!shots.length) return { why: 'the cut shows no camera here' };
  if (!shots.some((shot) => shot.start <= start + tiny && shot.end >= end - tiny))
    return { why: 'the shot changes before the words have gone' };
  const [first, last] = [rowAt(rows, start), rowAt(rows, end - nearly)];
  if (!first || first.src !== last?.src) return { why: "this stretch is not on one camera's own picture" };
  const at = first.mediaStart + start - first.start;
  const until = last.mediaStart + end - last.start;
  if (Math.abs(until - at - (end - start)) > jump) return { why: 'the cut jumps inside this stretch' };
  if (rows.some((row) => row.join !== undefined && row.start < end && row.start + row.duration > start))
    return { why: 'a blended cut lies in this stretch' };
  if (!existsSync(join(project, first.src))) return { why: 'the video this stretch is cut from is not in the project' };
  const file = await insideProject(project, first.src);
  const isStill = async () => {
    const span = { start: Math.max(0, at - lookMargin), end: until + lookMargin, rate: looksPerSecond };
    const looks = await lookAlong(file, span);
    if (!looks.length || looks.some(({ faces }) => faces.length !== 1)) return false;
    const latest = end - nearly - pairStep;
    const times = [1 / 3, 2 / 3].map((share) => Math.max(start, Math.min(start + (end - start) * share, latest)));
    return (await motionAt(times, frames)) < mostMotion;
  };
  if (!(await isStill().catch(() => false))) return { why: 'the shot moves too much here' };
  return { input: first.src, at, seconds: end - start };
}

/** Tells one stretch from another: what was cut out of it is used again. */
export const stretchKey = ({ at, input, seconds }: CutOutStretch): string =>
  `${input} ${at.toFixed(3)}+${seconds.toFixed(3)}`;

/** The stretch of the recordings that is seen in a window, whether or not a person can be cut out there. */
export function stretchAt({ end, start }: EpisodeSpan, { rows }: Pick<Cut, 'rows'>): CutOutStretch | undefined {
  const row = rowAt(rows, start);
  return row && { input: row.src, at: row.mediaStart + start - row.start, seconds: end - start };
}

/** The person alone was cut out of just this stretch, and the file is still there. */
export function isCutOut(project: Folder, source: GraphicSource, stretch: CutOutStretch | undefined): boolean {
  const { file, of } = source.matte ?? {};
  return file !== undefined && stretch !== undefined && of === stretchKey(stretch) && existsSync(join(project, file));
}
