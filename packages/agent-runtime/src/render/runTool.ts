/*
 * Starts the render tool as a child process and reads its output line by line until it ends.
 * Progress lines on stdout update the job, tell the stall watch that work goes on, and set off a
 * look at the free disk space. Lines on stderr are kept as a tail for the failure's wording. An
 * exit code other than 0 is returned, not thrown; only a child that could not start throws.
 */
import type { RenderOptions } from '@vantora/studio-contracts/render/renderRecords.ts';
import { readLines } from '@vantora/system/process/readLines.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import { readdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { ToolEnd } from './failureWords.ts';
import { noteProgress, readProgress, withNote } from './readProgress.ts';
import { buildRenderArgs } from './renderArguments.ts';
import { RenderFailed } from './renderFailed.ts';
import type { RenderJob, RenderParts } from './renderJob.ts';
import { addTo } from './renderLog.ts';
import { DISK_FLOOR, freeBytesAt } from './room.ts';
import { watchStall } from './watchStall.ts';

const tailLength = 8000;
const sampleMs = 2000;
/** Browsers and the encoder get this long to leave by themselves. */
const graceMs = 1500;

/** Runs `vantora render` once and takes its progress over into the job. Settles when all its processes are gone. */
export async function runTool(
  job: RenderJob,
  options: RenderOptions,
  workers: string,
  { tool }: RenderParts,
  more: string[] = [],
): Promise<ToolEnd & { diskFilled: boolean; written?: number }> {
  const { signal } = job.stop;
  const { program, args, env } = tool([...buildRenderArgs(options, workers), ...more]);
  const child = startChild(program, args, {
    cwd: options.project.dir,
    env: { ...env, NO_COLOR: '1', VANTORA_DESKTOP_PROJECT: options.project.dir },
    signal,
    graceMs,
  });
  child.stdin.end();
  const stall = watchStall(job, child.pid);
  let errors = '';
  let sampledAt = Date.now();
  let diskFilled = false;
  let written: number | undefined;

  const checkDisk = async () => {
    // Progress lines can come quickly, so the disk is asked at most once in two seconds.
    if (Date.now() - sampledAt < sampleMs) return;
    sampledAt = Date.now();
    // When the free space cannot be read, the render goes on.
    const free = await freeBytesAt(dirname(options.outputPath)).catch(() => Infinity);
    if (free > DISK_FLOOR / 2 || diskFilled) return;
    // Set before the next wait, so that a later check does not end the child again.
    diskFilled = true;
    // Added up before the child is ended, while what it has written still lies there.
    written = await bytesIn(dirname(options.outputPath)).catch(() => undefined);
    await child.end();
  };

  readLines(child.stdout, (line) => {
    addTo(job.log, 'stdout', line);
    const progress = readProgress(line);
    if (!progress) return;
    noteProgress(job.state, progress);
    stall.beat();
    // Not awaited, so reading the output does not wait for the disk.
    void checkDisk();
  });
  readLines(child.stderr!, (line) => {
    addTo(job.log, 'stderr', line);
    // Only the last 8000 characters stay, so a talkative tool cannot fill the memory.
    errors = `${errors}${line}\n`.slice(-tailLength);
    if (!line.includes('Waiting for another render to finish')) return;
    job.state.stage = withNote('Waiting for another export to finish', job.state.note);
    // Waiting in line brings no progress and must not pass for a stall; the next progress line
    // calls `beat`.
    stall.pause();
  });

  const end = await child.ended;
  stall.stop();
  if (signal.aborted || diskFilled) await child.end();
  if (end.failure)
    throw new RenderFailed(
      `The export could not start: ${end.failure.message} Try again, or install Vantora anew.`,
      { kind: 'spawn' },
      { cause: end.failure },
    );
  return { code: end.code, signal: end.signal, errors, diskFilled, ...(written !== undefined && { written }) };
}

async function bytesIn(folder: string): Promise<number> {
  // Not recursive: a folder in here counts with the size of its own entry, not of its contents.
  const sizes = (await readdir(folder)).map(async (name) => (await stat(join(folder, name))).size);
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}
