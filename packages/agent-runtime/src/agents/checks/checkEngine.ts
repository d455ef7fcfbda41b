/*
 * Finds an agent's program, starts it once with `--version`, and only then asks who is signed in.
 * A program that is not found, or does not start, ends the check before the sign-in question. Two
 * maps keyed by program path are shared by the checks of one `createEngineChecks` call: one holds
 * starts under way, the other remembers failed starts. Sign-in answers are not kept, since they
 * depend on the environment handed in.
 */
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { RunFailure, runFile } from '@vantora/system/process/runFile.ts';
import { statSync } from 'node:fs';
import { homedir } from 'node:os';

import { type EngineId, signedOutWords } from '../engineFacts.data.ts';
import { engineLabel, factsOf, programOf } from '../engines.ts';

export interface EngineCheck {
  installed: boolean;
  /** Null: it cannot be told. */
  signedIn: boolean | null;
  version?: string;
  /** Why an installed program does not start. */
  startError?: string;
}

const versionLimitMs = 15_000;
const signInLimitMs = 10_000;

interface Started {
  version?: string;
  startError?: string;
}

/**
 * Asks the agents on this computer whether they start and who is signed in. A program that does not start is not tried
 * again until its file changes: some systems show a dialog for every crash.
 */
export function createEngineChecks() {
  const crashed = new Map<string, { changedAt: number; answer: Started }>();
  // Callers that ask about the same program at once share one start, made with the first caller's
  // environment. The entry goes when that start settles, whether it succeeds or fails.
  const starting = new Map<string, Promise<Started>>();

  async function start(program: string, label: string, env: NodeJS.ProcessEnv): Promise<Started> {
    const changedAt = statSync(program).mtimeMs;
    const before = crashed.get(program);
    // A new modification time, as after a reinstall, makes the remembered answer void.
    if (before?.changedAt === changedAt) return before.answer;
    try {
      const { stdout, stderr } = await runFile(program, ['--version'], {
        env,
        cwd: homedir(),
        timeoutMs: versionLimitMs,
      });
      return { version: versionIn(stdout || stderr) };
    } catch (failure) {
      if (!(failure instanceof RunFailure)) throw failure;
      const { code, reason, stderr, stdout } = failure;
      // A slow first start has answered when the version is there.
      if (reason === 'timeout') return { version: versionIn(stdout) };
      // The last line stands for the whole output: "warning\nError: no access" gives "Error: no
      // access". Empty output falls through to the sentence with the label.
      const words = (stderr || stdout).trim().split('\n').at(-1);
      const startError =
        words ||
        `${label} ended as it started${code ? ` (code ${code})` : ''}. Install it again, or choose another agent.`;
      crashed.set(program, { changedAt, answer: { startError } });
      return { startError };
    }
  }

  async function isSignedIn(engine: EngineId, program: string, env: NodeJS.ProcessEnv): Promise<boolean | null> {
    const { keys, statusCommand: command } = factsOf(engine) ?? {};
    // A key that is not blank counts as signed in, and the program is not asked.
    if (keys?.some((name) => env[name]?.trim())) return true;
    if (!command) return null;
    try {
      const { stdout, stderr } = await runFile(program, command, { env, cwd: homedir(), timeoutMs: signInLimitMs });
      return !signedOutWords.test(`${stdout}\n${stderr}`);
    } catch (failure) {
      if (!(failure instanceof RunFailure)) throw failure;
      const { stderr, stdout } = failure;
      // A failed status command proves only a sign-out that it names; a timeout or another error
      // stays unknown.
      return signedOutWords.test(`${stdout}\n${stderr}`) ? false : null;
    }
  }

  return async (engine: EngineId, env: NodeJS.ProcessEnv): Promise<EngineCheck> => {
    const program = findProgram(programOf(engine, env), env);
    if (!program) return { installed: false, signedIn: false };
    const asking = starting.get(program) ?? start(program, engineLabel(engine), env);
    starting.set(program, asking);
    const { startError, version } = await asking.finally(() => starting.delete(program));
    if (startError) return { installed: true, signedIn: null, startError };
    return { installed: true, signedIn: await isSignedIn(engine, program, env), ...(version && { version }) };
  };
}

function versionIn(text: string): string | undefined {
  // "tool 1.24.0-beta (x)" gives "1.24.0-beta"; text without two numbers joined by a dot gives
  // undefined.
  return /\d+\.\d+[\w.-]*/.exec(text)?.[0];
}
