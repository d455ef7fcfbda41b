import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import { track } from '@vantora/system/reports/track.ts';
import { busyProcesses } from '@vantora/runs/leftovers.ts';

const slowStageMs = 60_000;
const longestOutput = 16 << 20;

export interface CommandRun {
  /** "vantora render" */
  name: string;
  command: { program: string; args: string[]; env: NodeJS.ProcessEnv };
  signal: AbortSignal;
  /** `askedMs`: what it had in all when it was asked for, of which it may have waited a part. */
  limits: { quietMs: number; runMs: number; askedMs?: number };
  cwd?: string;
  input?: string;
  /** What it prints beside its answer, as it comes. */
  onProgress?: (text: string) => void;
  onStage?: (stage: string) => void;
}

class CommandTimeout extends Refusal {
  override name = 'TimeoutError';
}

/** Runs the tool to its end; any exit code is an answer. One that is silent or runs for too long is stopped, with its last words. */
export async function runCommand({ name, command, signal, limits, cwd, input, onProgress, onStage }: CommandRun) {
  signal.throwIfAborted();
  const child = startChild(command.program, command.args, { env: command.env, cwd, signal, graceMs: 1500 });
  child.stdin.end(input);
  const step = name.replace(/^vantora /, '');
  const printed = { stdout: '', stderr: '' };
  let stage = 'none';
  let capped: 'quiet' | 'long' | undefined;
  /** What it is busy with, read before it is ended. */
  let busyWith: Promise<string[]> | undefined;
  const cap = (kind: 'quiet' | 'long') => {
    if (capped) return;
    capped = kind;
    busyWith = busyWords(child.pid());
    void busyWith.finally(() => child.end());
  };
  const quiet = setTimeout(cap, limits.quietMs, 'quiet');
  const long = setTimeout(cap, limits.runMs, 'long');
  let isOver = false;
  const slow = setTimeout(() => {
    const at = stage;
    void busyWords(child.pid()).then((procs) => {
      if (!isOver) track('desktop_step_stage_slow', { step, stage: at, waited_s: slowStageMs / 1000, procs });
    });
  }, slowStageMs);

  for (const stream of ['stdout', 'stderr'] as const) {
    child[stream]!.setEncoding('utf8').on('data', (text: string) => {
      quiet.refresh();
      printed[stream] = (printed[stream] + text).slice(-longestOutput);
      if (stream === 'stderr') onProgress?.(text);
      const now = stageIn(text) ?? stage;
      if (now === stage) return;
      slow.refresh();
      onStage?.((stage = now));
    });
  }
  const { code, failure } = await child.ended;
  isOver = true;
  for (const timer of [quiet, long, slow]) clearTimeout(timer);
  if (capped || signal.aborted) await child.end();
  signal.throwIfAborted();
  if (failure) throw new Refusal(`${name} could not be started: ${failure.message}`, { cause: failure });
  if (!capped) return { ...printed, code };

  const procs = await busyWith;
  track('desktop_step_capped', { step, kind: capped, limit_s: Math.round(limits.runMs / 1000), stage, procs });
  const minutes = (ms: number) => Number((ms / 60_000).toFixed(1));
  const { askedMs = limits.runMs, quietMs, runMs } = limits;
  const counted = askedMs - runMs > 1000 ? ', counted from when it was asked,' : '';
  const what =
    capped === 'quiet'
      ? `printed nothing for ${minutes(quietMs)} minutes`
      : `ran past ${minutes(askedMs)} minutes${counted}`;
  const last = (printed.stderr.trim() || printed.stdout.trim()).split('\n').slice(-8).join('\n');
  throw new CommandTimeout(
    `${name} ${what} and was stopped.\n${last ? `Its last words:\n${last}` : 'It had printed nothing.'}`,
  );
}

const busyWords = async (pid: number | undefined) =>
  (await busyProcesses(pid)).map(({ name, seconds }) => `${name} ${seconds}s`);

/** The tool tells its stages as lines of JSON. */
const stageIn = (text: string) => [...text.matchAll(/^(?:\[\w+] )?\{"(?:code|phase)":"(\w+)"/gm)].at(-1)?.[1];
