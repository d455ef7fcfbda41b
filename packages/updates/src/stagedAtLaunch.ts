import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { isAlive as isRunning } from '@vantora/system/process/isAlive.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

/** A staged copy that cannot be installed. `fatal`: neither can any other. */
export class InstallError extends Error {
  readonly stage: string;
  readonly fatal: boolean;

  constructor(stage: string, message: string, { fatal = false } = {}) {
    super(message);
    this.stage = stage;
    this.fatal = fatal;
  }
}

/** The steps with which the updater installs a copy at a quit. Each check throws an `InstallError`. */
export interface InstallSteps {
  /** Only what this user has made, and nobody else can change. */
  checkStaging: (staging: string, app: string) => Promise<void>;
  labelOf: (app: string) => Promise<string | undefined>;
  checkMayReplace: (installed: string, staged: string) => void;
  /** Signature and the system's own assessment. */
  verify: (app: string, limit: AbortSignal) => Promise<void>;
  /** The installed app goes to `previous`, the staged one takes its place. */
  swap: (staged: string, installed: string, previous: string) => Promise<void>;
  /** Gets the label of the build that was replaced. */
  commit: (replaced: string) => Promise<void>;
  log: (line: string) => void;
}

export interface StagedLaunch {
  platform: string;
  packaged: boolean;
  /** The bundle that holds the running program, and its build. */
  installed: string;
  running: string | undefined;
  /** Starts the new app and ends this process. */
  relaunch: (installed: string) => void;
  isAlive?: (pid: number) => boolean;
}

const assessesWithinMs = 60_000;

/** On macOS an update is swapped in at the quit. One whose quit never came is swapped in before the next launch begins. */
export async function launchStagedUpdate(launch: StagedLaunch, steps: InstallSteps): Promise<boolean> {
  const { platform, packaged, installed, running, relaunch, isAlive = isRunning } = launch;
  if (platform !== 'darwin' || !packaged || !running) return false;
  const limit = timeLimit(assessesWithinMs);
  const prefix = `.${basename(installed)}.installing-`;

  for (const name of await readdir(dirname(installed)).catch(() => [])) {
    const pid = name.startsWith(prefix) ? Number(/^(\d+)-/.exec(name.slice(prefix.length))?.[1]) : NaN;
    // The quit of a process that still runs may yet come.
    if (!(pid > 0) || name.endsWith('-previous') || pid === process.pid || isAlive(pid)) continue;
    const staging = join(dirname(installed), name);
    try {
      await swapIn(staging, { installed, running, limit }, steps);
    } catch (failure) {
      steps.log(`install: the copy staged in ${name}: ${failure instanceof Error ? failure.message : String(failure)}`);
      if (!(failure instanceof InstallError)) noteError(failure, 'stagedAtLaunch');
      else if (failure.fatal) return false;
      else await remove(staging);
      continue;
    }
    relaunch(installed);
    return true;
  }
  return false;
}

async function swapIn(
  staging: string,
  now: { installed: string; running: string; limit: AbortSignal },
  steps: InstallSteps,
) {
  const staged = join(staging, basename(now.installed));
  await steps.checkStaging(staging, staged);
  const label = await steps.labelOf(staged);
  if (!label) throw new InstallError('extraction', `${basename(staging)} holds no finished app`);
  steps.checkMayReplace((await steps.labelOf(now.installed)) ?? now.running, label);
  await steps.verify(staged, now.limit);
  await steps.swap(staged, now.installed, `${staging}-previous`);
  // From here on the files of this process are gone: whatever fails, the new app has to be started.
  await steps.commit(now.running).catch((failure: unknown) => noteError(failure, 'stagedAtLaunch'));
  steps.log(`install: swapped in ${label}, staged before a quit that never came`);
  await Promise.all([`${staging}-previous`, staging].map(remove));
}

const remove = (folder: string) =>
  rm(folder, { recursive: true, force: true }).catch((failure: unknown) => noteError(failure, 'stagedAtLaunch'));
