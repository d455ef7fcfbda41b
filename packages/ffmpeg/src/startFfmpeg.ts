import { isAbsolute } from 'node:path';
import type { Readable } from 'node:stream';

import { readLines } from '@vantora/system/process/readLines.ts';
import { type Child, type StartOptions, startChild } from '@vantora/system/process/startChild.ts';

import { MediaFailure, reasonFrom, whyFailed } from './failure.ts';
import { findTool } from './findTool.ts';

interface Progress {
  /** Pictures written so far; 0 where there is only sound. */
  frames: number;
  /** Where the output has got to. */
  seconds: number;
  /** Output seconds per second of waiting. */
  speed: number;
}

export interface FfmpegOptions {
  /** Ends FFmpeg with all that it started; the run then fails with the signal's reason. */
  signal?: AbortSignal;
  /** About twice a second. */
  onProgress?: (progress: Progress) => void;
  /** Each line it prints. Filters that measure print theirs with `'-loglevel', 'info'`. */
  onLine?: (line: string) => void;
  /** FFmpeg counts as hung after this time without progress, output or input. */
  silenceMs?: number;
  /** Where `pipe:1` goes, in place of the answer's `output`. */
  stdout?: StartOptions['stdout'];
  /** Leaves the processor to whatever the person is doing. */
  background?: boolean;
}

export interface FfmpegRun {
  /** Raw output of `pipe:1`. Read it, or FFmpeg stands still; see `readFrames`. */
  output: Readable;
  /** Settles when FFmpeg has taken the bytes, which may then be reused. Fails as `done` does. */
  write(bytes: Uint8Array): Promise<void>;
  /** The end of the input. */
  finish(): void;
  /** Settles with the end of what it printed, or fails with a `MediaFailure`. */
  done: Promise<string>;
  end(): Promise<void>;
}

const keptLog = 1 << 18;

/**
 * Starts FFmpeg. The arguments are those of inputs (`fileInput`, `pipeInput`), filters and outputs; an existing output
 * is replaced, so let it write to a temporary name.
 */
export function startFfmpeg(args: readonly string[], options: FfmpegOptions = {}): FfmpegRun {
  const { signal, onProgress, onLine, silenceMs = 60_000, stdout, background } = options;
  const own = ['-hide_banner', '-nostdin', '-nostats', '-y', '-loglevel', 'warning', '-progress', 'pipe:3'];
  const child = startChild(findTool('ffmpeg'), [...own, ...args], {
    signal,
    env: environment(),
    pipes: 1,
    stdout,
    background,
    graceMs: 1000,
  });

  let silent = false;
  const silence = setTimeout(() => {
    silent = true;
    void child.end(0);
  }, silenceMs);
  const alive = () => void silence.refresh();

  let log = '';
  readLines(child.stderr!, (line) => {
    alive();
    log = `${log}${line}\n`;
    if (log.length > 2 * keptLog) log = log.slice(-keptLog);
    onLine?.(line);
  });
  readProgress(child.pipes[0]!, (progress) => {
    alive();
    onProgress?.(progress);
  });

  const done = child.ended.then(({ code, failure, signal: endedBy }) => {
    clearTimeout(silence);
    signal?.throwIfAborted();
    if (code === 0 && !silent) return log;
    if (failure)
      throw new MediaFailure(`FFmpeg could not be started (${failure.message}). Install it anew, then try again.`, {
        reason: 'missing',
        cause: failure,
      });
    if (silent)
      throw new MediaFailure(`FFmpeg stood still for ${silenceMs / 1000} s and was ended. Try again.`, {
        reason: 'silent',
        log,
      });
    if (endedBy)
      throw new MediaFailure(`FFmpeg was ended from outside (${endedBy}). Try again.`, { reason: 'failed', code, log });
    const words = whyFailed(log, args.filter(isAbsolute)) || `it ended with code ${code}.`;
    throw new MediaFailure(`FFmpeg failed: ${words}`, { reason: reasonFrom(log, code), code, log });
  });
  done.catch(() => {}); // whoever only writes hears of it there
  return {
    output: child.stdout,
    write: writer(child, done, alive),
    finish: () => void child.stdin.end(),
    done,
    end: () => child.end(),
  };
}

function writer(child: Child, done: Promise<unknown>, alive: () => void) {
  return async (bytes: Uint8Array) => {
    const failure = await new Promise<Error | null | undefined>((taken) => child.stdin.write(bytes, taken));
    alive();
    if (!failure) return;
    await done; // says why, in words
    throw failure;
  };
}

/** FFmpeg prints one `name=value` a line, and `progress` last. */
function readProgress(stream: Readable, onProgress: (progress: Progress) => void) {
  const values = new Map<string, string>();
  const number = (name: string) => Number.parseFloat(values.get(name) ?? '') || 0;
  readLines(stream, (line) => {
    const [name = '', value = ''] = line.split('=');
    values.set(name, value.trim());
    // `out_time_ms` counts microseconds as well, in all versions.
    if (name === 'progress') {
      onProgress({
        frames: number('frame'),
        seconds: Math.max(0, number('out_time_us') / 1e6),
        speed: number('speed'),
      });
    }
  });
}

/** Large memory pages spare the system much of the work of a start. */
function environment(): NodeJS.ProcessEnv {
  return process.platform === 'linux' ? { GLIBC_TUNABLES: 'glibc.malloc.hugetlb=1', ...process.env } : process.env;
}
