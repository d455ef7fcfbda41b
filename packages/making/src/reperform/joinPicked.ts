/*
 * Joins takes into one clip in a temporary folder, imports it into the project and keeps the
 * recipe it was made by. `importReperformed` does the joining and importing for any assembly with
 * its files; `joinPicked` prepares both from a job's picks and then writes the recipe. Files and
 * pieces are matched by index, so the two lists must have the same order.
 */
import type { MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { factsOfMade, keepJoinedRecipe, linkToRecipe } from '../clipRecipe.ts';
import type { ImportParts } from '../clips/importJoined.ts';
import type { ReperformJob } from './job.ts';
import { joinTakes, type SourceStretch } from './joinTakes.ts';
import { addKeptShots, type Assembly } from './keptShots.ts';

/** Joins takes and the shots that stay into one clip of the project, with the source's sound. */
export async function importReperformed(
  project: Folder,
  name: string,
  { assembly, files, source }: { assembly: Assembly; source: SourceStretch; files: { file: string; offset: number }[] },
  { importFile, signal }: ImportParts,
): Promise<{ file: MadeFile; seamsBy: string }> {
  const folder = await mkdtemp(join(tmpdir(), 'vna-reperform-'));
  try {
    // From here on takes are found by the name of their piece, so names must be unique within an
    // assembly.
    const picked = new Map(assembly.pieces.map((piece, at) => [piece.name, files[at]!]));
    const whole = await addKeptShots(assembly, picked, source, { folder, signal });
    const output = join(folder, 'clip.mp4');
    const seamsBy = await joinTakes({ ...whole, source, output, signal });
    // The import has to finish inside the `try`: the `finally` deletes the folder that `output`
    // lies in.
    const path = await importFile(output, `${name}.mp4`);
    return { file: await factsOfMade(project, path, Number(source.seconds.toFixed(2))), seamsBy };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** The chosen takes of a job, as its clip. */
export async function joinPicked(
  project: Folder,
  { ask, id, kept, name, pieces, seconds, shots, start }: ReperformJob,
  source: SourceStretch,
  parts: ImportParts,
): Promise<NonNullable<ReperformJob['done']>> {
  // Each piece must have a pick, and the picked take a file; otherwise this throws. A take is
  // found by its `number`, which need not be its place in the list.
  const chosen = pieces.map(({ pick, takes }) => ({
    path: takes.find(({ number }) => number === pick!.number)!.file!.path,
    offset: pick!.offset,
  }));
  const files = await Promise.all(
    chosen.map(async ({ offset, path }) => ({ file: await insideProject(project, path), offset })),
  );
  // Only the cut is copied, so that takes, tracks and lines of the job don't end up in the recipe.
  const cuts = pieces.map(({ end, name: piece, shot, start: from, use }) => ({
    name: piece,
    shot,
    start: from,
    end,
    use,
  }));
  const assembly = { shots, kept, pieces: cuts };
  const called = name ?? `Zentrik re-performance ${id.slice(0, 6)}`;
  const { file, seamsBy } = await importReperformed(project, called, { assembly, source, files }, parts);
  const takes = await Promise.all(
    chosen.map(async ({ offset, path }) => ({ offset, ...(await linkToRecipe(project, path)) })),
  );
  // The recipe names the source by its project path as asked for, while `source.file` is only used
  // for the joining.
  await keepJoinedRecipe(project, file, {
    ...{ kind: 'reperform', job: id, references: ask.references, assembly, takes, seamsBy },
    source: { path: ask.reference_video, start, seconds },
  });
  return { file, seconds };
}
