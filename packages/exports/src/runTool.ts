import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readLines } from '@vantora/system/process/readLines.ts';
import { type Child, startChild } from '@vantora/system/process/startChild.ts';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ToolEnd } from './failureWords.ts';
import { noteProgress, readProgress, withNote } from './readProgress.ts';
import { RenderFailed } from './renderFailed.ts';
import type { RenderJob, RenderParts } from './renderJob.ts';
import { addTo } from './renderLog.ts';
import { DISK_FLOOR, freeBytesAt } from './room.ts';
import { watchCloud } from './watchCloud.ts';
import { watchStall } from './watchStall.ts';

const tailLength = 8000;
const sampleMs = 2000;
/** Browsers and the encoder get this long to leave by themselves; a render in the cloud has to be stopped there. */
const graceMs = { local: 1500, cloud: 45_000 };

export interface ToolRun {
  args: string[];
  /** Where it writes the film. */
  folder: Folder;
  env?: NodeJS.ProcessEnv;
  /** What the project holds: one that was made ready for it may take over. */
  fingerprint?: string;
}

/** Runs `vantora` once and takes its progress over into the job. Settles when all its processes are gone. */
export async function runTool(
  job: RenderJob,
  run: ToolRun,
  { tool, takeReady }: RenderParts,
): Promise<ToolEnd & { diskFilled?: 'film' | 'temporary' }> {
  const { signal } = job.stop;
  signal.throwIfAborted();
  const { dir } = job.options.project;
  const child =
    (run.fingerprint !== undefined && takeReady?.(run.args, dir, run.fingerprint)) || start(job, run, tool(run.args));
  // What the cloud has taken goes on there when the app closes, so the tool gets no chance to stop it.
  const end = () =>
    void child.end(job.stoppedBy === 'quit' && job.isOrdered ? 0 : graceMs[job.cloud ? 'cloud' : 'local']);
  signal.addEventListener('abort', end, { once: true });
  const written = () => bytesIn(run.folder).catch(() => 0);
  let stalled: string | undefined;
  const stall = job.cloud
    ? watchCloud((sentence) => {
        stalled = sentence;
        void child.end();
      })
    : watchStall(job, child.pid, written);
  let errors = '';
  let sampledAt = 0;
  let diskFilled: 'film' | 'temporary' | undefined;
  const temporary = job.places?.find(({ onOutput }) => !onOutput)?.folder;
  const freeAt = (folder: Folder) => freeBytesAt(folder).catch(() => Infinity);

  const checkDisk = async () => {
    if (Date.now() - sampledAt < sampleMs) return;
    // One question at a time: a drive that hangs takes a thread with each.
    sampledAt = Infinity;
    // Measured as it goes: a tool that fails takes its files along.
    const [free, freeBeside, own] = await Promise.all([
      freeAt(run.folder),
      temporary === undefined ? Infinity : freeAt(temporary),
      written(),
    ]);
    sampledAt = Date.now();
    if (job.disk) {
      job.disk.leastFree = Math.min(job.disk.leastFree, free);
      job.disk.own = Math.max(job.disk.own ?? 0, own);
    }
    if (diskFilled || Math.min(free, freeBeside) > DISK_FLOOR / 2) return;
    diskFilled = free > DISK_FLOOR / 2 ? 'temporary' : 'film';
    await child.end();
  };

  readLines(child.stdout, (line) => {
    addTo(job.log, 'stdout', line);
    const progress = readProgress(line);
    if (!progress) return;
    noteProgress(job.state, progress);
    stall.beat(progress.step);
    void checkDisk();
  });
  readLines(child.stderr!, (line) => {
    addTo(job.log, 'stderr', line);
    errors = `${errors}${line}\n`.slice(-tailLength);
    if (!line.includes('Waiting for another render to finish')) return;
    job.state.stage = withNote('Waiting for another export to finish', job.state.note);
    stall.pause();
  });

  const { code, failure, signal: endedBy } = await child.ended;
  signal.removeEventListener('abort', end);
  stall.stop();
  if (signal.aborted || diskFilled) await child.end();
  if (stalled) throw new RenderFailed(stalled, { kind: 'stall' });
  if (failure)
    throw new RenderFailed(
      `The export could not start: ${failure.message} Try again, or install Vantora anew.`,
      { kind: 'spawn' },
      { cause: failure },
    );
  return { code, signal: endedBy, errors, ...(diskFilled && { diskFilled }) };
}

function start({ options }: RenderJob, run: ToolRun, { program, args, env }: ReturnType<RenderParts['tool']>): Child {
  const { dir } = options.project;
  const child = startChild(program, args, {
    cwd: dir,
    env: { ...env, ...run.env, NO_COLOR: '1', VANTORA_DESKTOP_PROJECT: dir },
  });
  child.stdin.end();
  return child;
}

async function bytesIn(folder: string): Promise<number> {
  const names = await readdir(folder, { recursive: true });
  const sizes = names.map(async (name) => (await stat(join(folder, name))).size);
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}
