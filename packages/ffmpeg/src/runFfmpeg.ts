import { type FfmpegOptions, startFfmpeg } from './startFfmpeg.ts';

export interface RunOptions extends FfmpegOptions {
  input?: Uint8Array;
}

/** Runs FFmpeg to its end. `output` is what it wrote to `pipe:1`, `log` the end of what it printed. */
export async function runFfmpeg(
  args: readonly string[],
  { input, ...options }: RunOptions = {},
): Promise<{ output: Buffer; log: string }> {
  const run = startFfmpeg(args, options);
  const chunks: Buffer[] = [];
  run.output.on('data', (chunk: Buffer) => chunks.push(chunk));
  if (input) await run.write(input).catch(() => {}); // `done` tells whether it matters
  run.finish();
  return { log: await run.done, output: Buffer.concat(chunks) };
}
