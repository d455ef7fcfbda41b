/*
 * Reports a local render that has fallen silent. Each `beat` restarts one shared timer; when it
 * runs out, `look` samples the process tree and the size of the output. A tree that is still
 * computing earns another wait, otherwise a single report goes out through `track`.
 */
import { stageAt } from '@vantora/studio-contracts/exports/renderStages.ts';
import { readFailure } from '@vantora/studio-contracts/exports/toolLines.ts';
import { listProcesses, treeOf } from '@vantora/system/process/processTable.ts';
import { track } from '@vantora/system/reports/track.ts';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { roomAt } from './exportFacts.ts';
import type { RenderJob } from './renderJob.ts';

const reportMs = 180_000;
/**
 * With all three extensions used, the report comes about 180 + 3 × 90 = 450 seconds after the last
 * beat.
 */
const mostExtensions = 3;

/** Notes once that a render has made no progress for long. It goes on: the tool itself ends what hangs. */
export function watchStall(
  { options, state, log, exportFolder }: RenderJob,
  pid: () => number | undefined,
  written: () => Promise<number>,
) {
  let lastStep = 'none';
  let timer: NodeJS.Timeout | undefined;
  let reported = false;

  function arm(afterMs: number, extensions: number) {
    clearTimeout(timer);
    if (!reported) timer = setTimeout(() => void look(extensions), afterMs).unref();
  }

  async function look(extensions: number) {
    // The timer doubles as a token. A beat replaces it and `stop` clears it, so a change during
    // the awaits below tells that this look is outdated.
    const armed = timer;
    const before = await written();
    // A failed reading counts as not busy, so the report isn't put off.
    const { busy, waitingOn } = await senseTree(pid()).catch(() => ({ busy: false, waitingOn: 'unknown' }));
    const [after, exportRoom, temporaryRoom] = await Promise.all([written(), roomAt(exportFolder), roomAt(tmpdir())]);
    if (timer !== armed) return; // progress came meanwhile
    if (busy && extensions < mostExtensions) return arm(reportMs / 2, extensions + 1);
    reported = true;
    track('desktop_export_stalled', {
      format: options.format,
      target: 'local',
      stage: stageAt(state.progress).key,
      elapsed_ms: reportMs + (extensions * reportMs) / 2,
      waiting_on: waitingOn,
      busy,
      last_step: lastStep,
      stderr_kind: readFailure(log.stderr)?.code ?? (log.stderr ? 'other' : 'none'),
      free_export_bucket: exportRoom,
      free_tmp_bucket: temporaryRoom,
      output_growing: after > before,
    });
  }

  arm(reportMs, 0);
  // Clearing alone can't halt a `look` already under way; the undefined `timer` makes it give up.
  // After a pause, the next beat arms the timer again.
  const stop = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  return {
    beat(step: string) {
      lastStep = step;
      arm(reportMs, 0);
    },
    pause: stop,
    stop,
  };
}

/** Whether a process or one that it started is computing, and which of them it waits for. Linux alone tells. */
async function senseTree(pid: number | undefined): Promise<{ busy: boolean; waitingOn: string }> {
  if (pid === undefined || process.platform !== 'linux') return { busy: false, waitingOn: 'unknown' };
  const pids = treeOf(pid, await listProcesses()).map((row) => row.pid);
  // A process that has ended reads as empty text and counts as 0 ticks, so it can't pass for busy.
  const read = () => Promise.all(pids.map((one) => readFile(`/proc/${one}/stat`, 'utf8').catch(() => '')));
  const before = await read();
  await wait(500);
  const after = await read();
  // The name stands in parentheses and may hold some itself, hence the first opening and the last
  // closing one.
  const names = after.map((line) => line.slice(line.indexOf('(') + 1, line.lastIndexOf(')'))).join(' ');
  const [browser, encoder] = [/chrom|headless/i.test(names), /ffmpeg/i.test(names)];
  return {
    busy: after.some((line, at) => processorTime(line) > processorTime(before[at]!)),
    waitingOn: browser ? (encoder ? 'browser-encoder' : 'browser') : encoder ? 'encoder' : 'cli-only',
  };
}

/** In the system's ticks. */
function processorTime(line: string): number {
  // Counting starts after the name, at the state letter, so indexes 11 and 12 are user and system
  // time.
  const fields = line.slice(line.lastIndexOf(')') + 2).split(' ');
  return Number(fields[11] ?? 0) + Number(fields[12] ?? 0);
}
