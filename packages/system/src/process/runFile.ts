import type { Readable } from 'node:stream';

import { type Child, type StartOptions, startChild } from './startChild.ts';

export interface RunOptions extends Pick<StartOptions, 'cwd' | 'env' | 'signal' | 'graceMs'> {
  timeoutMs?: number;
  input?: string | Uint8Array;
  /** Bytes of both outputs together; a program that prints more is ended. */
  maxOutput?: number;
}

/**
 * Why a run failed: the program is not there, the system would not start it, it ended with another code than 0, it
 * took too long, or it printed too much.
 */
export type RunFailureReason = 'missing' | 'blocked' | 'exit' | 'timeout' | 'output';

export class RunFailure extends Error {
  override name = 'RunFailure';
  reason: RunFailureReason;
  code: number | null;
  signal: NodeJS.Signals | null;
  stdout: string;
  stderr: string;

  constructor(
    message: string,
    facts: Pick<RunFailure, 'reason' | 'code' | 'signal' | 'stdout' | 'stderr'>,
    cause?: Error,
  ) {
    super(message, { cause });
    this.reason = facts.reason;
    this.code = facts.code;
    this.signal = facts.signal;
    this.stdout = facts.stdout;
    this.stderr = facts.stderr;
  }
}

/** Runs a program to its end. Fails with a `RunFailure`, or with the signal's reason when it was called off. */
export async function runFile(program: string, args: readonly string[], options: RunOptions = {}) {
  const { stdout, stderr } = await runFileForBytes(program, args, options);
  return { stdout: stdout.toString(), stderr };
}

/** The same for a program whose output is no text. */
export async function runFileForBytes(program: string, args: readonly string[], options: RunOptions = {}) {
  const { timeoutMs, input, maxOutput = 1 << 26, graceMs = 1000, signal } = options;
  const child = startChild(program, args, { ...options, graceMs });
  let stopped: 'timeout' | 'output' | undefined;
  const stop = (why: 'timeout' | 'output') => {
    stopped ??= why;
    void child.end();
  };
  const timer = timeoutMs === undefined ? undefined : setTimeout(stop, timeoutMs, 'timeout');
  child.stdin.end(input);
  const output = collect(child, maxOutput, () => stop('output'));
  const { code, signal: endedBy, failure } = await child.ended;
  clearTimeout(timer);
  if (stopped || signal?.aborted) await child.end(); // what it started must be gone as well
  signal?.throwIfAborted();

  const stdout = Buffer.concat(output.stdout);
  const stderr = Buffer.concat(output.stderr).toString();
  if (code === 0 && !stopped) return { stdout, stderr };
  const missing = (failure as NodeJS.ErrnoException | undefined)?.code === 'ENOENT';
  const reason = stopped ?? (failure ? (missing ? 'missing' : 'blocked') : 'exit');
  const sentence = {
    missing: failure?.message.startsWith('The folder') ? failure.message : `${program} was not found.`,
    blocked: `${program} could not be started: ${failure?.message}`,
    exit: `${program} ended with ${endedBy ?? `code ${code}`}${lastLine(stderr)}`,
    timeout: `${program} took longer than ${(timeoutMs ?? 0) / 1000} s.`,
    output: `${program} printed more than ${maxOutput} bytes.`,
  }[reason];
  throw new RunFailure(sentence, { reason, code, signal: endedBy, stdout: stdout.toString(), stderr }, failure);
}

function collect(child: Child, most: number, tooMuch: () => void) {
  let size = 0;
  const gather = (stream: Readable | null) => {
    const chunks: Buffer[] = [];
    stream?.on('data', (chunk: Buffer) => {
      size += chunk.length;
      if (size <= most) chunks.push(chunk);
      else tooMuch();
    });
    return chunks;
  };
  return { stdout: gather(child.stdout), stderr: gather(child.stderr) };
}

function lastLine(text: string) {
  const line = text.trimEnd().split('\n').at(-1)?.trim();
  return line ? `: ${line}` : '.';
}
