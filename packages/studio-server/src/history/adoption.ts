import { HISTORY_FIRST_OPEN_BYTES } from '@vantora/core/limits.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileFacts } from '../files/fileFacts.ts';
import { readFactsOf } from '../files/projectFiles.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { ContentStore } from './contentStore.ts';
import type { Recorder } from './recorder.ts';
import type { LogFile } from './stepLog.ts';
import type { StepLog } from './steps.ts';

const atOnce = 8;
/** What is read before the history opens: the smallest files, and so all that a person edits. */
const first = { bytes: 4 * 1024 * 1024, files: 200 };
/** What is read before anybody else's turn comes again. */
const batch = { bytes: 64 * 1024 * 1024, files: 2000 };
/** Fewer are read where they are needed. */
const worthAThread = 100;
const smallBytes = 256 * 1024;

export interface AdoptionParts {
  project: Folder;
  contents: Pick<ContentStore, 'keepMany'>;
  home: Folder;
  log: StepLog;
  logFile: LogFile;
  recorder: Recorder;
  inTurn: <Result>(work: () => Promise<Result>) => Promise<Result>;
  isOwnFolder: () => Promise<boolean>;
  onError: (failure: unknown) => void;
}

/** How many files from the front fit; at least `least`. */
function countFitting(files: readonly FileFacts[], room: typeof first, least: number): number {
  let bytes = 0;
  const over = files.findIndex(({ size }, at) => at >= room.files || (bytes += size) > room.bytes);
  return over < 0 ? files.length : Math.max(least, over);
}

/**
 * The starting copy of a project. Texts are taken before the history opens, pictures and footage in the background, the
 * smallest first: hashing twenty gigabytes takes minutes.
 */
export function createAdoption(parts: AdoptionParts) {
  const { project, home, log, logFile, contents, recorder, inTurn, isOwnFolder, onError } = parts;
  const listFile = join(home, 'adopting.json');
  const inSlot = createSlots(atOnce);
  /** In the order of their turn. `taking` is there from then on. */
  const left = new Map<ProjectPath, { facts: FileFacts; taking?: Promise<void> }>();
  let stopped = false;

  async function read(paths: readonly ProjectPath[]) {
    const small = paths.filter((path) => (left.get(path)?.facts.size ?? Infinity) <= smallBytes);
    const together = new Set(small.length >= worthAThread ? small : []);
    const alone = paths.filter((path) => !together.has(path));
    const take = async (path: ProjectPath) => {
      const facts = stopped ? undefined : await recorder.factsOf(path);
      const file = facts && (await recorder.take(path, facts));
      return file ? [{ path, ...file }] : [];
    };
    const many = together.size && !stopped ? await contents.keepMany(project, small) : [];
    return [...many, ...(await Promise.all(alone.map((path) => inSlot(() => take(path))))).flat()];
  }

  function know(files: Awaited<ReturnType<typeof read>>): void {
    for (const { path, hash, key } of files) {
      log.baseline.set(path, hash);
      recorder.know(path, { hash, key });
    }
  }

  async function adopt(paths: readonly ProjectPath[]): Promise<void> {
    // What cannot be read now is found by a later look, as a new file.
    const files = await read(paths).catch((failure: unknown) => (onError(failure), []));
    if (stopped || !(await isOwnFolder())) return;
    await inTurn(async () => {
      know(files);
      for (const path of paths) left.delete(path);
      await logFile.grow(files.map(({ path, hash }) => [path, hash]));
      await recorder.saveBarred();
      if (!left.size) await rm(listFile, { force: true });
    });
  }

  /** At once, whatever waits before them. Never from inside the history's turn. */
  async function finish(paths: readonly ProjectPath[]): Promise<void> {
    const wanted = paths.flatMap((path) => left.get(path) ?? []);
    const waiting = wanted.filter(({ taking }) => !taking);
    if (waiting.length) {
      const taking = adopt(waiting.map(({ facts }) => facts.path)).catch((failure: unknown) => {
        if (!stopped) onError(failure);
      });
      for (const entry of waiting) entry.taking = taking;
    }
    for (const { taking } of wanted) await taking;
  }

  async function inBackground(): Promise<void> {
    while (!stopped) {
      const waiting = [...left.values()].filter(({ taking }) => !taking).map(({ facts }) => facts);
      if (!waiting.length) return;
      await finish(waiting.slice(0, countFitting(waiting, batch, 1)).map(({ path }) => path));
    }
  }

  const bySize = (files: readonly FileFacts[]) => files.toSorted((a, b) => a.size - b.size);

  return {
    isUnderWay: (path?: ProjectPath) => (path === undefined ? left.size > 0 : left.has(path)),
    paths: () => [...left.keys()],
    finish,
    /** Before somebody who names no files may change any. Only footage is not waited for. */
    finishAllButFootage: () =>
      finish([...left].filter(([, { facts }]) => facts.size <= HISTORY_FIRST_OPEN_BYTES).map(([path]) => path)),

    async begin(files: readonly FileFacts[]): Promise<void> {
      const later = bySize(files);
      const now = later.splice(0, countFitting(later, first, 0));
      for (const facts of later) left.set(facts.path, { facts });
      // Known before the first of them is at hand: should this process end, the next one goes on with them.
      const listed = left.size ? writeJson(listFile, [...left.keys()]) : undefined;
      const [taken] = await Promise.all([read(now.map(({ path }) => path)), listed]);
      know(taken);
    },

    async resume(): Promise<void> {
      const paths = (await readJsonOr(listFile, []).catch(() => [])) as ProjectPath[];
      const missing = paths.filter((path) => !recorder.seen.has(path));
      for (const facts of bySize(await readFactsOf(project, missing, () => undefined))) left.set(facts.path, { facts });
    },

    /** `after`: what the disk is needed for more urgently. */
    goOn: (after?: Promise<unknown>) => void Promise.resolve(after).then(inBackground),

    stop() {
      stopped = true;
    },
  };
}

export type Adoption = ReturnType<typeof createAdoption>;
