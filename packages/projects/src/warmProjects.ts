import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { mkdir, mkdtemp, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';

const mostReady = 2;
/** The project that was just made opens first. */
const refillAfterMs = 500;

interface WarmParts<Prepared> {
  /** The app's own, so that a kill leaves nothing among the person's projects. */
  folder: string;
  /** Writes what every blank project has, whatever its name. */
  prepare: (project: string) => Promise<Prepared>;
  log: (line: string) => void;
}

/** Blank projects that are made ahead: a new one is a folder's move away. */
export function createWarmProjects<Prepared>({ folder, prepare, log }: WarmParts<Prepared>) {
  const ready: { project: string; prepared: Prepared }[] = [];
  let isArmed = false;
  let turn: Promise<unknown> = Promise.resolve();
  const remove = (path: string) => rm(path, { recursive: true, force: true }).catch(() => {});

  async function build() {
    while (ready.length < mostReady) {
      if (!isArmed) return;
      await mkdir(folder, { recursive: true });
      const project = await mkdtemp(join(folder, 'blank-'));
      ready.push({ project, prepared: await prepare(project) });
    }
  }
  const fill = () =>
    (turn = turn.then(build).catch((failure: Error) => log(`[warm] could not build one ahead: ${failure.message}`)));

  function empty() {
    ready.length = 0;
    return remove(folder);
  }

  function discard() {
    isArmed = false;
    return (turn = turn.then(empty));
  }

  return {
    /** Settles when they are ready. What an earlier launch left may hold the guides of another version. */
    arm() {
      void discard();
      isArmed = true;
      return fill();
    },
    discard,

    /** Moves the files of one into `to`, which keeps its own birth time: Home shows it. Never waits for a build. */
    async take(to: string): Promise<Prepared | undefined> {
      const taken = ready.shift();
      if (isArmed) setTimeout(() => void fill(), refillAfterMs).unref();
      if (!taken) return undefined;
      try {
        for (const name of await readdir(taken.project)) await rename(join(taken.project, name), join(to, name));
        return taken.prepared;
      } catch (failure) {
        log(`[warm] a ready project was unusable: ${(failure as Error).message}`);
        // The projects lie on another drive, where a copy is no faster than a build.
        if (codeOf(failure) === 'EXDEV') void discard();
        return undefined;
      } finally {
        void remove(taken.project);
      }
    },
  };
}
