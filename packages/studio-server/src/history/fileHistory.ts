import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { Epoch, Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { damagedRecord } from '@vantora/system/files/keptRecord.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { copyFile, link, mkdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { FileFacts } from '../files/fileFacts.ts';
import { areMany } from '../files/manyFiles.ts';
import { isRecorded, listFiles, removeLeftovers } from '../files/projectFiles.ts';
import { withProjectLock } from '../files/projectLock.ts';
import { ownOutputs } from '../files/renderOutputs.ts';
import { createAdoption } from './adoption.ts';
import { goneFrom } from './barredPaths.ts';
import { openContentStore } from './contentStore.ts';
import { createGoingBack } from './goingBack.ts';
import { findOrMakeHistory, identityOf } from './historyFolder.ts';
import { keepWithinBudget } from './budget.ts';
import { takeOwnerLock } from './ownerLock.ts';
import { createRecorder, newPending, type Pending } from './recorder.ts';
import { HistoryClosed, refused } from './refusals.ts';
import { createTurns, type TurnOptions } from './turns.ts';
import { mirrorHistory } from './videoState.ts';
import { createLogFile, readStepLog } from './stepLog.ts';
import { nextRedo, nextUndo, stateAt, undoneSteps, type Redoable, type StepLog, type Writer } from './steps.ts';

export interface HistoryOptions {
  project: Folder;
  /** Holds a folder for each history. */
  root: Folder;
  /** How long to wait for another process that has the history open. */
  ownerWaitMs?: number;
  /** Where this process serves the project. */
  ownerUrl?: string;
  budgetBytes?: number;
  /** Settles when nobody waits for the disk: the large files of the starting copy are read then. */
  whenQuiet?: () => Promise<void>;
  /** Failures that do not stop the history. */
  onError: (failure: unknown) => void;
  /** After every new, joined or renamed step. */
  onStep?: (step: HistoryStep) => void;
}

const defaultBudgetBytes = 2 ** 31;
/** A file found empty may be in the middle of being rewritten. */
const emptiedMs = 400;
const mirrorAfterMs = 1000;
const looksAfterMs = 2000;

/** Opens a project's history; this process alone then records, undoes and restores. */
export async function openFileHistory(options: HistoryOptions) {
  const { project, root, onError, budgetBytes = defaultBudgetBytes } = options;
  const identity = await identityOf(project);
  if (!identity) throw new HistoryClosed(`${project} is gone or now another project.`);
  const { id, home } = await findOrMakeHistory(root, project);
  const release = await takeOwnerLock(home, options.ownerWaitMs ?? 5000, options.ownerUrl);
  try {
    return await start();
  } catch (failure) {
    await release();
    throw failure;
  }

  async function start() {
    const logPath = join(home, 'log.jsonl');
    const turnFile = join(home, 'turn.json');
    const contents = await openContentStore(home);
    const found = await readStepLog(logPath, onError);
    const log: StepLog = found?.log ?? { baseline: new Map(), steps: [] };
    const logFile = createLogFile(logPath, log, onError);
    const recorder = createRecorder({
      project,
      home,
      log,
      logFile,
      contents,
      onStep(step) {
        options.onStep?.(step);
        clearTimeout(mirrorDue);
        mirrorDue = setTimeout(mirror, mirrorAfterMs);
      },
    });
    /** Others read the project's state now and then; no edit waits for it. */
    let mirrorDue: NodeJS.Timeout | undefined;
    let mirrored = Promise.resolve();
    function mirror() {
      clearTimeout(mirrorDue);
      mirrorDue = undefined;
      mirrored = mirrored.then(() => mirrorHistory({ project, historyId: id, log, recorder, contents })).catch(onError);
    }
    const emptied = new Map<ProjectPath, Epoch>();
    let last: Promise<unknown> = Promise.resolve();
    let closed = false;
    let lookAgain: NodeJS.Timeout | undefined;

    /** Everything that reads or changes what is known of the project runs one after another. */
    function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
      if (closed) return Promise.reject(new HistoryClosed());
      const done = last.then(work);
      last = done.catch(() => undefined);
      return done;
    }

    const isOwnFolder = async () => {
      const now = await identityOf(project);
      return now?.ino === identity!.ino && now.born === identity!.born;
    };

    /** For whatever writes to the project. */
    const inWritingTurn = <Result>(work: () => Promise<Result>) => inTurn(() => withProjectLock(project, work));

    const adoption = createAdoption({ project, home, log, logFile, contents, recorder, inTurn, onError, isOwnFolder });

    /** Files that are still being read for the starting copy come first. */
    async function inTurnWith<Result>(paths: readonly ProjectPath[], work: () => Promise<Result>, turn = inTurn) {
      if (paths.some((path) => adoption.isUnderWay(path))) await adoption.finish(paths);
      return turn(work);
    }

    /** Whether an empty file is left for another look, however many looks fall into that time. */
    function isBeingRewritten({ path, size }: FileFacts): boolean {
      const since = emptied.get(path) ?? Date.now();
      emptied.delete(path);
      if (size > 0 || !recorder.seen.has(path) || Date.now() - since >= emptiedMs) return false;
      emptied.set(path, since);
      clearTimeout(lookAgain);
      lookAgain = setTimeout(() => void inTurn(() => sweep()).catch(() => undefined), emptiedMs);
      return true;
    }

    /** `unlisted`: where files may be that are not in the list. */
    async function listRecorded() {
      const isOutput = await ownOutputs(project);
      const unlisted: ProjectPath[] = [];
      const files = await listFiles(project, isRecorded, (path) => unlisted.push(path));
      for (const path of unlisted) recorder.barred.add(path);
      return { files: files.filter(({ path }) => !isOutput(path)), present: files, unlisted };
    }

    /** Finds every change since the last look. */
    async function sweep(group: Pending = recorder.someone()): Promise<void> {
      if (!(await isOwnFolder())) return;
      await recorder.barred.renew(() => lookAtAll(group));
      await recorder.saveBarred();
    }

    async function lookAtAll(group: Pending): Promise<void> {
      const { files, present, unlisted } = await listRecorded();
      for (const path of goneFrom(present, recorder.seen, unlisted)) await recorder.look(path, undefined, group);
      for (const facts of files)
        if (!recorder.isKnown(facts) && !adoption.isUnderWay(facts.path) && !isBeingRewritten(facts))
          await recorder.look(facts.path, facts, group);
    }

    async function settle(): Promise<void> {
      await sweep();
      await recorder.commit(recorder.outside);
    }

    /**
     * Before these steps are taken back. A look at very many files would be felt: then those that are to be written count,
     * with what the watch has told, and the others are looked at right after.
     */
    async function settleFor(ids: () => readonly string[]): Promise<void> {
      if (!areMany({ length: recorder.seen.size })) return settle();
      const wanted = new Set(ids());
      const touched = log.steps.filter(({ id }) => wanted.has(id)).flatMap(({ files }) => files);
      await recorder.lookAt(new Set(touched.map(({ path }) => path)), recorder.someone());
      await recorder.commit(recorder.outside);
      clearTimeout(lookAgain);
      lookAgain = setTimeout(() => void inTurn(settle).catch(() => undefined), looksAfterMs);
    }

    /** Files of which a damaged log says nothing have always been so: as new ones the next undo would remove them. */
    async function beginAnew(): Promise<void> {
      const aside = `${logPath}.damaged-${Date.now()}`;
      await copyFile(logPath, aside).catch(onError);
      const known = new Set(log.steps.flatMap(({ files }) => files.map(({ path }) => path)));
      await adoption.begin(
        (await listRecorded()).files.filter(({ path }) => !known.has(path) && !log.baseline.has(path)),
      );
      await logFile.rewrite();
      const sentence = `The history of ${basename(project)} was damaged, so some of its steps can no longer be undone. The film is as you left it.`;
      noteError(new Error(sentence), damagedRecord, { aside });
    }

    const keepSmall = () => keepWithinBudget({ log, logFile, contents, recorder, budgetBytes });

    await rm(join(home, 'past'), { recursive: true, force: true });
    removeLeftovers(project).catch(onError);
    if (found) {
      await recorder.loadSeen(stateAt(log, log.steps.at(-1)?.id ?? 'start')!);
      if (found.isDamaged) await beginAnew();
      else await adoption.resume();
      // What a turn wrote that this process did not live to end is still the agent's.
      const turn = (await readJsonOr(turnFile, undefined).catch(() => undefined)) as { turn: string } | undefined;
      const group = turn ? newPending({ kind: 'agent' }, 'Run that was cut off', turn.turn) : recorder.outside;
      await sweep(group);
      await recorder.commit(group);
      await rm(turnFile, { force: true });
    } else {
      await adoption.begin((await listRecorded()).files);
      await recorder.saveBarred();
      await logFile.rewrite();
    }
    // Only a help for the next opening, so this one does not wait for it.
    void inTurn(recorder.saveSeen).catch(onError);
    adoption.goOn(options.whenQuiet?.());

    const turns = createTurns({ project, turnFile, recorder, inTurn, sweep, keepSmall, onError });
    const goingBack = createGoingBack({ project, log, contents, recorder, adoption });

    return {
      id,
      home,
      project,

      /**
       * Runs a write and records what it did to the named files as one step. What others did to them before is not the
       * writer's. `work` names further files that it has written.
       */
      async record<Result>(
        who: Writer,
        info: StepInfo,
        paths: readonly ProjectPath[],
        work: () => Promise<{ result: Result; paths?: readonly ProjectPath[] }>,
      ): Promise<{ result: Result; step: HistoryStep | null }> {
        const writing = async () => {
          await recorder.lookAt(paths, recorder.someone());
          const group = newPending(who, info.label);
          const touched = new Set(paths);
          /** A write that is done counts, also where the disk has no room for its step: a later look finds it. */
          const keepStep = async () => {
            try {
              await recorder.lookAt(touched, group);
              return await recorder.finish(group, info);
            } catch (failure) {
              onError(failure);
              return null;
            } finally {
              await keepSmall().catch(onError);
            }
          };
          try {
            const { result, paths: more = [] } = await work();
            for (const path of more) touched.add(path);
            return { result, step: await keepStep() };
          } catch (failure) {
            await keepStep(); // what a failed write has left can be taken back too
            throw failure;
          }
        };
        return inTurnWith(paths, writing, inWritingTurn);
      },

      /** Gives a writer the changes of files that it has written already, outside of `record`. */
      claim: (who: Writer, info: StepInfo, paths: readonly ProjectPath[]) =>
        inTurnWith(paths, async () => {
          const group = newPending(who, info.label);
          for (const other of [recorder.outside, ...recorder.turns])
            for (const path of paths) {
              const change = other.changes.get(path);
              if (change) group.changes.set(path, change);
              other.changes.delete(path);
            }
          await recorder.lookAt(paths, group);
          const step = await recorder.finish(group, info);
          await keepSmall();
          return step;
        }),

      /** From now on, changes that nobody else claims are this turn's. */
      async beginTurn(how?: TurnOptions) {
        await adoption.finishAllButFootage();
        return turns.begin(how);
      },

      /**
       * Runs a write that changes nothing for the person, such as new edit ids: the file counts as if it had always been
       * so, and no step is made.
       */
      amend(paths: readonly ProjectPath[], write: () => Promise<unknown>): Promise<void> {
        const writing = async () => {
          await recorder.lookAt(paths, recorder.someone());
          await write();
          let amended = false;
          for (const path of paths) amended = (await recorder.amend(path)) || amended;
          if (amended) await logFile.rewrite();
        };
        return inTurnWith(paths, writing, inWritingTurn);
      },

      /** For the watcher. */
      noteChanged: (paths: readonly ProjectPath[]) =>
        inTurn(async () => {
          if (!(await isOwnFolder())) return;
          const isOutput = await ownOutputs(project);
          for (const path of paths) {
            if (!isRecorded(path) || isOutput(path) || adoption.isUnderWay(path)) continue;
            const facts = await recorder.factsOf(path);
            if (!facts || !isBeingRewritten(facts)) await recorder.look(path, facts, recorder.someone());
          }
        }),

      /**
       * Makes steps of what other programs did, so that `list` tells the files as they are. `turn`: also of what this
       * agent's turn has done so far, so that it can take that back itself.
       */
      checkpoint: (turn?: string) =>
        inTurn(async () => {
          await settle();
          const own = turn === undefined ? undefined : recorder.turns.find((other) => other.turn === turn);
          if (own) await recorder.commit(own);
        }),

      list(): HistoryStep[] {
        const undone = undoneSteps(log.steps);
        return log.steps.map((step) => (undone.has(step.id) ? { ...step, undone: true } : step));
      },
      peek: (point: string) => stateAt(log, point),
      readBlob: (hash: string) => contents.read(hash),
      hasBlob: (hash: string) => contents.has(hash),
      /** Writes the project as it was at a point into a new folder. Nobody may change the files there in place. */
      async writeOut(point: string, folder: Folder): Promise<void> {
        await adoption.finishAllButFootage();
        const state = stateAt(log, point);
        if (!state) throw refused.pointGone();
        for (const [path, hash] of state) {
          const target = join(folder, path);
          await mkdir(dirname(target), { recursive: true });
          if (await contents.lend(hash, target)) continue;
          // What is not kept may still be as it was.
          if (recorder.seen.get(path)?.hash !== hash) throw refused.contentGone(path);
          await copyFile(join(project, path), target);
        }
        // Footage of the starting copy that is still being read has been the same at every point.
        for (const path of adoption.paths()) {
          await mkdir(dirname(join(folder, path)), { recursive: true });
          await link(join(project, path), join(folder, path)).catch(() => undefined);
        }
      },
      blobPath: (hash: string) => contents.pathOf(hash),
      isPending: recorder.isPending,

      /** What undo and redo would take back or bring back now. */
      next: () => ({ undo: nextUndo(log.steps), redo: nextRedo(log.steps) }),
      /** One step of the person's undo or redo; null when there is none. */
      step: (direction: 'undo' | 'redo', who: Writer) =>
        inWritingTurn(async () => {
          await settleFor(() => (direction === 'undo' ? nextUndo(log.steps) : (nextRedo(log.steps)?.ids ?? [])));
          const ids = nextUndo(log.steps);
          const redoable = nextRedo(log.steps);
          if (direction === 'undo') return ids.length ? { ...(await goingBack.undo(ids, who)), ids } : null;
          return redoable ? { ...(await goingBack.redo(redoable, who)), ids: redoable.ids } : null;
        }),
      /** All steps are taken back together as one, or nothing is changed. */
      undo: (ids: readonly string[], who: Writer, options?: Parameters<typeof goingBack.undo>[2]) =>
        inWritingTurn(() => settleFor(() => ids).then(() => goingBack.undo(ids, who, options))),
      redo: (steps: Redoable, who: Writer, options?: Parameters<typeof goingBack.redo>[2]) =>
        inWritingTurn(() => settleFor(() => steps.ids).then(() => goingBack.redo(steps, who, options))),
      async restore(point: string, who: Writer, label: string) {
        await adoption.finishAllButFootage();
        return inWritingTurn(() => settle().then(() => goingBack.restore(point, who, label)));
      },

      pin: (stepId: string, pinned: boolean) =>
        inTurn(async () => {
          for (const step of log.steps) if (step.id === stepId) step.pinned = pinned;
          await logFile.rewrite();
        }),

      /** Waits until everything asked so far is done. */
      flush: () => last.then(() => undefined),
      replacedAtPath: async () => !(await isOwnFolder()),

      async close(): Promise<void> {
        if (closed) return;
        clearTimeout(lookAgain);
        const quiet = turns.stop();
        const done = inTurn(async () => {
          await settle();
          for (const turn of recorder.turns) await recorder.commit(turn);
          await logFile.finish();
          await recorder.saveSeen();
          if (mirrorDue) mirror();
          await mirrored;
        }).catch(onError);
        closed = true;
        adoption.stop();
        await Promise.all([done, quiet]);
        await release();
      },
    };
  }
}

export type FileHistory = Awaited<ReturnType<typeof openFileHistory>>;
