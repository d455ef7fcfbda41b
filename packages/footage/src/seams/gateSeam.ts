import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { z } from 'zod';
import { largestOf, type LookAt, similarity } from '../faces/face.ts';

/** Of the judgement; one of another version is made anew. */
const gateVersion = 2;
/** How far the middle of a face may travel, in widths of it, where nobody says, and how much it may grow. */
export const usualTravel = 0.45;
const mostGrowth = 1.25;
/** A face that is made up between two others looks less like itself, and must not look like nobody. */
const leastAlike = 0.9;

const verdict = z.object({
  hard: z.boolean(),
  why: z.enum(['moves', 'face', 'unseen']).optional(),
  travelled: z.number().optional(),
});
export type Verdict = z.infer<typeof verdict>;

/** Nobody could look at the faces, so nobody knows whether the blend is worse than the cut. */
const unseen: Verdict = { hard: true, why: 'unseen' };

const gateFile = (seamFile: string) => seamFile.replace(/\.mp4$/, '.gate.json');

/** Whether a blend is better left out: viewers forgive a cut, and not a face that melts. */
export async function gateSeam(
  file: string,
  { frames, fps }: { frames: number; fps: FrameRate },
  {
    farthest,
    fresh,
    lookAt,
    signal,
  }: { lookAt: LookAt | undefined; fresh: boolean; farthest: number; signal?: AbortSignal | undefined },
): Promise<Verdict> {
  const record = gateFile(file);
  const known = fresh ? undefined : await readJsonOr(record, undefined).catch(() => undefined);
  const kept = z
    .object({ gate: z.literal(gateVersion), farthest: z.literal(farthest), ...verdict.shape })
    .safeParse(known).data;
  if (kept) return kept;
  if (!lookAt) return unseen;
  try {
    const looks = [];
    for (const frame of [0, Math.floor(frames / 2), frames - 1])
      looks.push(await lookAt(file, (Math.max(0, frame - 0.5) * fps.den) / fps.num, signal));
    const judged = judgeFaces(
      looks.map((look) => look?.faces ?? []),
      farthest,
    );
    await writeJson(record, { gate: gateVersion, farthest, ...judged });
    return judged;
  } catch {
    signal?.throwIfAborted();
    return unseen;
  }
}

/** Faces of the first, the middle and the last frame. */
function judgeFaces(looks: readonly Parameters<typeof largestOf>[0][], farthest: number): Verdict {
  const [first, middle, last] = looks.map(largestOf);
  if (!first && !middle && !last) return { hard: false };
  if (!first || !middle || !last) return { hard: true, why: 'face' };
  const centre = ({ x, y, w, h }: typeof first) => [x + w / 2, y + h / 2] as const;
  const [[fromX, fromY], [toX, toY]] = [centre(first), centre(last)];
  const travelled = Math.round((Math.hypot(toX - fromX, toY - fromY) / first.w) * 1000) / 1000;
  const growth = Math.max(first.w, last.w) / Math.min(first.w, last.w);
  if (travelled > farthest || growth > mostGrowth) return { hard: true, why: 'moves', travelled };
  const isItself = similarity(first.embedding, middle.embedding) >= leastAlike;
  return isItself ? { hard: false, travelled } : { hard: true, why: 'face', travelled };
}
