/*
 * Brings a job's file entries up to date in place, without saving the job. Moved files get their
 * new paths; a final clip that is gone reopens the job, and only then are lost takes removed from
 * their pieces.
 */
import type { MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { relocateFiles } from '../relocateFiles.ts';
import type { ReperformJob } from './job.ts';

/** Where the files lie now. What the person has thrown away is made again. */
export async function findFiles(project: Folder, job: ReperformJob): Promise<void> {
  const takes = job.pieces.flatMap((piece) => piece.takes);
  const rows = takes.map(({ file }) => ({ files: file ? [file] : [] }));
  const done = { files: job.done ? [job.done.file] : [] };
  // One call covers the clip and all takes, so that no two entries claim the same moved file. The
  // rows come back in the order given.
  const [joined, ...found] = await relocateFiles(project, [done, ...rows]);
  const [clip] = joined!.files;
  if (clip?.missing) delete job.done;
  else if (clip) job.done!.file = clip;
  if (job.lips?.file) {
    const [{ files }] = (await relocateFiles(project, [{ files: [job.lips.file] }])) as [{ files: MadeFile[] }];
    // What was found out about each shot stays.
    if (files[0]!.missing) for (const name of ['file', 'kept'] as const) delete job.lips[name];
    else job.lips.file = files[0]!;
  }
  if (job.done) return;
  delete job.lips;
  const gone = new Set(takes.filter((_, at) => found[at]!.files[0]?.missing));
  for (const [at, take] of takes.entries()) if (take.file) take.file = found[at]!.files[0]!;
  for (const piece of job.pieces) {
    if (!piece.takes.some((take) => gone.has(take))) continue;
    piece.takes = piece.takes.filter((take) => !gone.has(take));
    // The choice was made among takes that are no longer all there.
    delete piece.pick;
  }
}
