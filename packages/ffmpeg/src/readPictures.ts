import { openDirectOutput } from '@vantora/system/process/directOutput.ts';

import { readFrames } from './readFrames.ts';
import { type FfmpegOptions, type FfmpegRun, startFfmpeg } from './startFfmpeg.ts';

/**
 * Starts FFmpeg for the raw pictures that it writes to `pipe:1`, many or large ones. `next` fills the buffer that it is
 * given and answers false at the end; between two calls FFmpeg waits.
 */
export async function startPictures(
  args: readonly string[],
  options: FfmpegOptions,
): Promise<FfmpegRun & { next: (picture: Uint8Array) => Promise<boolean> }> {
  const direct = await openDirectOutput();
  const run = startFfmpeg(args, { ...options, ...(direct && { stdout: direct.forChild }) });
  return { ...run, next: direct?.fill ?? readFrames(run.output) };
}
