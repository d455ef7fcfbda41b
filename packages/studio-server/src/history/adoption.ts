import { HISTORY_FIRST_OPEN_BYTES } from '@vantora/core/limits.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { readFacts, type FileFacts } from '../files/projectFiles.ts';
import type { Recorder } from './recorder.ts';
import { rewriteStepLog } from './stepLog.ts';
import type { StepLog } from './steps.ts';

const atOnce = 4;

export interface AdoptionParts {
  project: Folder;
  home: Folder;
  log: StepLog;
  recorder: Recorder;
  inTurn: <Result>(work: () => Promise<Result>) => Promise<Result>;
  isOwnFolder: () => Promise<boolean>;
  onError: (failure: unknown) => void;
}

/**
 * The starting copy of a project. Small files are taken before the history opens, footage in the background: hashing
 * twenty gigabytes takes minutes.
 */
export function createAdoption({ project, home, log, recorder, inTurn, isOwnFolder, onError }: AdoptionParts) {
  const listFile = join(home, 'adopting.json');
  const underWay = new Map<ProjectPath, Promise<void>>();
  let queue: Promise<unknown> = Promise.resolve();
  let stopped = false;

  async function take(path: ProjectPath): Promise<void> {
    const facts = await readFacts(project, path);
    const file = facts && (await recorder.take(path, facts));
    if (!file) return;
    log.baseline.set(path, file.hash);
    recorder.know(path, file);
  }

  async function adopt(path: ProjectPath): Promise<void> {
    if (stopped) return;
    const facts = await readFacts(project, path);
    const file = facts && (await recorder.take(path, facts));
    if (stopped || !(await isOwnFolder())) return;
    await inTurn(async () => {
      if (file) {
        log.baseline.set(path, file.hash);
        recorder.know(path, file);
        await rewriteStepLog(join(home, 'log.jsonl'), log);
      }
      underWay.delete(path);
      if (underWay.size) await writeJson(listFile, [...underWay.keys()]);
      else await rm(listFile, { force: true });
    });
  }

  /** One after another: they would only fight for the disk. */
  function inBackground(paths: readonly ProjectPath[]) {
    for (const path of paths) {
      const done = queue
        .then(() => adopt(path))
        .catch((failure: unknown) => {
          if (!stopped) onError(failure);
        });
      queue = done;
      underWay.set(path, done);
    }
  }

  return {
    isUnderWay: (path?: ProjectPath) => (path === undefined ? underWay.size > 0 : underWay.has(path)),

    async begin(files: readonly FileFacts[]): Promise<void> {
      const small = files.filter(({ size }) => size <= HISTORY_FIRST_OPEN_BYTES);
      const large = files.filter(({ size }) => size > HISTORY_FIRST_OPEN_BYTES).map(({ path }) => path);
      // Known before the first of them is at hand: should this process end, the next one goes on with them.
      if (large.length) await writeJson(listFile, large);
      const left = small.map(({ path }) => path);
      const work = async () => {
        for (let path = left.shift(); path !== undefined; path = left.shift()) await take(path);
      };
      await Promise.all(Array.from({ length: atOnce }, work));
      inBackground(large);
    },

    async resume(): Promise<void> {
      const paths = (await readJsonOr(listFile, []).catch(() => [])) as ProjectPath[];
      inBackground(paths.filter((path) => !recorder.seen.has(path)));
    },

    /** Before somebody changes these files. */
    async finish(paths: readonly ProjectPath[]): Promise<void> {
      for (const path of paths) await underWay.get(path);
    },

    stop() {
      stopped = true;
    },
  };
}

export type Adoption = ReturnType<typeof createAdoption>;
