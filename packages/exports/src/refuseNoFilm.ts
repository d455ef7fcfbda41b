import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { readdir, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { toolFailure } from './failureWords.ts';
import type { RenderJob } from './renderJob.ts';
import type { runTool } from './runTool.ts';
import { saveFailure } from './saveFailure.ts';

/** A drive that hangs must not hold up the line. */
export const factsOf = (path: string) => answerFrom('export folder', () => stat(path)).catch(() => undefined);

export async function refuseNoFilm(outputPath: string, job: RenderJob, end: Awaited<ReturnType<typeof runTool>>) {
  // Where the drive was pulled, whatever the tool says of it would blame the film.
  await answerFrom('export folder', () => readdir(dirname(outputPath))).catch((failure: unknown) => {
    throw saveFailure(failure, { folder: job.exportFolder! });
  });
  if (end.code === 0 && (await factsOf(outputPath))?.size) return;
  const errors = end.diskFilled ? '[disk_full] The disk filled up.' : end.errors;
  throw toolFailure(
    { ...end, errors },
    // What was free beside the film says nothing of another disk.
    end.diskFilled === 'temporary'
      ? { progress: job.state.progress }
      : { progress: job.state.progress, freeAtStart: job.disk?.freeAtStart, written: job.disk?.own },
  );
}
