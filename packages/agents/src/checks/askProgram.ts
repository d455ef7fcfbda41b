import { RunFailure, runFile } from '@vantora/system/process/runFile.ts';
import { homedir } from 'node:os';

export interface ProgramAnswer {
  /** Null: it did not start, or was ended. */
  code: number | null;
  stdout: string;
  stderr: string;
  /** `stdout` and `stderr`, one after the other. */
  text: string;
  stalled: boolean;
  signal: NodeJS.Signals | null;
}

/** Asks an agent's program something. However that ends is an answer; it is never asked inside a project. */
export async function askProgram(
  program: string,
  args: readonly string[],
  env: NodeJS.ProcessEnv,
  { cwd = homedir(), timeoutMs = 10_000 } = {},
): Promise<ProgramAnswer> {
  const { code, reason, signal, stderr, stdout } = await runFile(program, args, { env, cwd, timeoutMs }).then(
    (said) => ({ ...said, code: 0, reason: undefined, signal: null }),
    (failure: unknown) => {
      if (failure instanceof RunFailure) return failure;
      throw failure;
    },
  );
  const stalled = reason === 'timeout';
  return { code: stalled ? null : code, stdout, stderr, text: `${stdout}\n${stderr}`, stalled, signal };
}

export function versionIn(text: string): string | undefined {
  return /\d+\.\d+(?:[.-]?\w)*/.exec(text)?.[0];
}
