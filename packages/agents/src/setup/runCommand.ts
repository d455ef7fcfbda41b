import { readLines } from '@vantora/system/process/readLines.ts';
import { type Child, startChild } from '@vantora/system/process/startChild.ts';
import { homedir } from 'node:os';
import { stripVTControlCharacters } from 'node:util';

import type { SetupCommand } from './setupCommand.ts';
import type { SetupEnd } from './setupWords.ts';

interface Limits {
  totalMs: number;
  /** Without a word from the program. */
  silentMs?: number;
}

interface RunParts {
  env: NodeJS.ProcessEnv;
  limits: Limits;
  signal: AbortSignal;
  onLine?: (line: string) => void;
  onStart?: (child: Child) => void;
}

const keptLines = 60;

/** Runs an outside program that the person waits for. All that it started is gone when it settles after a stop. */
export async function runCommand(
  { args, env: own, program }: SetupCommand,
  { env, limits, onLine, onStart, signal }: RunParts,
): Promise<SetupEnd> {
  const lines: string[] = [];
  let stopped: SetupEnd['stopped'];
  let heardAt = Date.now();
  const startedAt = heardAt;
  const child = startChild(program, args, { cwd: homedir(), env: { ...env, ...own }, signal });
  const hear = (printed: string) => {
    heardAt = Date.now();
    // Some print colours also where no terminal is: a code that the person needs would not be found among them.
    const line = stripVTControlCharacters(printed).trim();
    if (!line) return;
    lines.push(line);
    if (lines.length > keptLines) lines.shift();
    onLine?.(line);
  };
  readLines(child.stdout, hear);
  if (child.stderr) readLines(child.stderr, hear);
  const timer = setInterval(() => {
    const now = Date.now();
    if (now - startedAt > limits.totalMs) stopped = 'timed-out';
    else if (limits.silentMs && now - heardAt > limits.silentMs) stopped = 'silent';
    if (stopped) void child.end();
  }, 1000);
  onStart?.(child);
  const { code, failure } = await child.ended;
  clearInterval(timer);
  if (signal.aborted || stopped) await child.end();
  const startCode = (failure as NodeJS.ErrnoException | undefined)?.code;
  return { code, lines, ...(stopped && { stopped }), ...(startCode && { startCode }) };
}
