import { platformWords } from '@vantora/studio-contracts/platformWords.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { stat } from 'node:fs/promises';
import { release } from 'node:os';
import { basename } from 'node:path';

import type { EngineId } from '../engineFacts.data.ts';
import { programOf } from '../engines.ts';
import { askProgram, versionIn } from './askProgram.ts';
import { type SignInCheck, checkSignIn } from './signInChecks.ts';

interface Started {
  installed: boolean;
  version?: string;
  /** Why an installed program does not start. */
  startError?: string;
  startCrashed?: true;
  /** It did not answer in time. */
  stalled?: true;
}

export interface EngineCheck extends Started, SignInCheck {}

const limits = { versionMs: 15_000, signInMs: 10_000, signInBeforeSendMs: 4000 };
/** Exit codes of a launcher whose program is not there: of a Unix shell, and of the Windows command processor. */
const notFound = new Set([127, 9009]);
/** What a program gets from outside, as when memory runs short; its next start may well work. */
const stops = new Set(['SIGHUP', 'SIGINT', 'SIGKILL', 'SIGTERM']);

export const unsignedClaude = 'Claude Code installed, but it is not signed by Anthropic, so Vantora will not use it.';

async function start(program: string, env: NodeJS.ProcessEnv, send: boolean): Promise<Started> {
  const ask = () => askProgram(program, ['--version'], env, { timeoutMs: limits.versionMs });
  const first = await ask();
  // The first start after an installation may wait for a virus scanner.
  const { code, signal, stalled, stderr, stdout } = first.stalled && !first.text.trim() && !send ? await ask() : first;
  const version = versionIn(stalled ? stdout : stdout || stderr);
  if (code === 0 || (stalled && version)) return { installed: true, ...(version && { version }) };
  if (stalled) return { installed: true, stalled };
  if (code !== null && notFound.has(code)) return { installed: false };
  const words = (stderr || stdout).trim().split('\n').at(-1);
  if (signal && stops.has(signal)) return { installed: true, startError: words || 'It was stopped as it started.' };
  // The system was short of something, or lacks what a script's first line names: nothing of the program has run.
  if (code === null && !signal) return { installed: true, startError: words || 'The system could not start it.' };
  // Ended by a signal, as a shell tells it too, or by one of Windows' exceptions.
  if (code !== null && code <= 128) return { installed: true, startError: words || `It exited with code ${code}.` };
  const name = basename(program).replace(/\.(?:exe|cmd|bat)$/i, '');
  const { system } = platformWords(process.platform);
  const crash = `${name} crashes as it starts on this version of ${system} (${release()}). Update ${name}, or pick another agent.`;
  return { installed: true, startError: (stderr.trim() && words) || crash, startCrashed: true };
}

/**
 * Asks the agents on this computer whether they start and who is signed in. A program that crashes is not tried again
 * until its file changes: some systems show a dialog for every crash. `send`: a request waits for the answer.
 */
export function createEngineChecks(isRefused?: (program: string) => Promise<boolean>) {
  const starts = new Map<string, Promise<Started>>();

  return async (engine: EngineId, env: NodeJS.ProcessEnv, { send = false } = {}): Promise<EngineCheck> => {
    const program = findProgram(programOf(engine, env), env);
    if (!program) return { installed: false, signedIn: false };
    if (engine === 'claude' && (await isRefused?.(program)))
      return { installed: true, signedIn: null, startError: unsignedClaude };
    const key = `${program} ${(await stat(program).catch(() => undefined))?.mtimeMs}`;
    const asking = starts.get(key) ?? start(program, env, send);
    starts.set(key, asking);
    const started = await asking.catch((failure: Error): Started => ({ installed: true, startError: failure.message }));
    if (!started.startCrashed) starts.delete(key);
    if (!started.installed || started.startError || started.stalled)
      return { ...started, signedIn: started.installed && null };
    const timeoutMs = send ? limits.signInBeforeSendMs : limits.signInMs;
    const signIn = await checkSignIn(engine, { program, env, timeoutMs }).catch((failure: unknown) => {
      noteError(failure, 'signInCheck');
      return { signedIn: null };
    });
    return { ...started, ...signIn };
  };
}
