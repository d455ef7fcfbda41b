import { type ChildProcess, type StdioOptions, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import type { Socket } from 'node:net';
import { constants as osConstants, setPriority } from 'node:os';
import { type Duplex, Readable, type Writable } from 'node:stream';

import crossSpawn from 'cross-spawn';

import { dieWithApp } from './dieWithApp.ts';
import { endTree } from './endTree.ts';
import { noteSlowStart } from './noteSlowStart.ts';

export interface StartOptions {
  cwd?: string;
  /** The child's whole environment; the app's own when left out. */
  env?: NodeJS.ProcessEnv;
  /** Ends the child with all that it started. */
  signal?: AbortSignal;
  /** How long the child may take to end by itself once it is asked. */
  graceMs?: number;
  /** What nobody reads must be `ignore`, or the child stands still once the pipe is full. */
  stderr?: 'pipe' | 'ignore';
  /** Takes the output in place of the answer's `stdout`, which then stays silent. See `directOutput.ts`. */
  stdout?: Socket;
  /** Further two-way pipes, from descriptor 3 on. */
  pipes?: number;
  /** Leaves the processor to whatever the person is doing. */
  background?: boolean;
}

export interface ChildEnd {
  /** Null when a signal ended it or it never started. */
  code: number | null;
  signal: NodeJS.Signals | null;
  /** Why it did not start. */
  failure?: Error;
}

export interface Child {
  pid: number | undefined;
  stdin: Writable;
  stdout: Readable;
  stderr: Readable | null;
  pipes: Duplex[];
  /** Never fails. Settles when the program has ended and its output has been read. */
  ended: Promise<ChildEnd>;
  /** Ends it with all that it started. Settles when they are gone. */
  end(graceMs?: number): Promise<void>;
}

/** Starts a program as the head of its own process group. It dies with the app. */
export function startChild(program: string, args: readonly string[], options: StartOptions = {}): Child {
  const { cwd, env, signal, graceMs = 3000, stdout: ownOutput, stderr = 'pipe', pipes = 0, background } = options;
  signal?.throwIfAborted();
  const stdio: StdioOptions = ['pipe', ownOutput ?? 'pipe', stderr, ...Array<'pipe'>(pipes).fill('pipe')];
  const child = start(program, args, { cwd, env: withSafeSearch(env), stdio });
  ownOutput?.destroy(); // the child has it now
  const { stdin } = child as ChildProcess & { stdin: Writable };
  const stdout = child.stdout ?? Readable.from([]);
  const extra = (child.stdio as unknown as (Duplex | null)[]).slice(3) as Duplex[];
  // A child that ends while it is written to is no fault of ours: `ended` tells how it went.
  for (const stream of [stdin, ...extra]) stream.on('error', () => {});

  if (background && child.pid !== undefined) lowerPriority(child.pid);
  const leaderGone = child.pid === undefined ? undefined : dieWithApp(child.pid);
  let running = child.pid !== undefined;
  let ending: Promise<void> | undefined;
  const end = async (grace = graceMs) => {
    if (child.pid !== undefined) await (ending ??= endTree(child.pid, { graceMs: grace, leaderGone: !running }));
  };
  const abort = () => void end();
  signal?.addEventListener('abort', abort, { once: true });

  const ended = new Promise<ChildEnd>((settle) => {
    const done = (how: ChildEnd) => {
      signal?.removeEventListener('abort', abort);
      settle(how);
    };
    child.on('error', (failure) => {
      if (!running) done({ code: null, signal: null, failure: explainStart(failure, program, cwd) });
    });
    child.on('exit', (code, endedBy) => {
      running = false;
      leaderGone?.();
      const stopWaiting = whenSilent([child.stdout, child.stderr] as (Socket | null)[], () =>
        done({ code, signal: endedBy }),
      );
      child.on('close', stopWaiting);
    });
    child.on('close', (code, endedBy) => done({ code, signal: endedBy }));
  });
  return { pid: child.pid, stdin, stdout, stderr: child.stderr, pipes: extra, ended, end };
}

/**
 * After a program's end its output closes, unless something that it left behind holds the pipe, perhaps for ever. So
 * once nothing more comes, and the reader is not the one who is waited for, the output counts as complete.
 */
function whenSilent(outputs: (Socket | null)[], then: () => void): () => void {
  const open = outputs.filter((output) => output !== null);
  const heard = () => open.reduce((sum, output) => sum + output.bytesRead, 0);
  let before = heard();
  const look = () => {
    const now = heard();
    const unread = open.some((output) => !output.readableEnded && (output.readableLength > 0 || output.isPaused()));
    if (now === before && !unread) {
      clearInterval(timer);
      for (const output of open) output.destroy();
      then();
    }
    before = now;
  };
  // After a turn that took long, timers come before what has arrived meanwhile.
  const timer = setInterval(() => setImmediate(look), 250);
  return () => clearInterval(timer);
}

/** Starts a program that goes on when the app ends: a file manager, a browser, an installer. */
export function startOutliving(program: string, args: readonly string[], { cwd, env }: StartOptions = {}) {
  return new Promise<void>((started, failed) => {
    const child = start(program, args, { cwd, env: withSafeSearch(env), stdio: 'ignore' });
    child.on('error', (failure) => failed(explainStart(failure, program, cwd)));
    child.on('spawn', () => {
      child.unref();
      started();
    });
  });
}

function start(
  program: string,
  args: readonly string[],
  options: { cwd?: string; env: NodeJS.ProcessEnv; stdio: StdioOptions },
) {
  const began = performance.now();
  const child = startOnSystem(program, args, options);
  noteSlowStart(program, performance.now() - began);
  return child;
}

function startOnSystem(program: string, args: readonly string[], options: Parameters<typeof start>[2]) {
  // `cross-spawn` knows how a script's arguments reach it safely on Windows.
  if (process.platform === 'win32') return crossSpawn(program, [...args], { ...options, windowsHide: true });
  return spawn(program, args, { ...options, detached: true });
}

function lowerPriority(pid: number) {
  try {
    setPriority(pid, osConstants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // It has ended already.
  }
}

/** Keeps Windows from running a program that lies in the current folder, which may be a project. */
function withSafeSearch(env: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  return process.platform === 'win32' ? { ...env, NoDefaultCurrentDirectoryInExePath: '1' } : env;
}

/** The system says "not found" of the program also when the folder is missing. */
function explainStart(failure: Error, program: string, cwd?: string): Error {
  if ((failure as NodeJS.ErrnoException).code !== 'ENOENT' || !cwd || existsSync(cwd)) return failure;
  const message = `The folder "${cwd}" is gone, so ${program} could not start in it.`;
  return Object.assign(new Error(message, { cause: failure }), { code: 'ENOENT' });
}
