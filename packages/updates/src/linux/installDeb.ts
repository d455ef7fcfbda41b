/*
 * Makes an install step that keeps one package in its folder, named by its hash, and gives it to
 * apt-get through pkexec. The download comes first; the password is asked for only inside
 * `commitSwap`, after a second proof of the file. A failed run is sorted by exit code into a
 * prompt that did not complete or an installer that failed.
 */
import { type RunFailure, runFile } from '@vantora/system/process/runFile.ts';
import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { downloadProven, proveFile } from '../install/download.ts';
import { type InstallOrder, checkEntry, commitSwap } from '../install/installStep.ts';
import { withSpace } from '../install/withSpace.ts';
import { UpdateFailure } from '../updateFailure.ts';

/** What pkexec answers when the person sends its question away, or nobody can answer it. */
const notAllowed = [126, 127];

export interface DebParts {
  /** For the package alone; nobody else on this computer may write there. */
  folder: string;
  pkexec: string;
  run?: typeof runFile;
}

/** Downloads the package and has the system install it, which asks the person for a password. */
export const createDebInstall =
  ({ folder, pkexec, run = runFile }: DebParts) =>
  async (order: InstallOrder): Promise<string> => {
    const { dest, log, onProgress, picked, signal, stall } = order;
    const entry = checkEntry(order);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const name = `${entry.sha256}.deb`;
    const file = join(folder, name);
    for (const other of await readdir(folder))
      if (other !== name) await rm(join(folder, other), { recursive: true, force: true });
    await downloadProven({ entry, file, onProgress, log, signal, stall }).catch(async (failure: unknown) => {
      throw await withSpace(failure, { bytes: entry.bytes, dest });
    });
    await commitSwap(async () => {
      onProgress({ phase: 'authorizing' });
      // Time may pass between the download and this turn, and apt-get is about to unpack the file
      // with root rights.
      await proveFile(file, entry, signal);
      log('install: asking the system to install the .deb');
      // With `-y`, apt-get refuses to go back to an older version unless this option allows it.
      const options = ['-y', ...(picked ? ['--allow-downgrades'] : [])];
      // pkexec starts programs with a minimal environment, so `env` sets the variable on the far
      // side of it.
      const command = ['env', 'DEBIAN_FRONTEND=noninteractive', '/usr/bin/apt-get', 'install', ...options, file];
      await run(pkexec, command, { signal }).catch((failure: unknown) => {
        // An abort goes on unchanged; otherwise an exit without a code would count as an
        // unanswered password prompt.
        throw signal.aborted ? failure : inWords(failure as RunFailure, log);
      });
    }, order);
    await rm(file, { force: true });
    log(`install: installed ${entry.build} with the system installer`);
    return dest;
  };

function inWords(failure: RunFailure, log: (line: string) => void): UpdateFailure {
  const { code, stderr, stdout } = failure;
  const lines = `${stdout}\n${stderr}`.trim().split('\n');
  log(`install: pkexec exited ${code}: ${lines.slice(-3).join('; ')}`);
  return code === null || notAllowed.includes(code)
    ? new UpdateFailure('auth', `pkexec exited ${code}: the password prompt did not complete`, {
        detail: 'installer_not_started',
        cause: failure,
      })
    : new UpdateFailure('other', `apt-get exited ${code}: ${lines.at(-1)}`, {
        detail: 'installer_failed',
        cause: failure,
      });
}
