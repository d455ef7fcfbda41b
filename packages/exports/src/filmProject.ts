/*
 * Renders a project folder to an MP4 through the render tool, outside the list of exports. It
 * waits for the browser, builds the arguments, starts the tool as a child process and reads both
 * its outputs line by line: progress from one, the end of the error text from the other. It
 * resolves only on exit code 0; an abort throws the signal's reason, and other failures become a
 * `Refusal`.
 */
import type { RenderOptions } from '@vantora/studio-contracts/exports/renderRecords.ts';
import { readFailure } from '@vantora/studio-contracts/exports/toolLines.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readLines } from '@vantora/system/process/readLines.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import { readProgress } from './readProgress.ts';
import { buildRenderArgs } from './renderArguments.ts';
import type { RenderParts } from './renderJob.ts';

const tailLength = 8000;

interface FilmingHow extends Pick<RenderParts, 'browserReady' | 'tool'> {
  signal: AbortSignal;
  /** It is only looked at by a program, soon and once. */
  isDraft?: boolean;
  /** 0 to 1. */
  onProgress: (done: number) => void;
}

/** Makes a video of a project that is none of the person's. It is no export: nothing lists it, and it lies where the caller says. */
export async function filmProject(
  project: Folder,
  outputPath: string,
  { browserReady, isDraft = false, onProgress, signal, tool }: FilmingHow,
): Promise<void> {
  await browserReady(signal);
  const options: RenderOptions = {
    ...{ jobId: 'reference', entry: 'reference', project: { dir: project, id: 'reference' }, outputPath },
    ...{ format: 'mp4', fps: { num: isDraft ? 24 : 30, den: 1 }, quality: isDraft ? 'draft' : 'standard' },
    ...{ encoder: {}, workers: 'auto' },
  };
  const { program, args, env } = tool(buildRenderArgs(options, options.workers));
  // The child runs in the project and gets the signal too. `NO_COLOR` asks for output without
  // colour codes, which would get in the way of reading its lines.
  const child = startChild(program, args, {
    ...{ cwd: project, signal },
    env: { ...env, NO_COLOR: '1', VANTORA_DESKTOP_PROJECT: project },
  });
  // Nothing is sent to the tool; closing its input keeps it from waiting for some.
  child.stdin.end();
  let errors = '';
  readLines(child.stdout, (line) => {
    const progress = readProgress(line);
    // From percent to a share: 50 becomes 0.5. Lines that tell no progress are passed over.
    if (progress) onProgress(progress.progress / 100);
  });
  // Only the last 8000 characters are kept, however much the tool writes.
  readLines(child.stderr!, (line) => (errors = `${errors}${line}\n`.slice(-tailLength)));
  const { code, failure } = await child.ended;
  // Comes before the exit code, so that a cancelled render isn't told as one that failed.
  signal.throwIfAborted();
  if (code === 0) return;
  // The process's own failure goes first, then the sentence the tool gave, then the bare exit
  // code.
  const why = failure?.message ?? readFailure(errors)?.sentence ?? `the render exited with code ${code}`;
  throw new Refusal(`Vantora couldn't render that project: ${why}`, { cause: failure });
}
