/*
 * Cuts the shots that stay out of the source with ffmpeg and enters them as finished takes beside
 * the picked ones. Shots of both sorts are merged by start frame, pieces are renumbered to fit
 * that merged list, and the inputs stay unchanged.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import type { SourceStretch } from './joinTakes.ts';
import { type PieceCut, planRate, secondsOf, type Stretch } from './planFrames.ts';
import type { PickedTake } from './seamPlan.ts';

export interface Assembly {
  shots: Stretch[];
  /** Shots that stay as they were filmed. */
  kept: Stretch[];
  pieces: PieceCut[];
}

/** Puts the shots that stay in their places; their pictures are cut from the source into `folder`. */
export async function addKeptShots(
  { kept, pieces, shots }: Assembly,
  picked: ReadonlyMap<string, PickedTake>,
  { file, start }: SourceStretch,
  { folder, signal }: { folder: Folder; signal: AbortSignal },
): Promise<{ shots: Stretch[]; pieces: PieceCut[]; picked: Map<string, PickedTake> }> {
  // Sorting copies the array but keeps the same shot objects; the `indexOf` calls below compare by
  // identity, so cloned shots would give -1.
  const all = [...shots, ...kept].toSorted((one, other) => one.start - other.start);
  const takes = new Map(picked);
  const { video } = await probe(file, signal);
  const looks = await toneMap(file, video);
  const cut = [];
  for (const [at, shot] of kept.entries()) {
    const [name, output] = [`K${at}`, join(folder, `kept-${at}.mp4`)];
    const from = (start + secondsOf(shot.start)).toFixed(4);
    await runFfmpeg(
      [
        ...[...fileInput(file, '-ss', from), '-an', '-vf', [...looks, `fps=${planRate}`].join()],
        ...['-frames:v', String(shot.end - shot.start), '-c:v', 'libx264', '-crf', '14', '-pix_fmt', 'yuv420p', output],
      ],
      { signal },
    );
    takes.set(name, { file: output, offset: 0 });
    // Used whole, with no overlap: frames 48 to 100 give `use` 52, the same count that limits the
    // cut file.
    cut.push({ ...shot, name, shot: all.indexOf(shot), use: shot.end - shot.start });
  }
  // With shots at 0 and 100 and a kept one at 48, a piece of shot 1 now belongs to shot 2.
  const moved = pieces.map((piece) => ({ ...piece, shot: all.indexOf(shots[piece.shot]!) }));
  const inOrder = [...moved, ...cut].toSorted((one, other) => one.start - other.start);
  return { shots: all, pieces: inOrder, picked: takes };
}
