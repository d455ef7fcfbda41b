import type { Socket } from 'node:net';
import { type Duplex, Readable, type Writable } from 'node:stream';

import { brokerTakes, spawnInBroker } from './broker.ts';
import { endTree } from './endTree.ts';
import { throughJobHolder } from './jobHolder.ts';
import { type ChildEnd as HowItEnded, type SpawnRequest, explainStart, spawnHere, spawnOnSystem } from './spawnHere.ts';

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

export type ChildEnd = HowItEnded;

export interface Child {
  /** Nothing for a moment while another thread starts it, and for good when that fails. */
  pid: () => number | undefined;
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
  const { cwd, env = process.env, signal, graceMs = 3000, stdout: ownOutput, pipes = 0, background } = options;
  signal?.throwIfAborted();
  const request: SpawnRequest = {
    ...(pipes ? { program, args } : throughJobHolder(program, args, env)),
    cwd,
    env,
    background,
    stdio: ['pipe', ownOutput ?? 'pipe', options.stderr ?? 'pipe', ...Array<'pipe'>(pipes).fill('pipe')],
  };
  let pid: number | undefined;
  let leaderGone = false;
  let settleStarted: () => void;
  let settleEnded: (how: ChildEnd) => void;
  const started = new Promise<void>((settle) => (settleStarted = settle));
  const ended = new Promise<ChildEnd>((settle) => (settleEnded = settle));
  const [stdin, stdout, stderr, ...extra] = (brokerTakes(request) ? spawnInBroker : spawnHere)(request, {
    started(id) {
      pid = id;
      settleStarted();
    },
    exited: () => (leaderGone = true),
    ended(how) {
      signal?.removeEventListener('abort', abort);
      settleStarted();
      settleEnded(how);
    },
  });
  ownOutput?.destroy(); // the child has it now
  // A child that ends while it is written to is no fault of ours: `ended` tells how it went.
  for (const stream of [stdin, ...extra]) stream!.on('error', () => {});

  let ending: Promise<void> | undefined;
  const end = (grace = graceMs) =>
    (ending ??= started.then(() => (pid === undefined ? undefined : endTree(pid, { graceMs: grace, leaderGone }))));
  const abort = () => void end();
  signal?.addEventListener('abort', abort, { once: true });

  return {
    pid: () => pid,
    stdin: stdin!,
    stdout: stdout ?? Readable.from([]),
    stderr: stderr ?? null,
    pipes: extra as Duplex[],
    ended,
    end,
  };
}

interface Outliving extends StartOptions {
  /** One that ends with a failure so soon has not done its work. The call waits for that long. */
  failsWithinMs?: number;
}

/** Starts a program that goes on when the app ends: a file manager, a browser, an installer. */
export function startOutliving(program: string, args: readonly string[], options: Outliving = {}) {
  const { cwd, env = process.env, failsWithinMs } = options;
  return new Promise<void>((started, failed) => {
    const child = spawnOnSystem(program, args, { cwd, env, stdio: 'ignore' });
    child.on('error', (failure) => failed(explainStart(failure, program, cwd)));
    child.on('exit', (code) => (code ? failed(new Error(`${program} ended with code ${code}.`)) : started()));
    child.on('spawn', () => {
      child.unref();
      if (failsWithinMs === undefined) started();
      else setTimeout(started, failsWithinMs).unref();
    });
  });
}
