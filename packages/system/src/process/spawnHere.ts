import { type ChildProcess, type StdioOptions, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import type { Socket } from 'node:net';
import { constants, setPriority } from 'node:os';
import { type Duplex, PassThrough } from 'node:stream';

import crossSpawn from 'cross-spawn';

import { dieWithApp } from './dieWithApp.ts';
import { timedStart } from './timedStart.ts';

export interface ChildEnd {
  /** Null when a signal ended it or it never started. */
  code: number | null;
  signal: NodeJS.Signals | null;
  /** Why it did not start. */
  failure?: Error;
}

export interface SpawnRequest {
  program: string;
  args: readonly string[];
  cwd?: string | undefined;
  env: NodeJS.ProcessEnv;
  /** What each descriptor is, from 0 on. */
  stdio: ('pipe' | 'ignore' | Socket)[];
  background?: boolean | undefined;
}

/** What a start tells, in this order. One that fails tells only `ended`. */
export interface SpawnHearer {
  started: (pid: number) => void;
  exited: () => void;
  /** Its output has been read too. */
  ended: (how: ChildEnd) => void;
}

/** Starts a program from this thread, as the head of its own process group. Answers its streams, by descriptor. */
export function spawnHere({ program, args, background, ...options }: SpawnRequest, hear: SpawnHearer) {
  const child = spawnOnSystem(program, args, options);
  const { pid } = child;
  child.on('close', (code, signal) => hear.ended({ code, signal }));
  child.on('error', (failure) => {
    if (pid === undefined)
      hear.ended({ code: null, signal: null, failure: explainStart(failure, program, options.cwd) });
  });
  if (pid !== undefined) {
    if (background) lowerPriority(pid);
    const leaderGone = dieWithApp(pid);
    hear.started(pid);
    child.on('exit', (code, signal) => {
      leaderGone();
      hear.exited();
      const outputs = [child.stdout, child.stderr].filter((output) => output !== null) as Socket[];
      const stopWaiting = whenSilent(outputs, () => hear.ended({ code, signal }));
      child.on('close', stopWaiting);
    });
  }
  // A start for which no descriptors were left has no streams at all.
  const streams = child.stdio as unknown as (Duplex | null)[] | undefined;
  return streams ?? options.stdio.map((kind) => (kind === 'pipe' ? new PassThrough().end() : null));
}

export function spawnOnSystem(
  program: string,
  args: readonly string[],
  { env, ...options }: { cwd?: string | undefined; env: NodeJS.ProcessEnv; stdio: StdioOptions },
): ChildProcess {
  return timedStart('spawn', program, () => {
    if (process.platform !== 'win32') return spawn(program, args, { ...options, env, detached: true });
    // Windows would run a program that lies in the current folder, which may be a project.
    const safely = { ...env, NoDefaultCurrentDirectoryInExePath: '1' };
    // `cross-spawn` knows how a script's arguments reach it safely there.
    return crossSpawn(program, [...args], { ...options, env: safely, windowsHide: true });
  });
}

/** The system says "not found" of the program also when the folder is missing. */
export function explainStart(failure: Error, program: string, cwd?: string): Error {
  if ((failure as NodeJS.ErrnoException).code !== 'ENOENT' || !cwd || existsSync(cwd)) return failure;
  const message = `The folder "${cwd}" is gone, so ${program} could not start in it.`;
  return Object.assign(new Error(message, { cause: failure }), { code: 'ENOENT' });
}

/**
 * After a program's end its output closes, unless something that it left behind holds the pipe, perhaps for ever. So
 * once nothing more comes, and the reader is not the one who is waited for, the output counts as complete.
 */
function whenSilent(outputs: Socket[], then: () => void): () => void {
  const heard = () => outputs.reduce((sum, output) => sum + output.bytesRead, 0);
  let before = heard();
  const look = () => {
    const now = heard();
    const unread = outputs.some((output) => !output.readableEnded && (output.readableLength > 0 || output.isPaused()));
    if (now === before && !unread) {
      clearInterval(timer);
      for (const output of outputs) output.destroy();
      then();
    }
    before = now;
  };
  // After a turn that took long, timers come before what has arrived meanwhile.
  const timer = setInterval(() => setImmediate(look), 250);
  return () => clearInterval(timer);
}

function lowerPriority(pid: number) {
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // It has ended already.
  }
}
