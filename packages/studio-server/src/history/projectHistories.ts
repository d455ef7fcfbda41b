import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { normalize, pathKey } from '@vantora/system/paths/pathKey.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { isAbsolute, relative, sep } from 'node:path';
import { openFileHistory, type FileHistory } from './fileHistory.ts';
import { copyHistory, findHistory } from './historyFolder.ts';
import { OwnedElsewhereError, readOwner, type Owner } from './ownerLock.ts';
import { HistoryClosed } from './refusals.ts';
import { pruneHistories } from './pruneHistories.ts';
import { readFileHistory } from './readHistory.ts';
import { historyStart, PERSON } from './steps.ts';
import { createPersonWrites } from './personWrites.ts';
import { plainRefusal } from './plainRefusal.ts';

export interface ProjectHistoriesParts {
  /** Holds a folder for each history; each account has its own. */
  root: () => Folder;
  /** Where this copy of the app serves the projects. */
  ownerUrl: () => string;
  /** A step was made, joined or taken back. */
  onStep: (project: Folder, step: HistoryStep) => void;
  /** Settles when nobody waits for the first picture of a film. */
  whenQuiet?: () => Promise<void>;
  /** Ends the owner where it is a preview that an agent has left running. True when it is gone. */
  endLeftover?: (project: Folder, owner: Owner) => Promise<boolean>;
}

interface Opened {
  history: Promise<FileHistory>;
  isOpen?: true;
  /** When opening failed: writes do not wait for the same again and again. */
  failedAt?: number;
}

const failureHoldsMs = 10_000;
/** Another copy of the app may be ending just now. */
const ownerWaitMs = 5000;

/** One open history for each project, opened on first use and kept while the app runs. */
export function createProjectHistories({ root, ownerUrl, onStep, whenQuiet, endLeftover }: ProjectHistoriesParts) {
  const personWrites = createPersonWrites();
  /** Amendments of projects that have no history yet: their starting copy waits for them. */
  const amending = new Map<string, Promise<unknown>>();
  const opened = new Map<string, Opened>();
  const closing = new Map<string, Promise<void>>();

  async function ownerOf(project: Folder): Promise<Owner | undefined> {
    const found = await findHistory(root(), project).catch(() => undefined);
    return found && readOwner(found.home);
  }

  async function open(project: Folder): Promise<FileHistory> {
    const tryOpen = () =>
      openFileHistory({
        project,
        root: root(),
        ownerUrl: ownerUrl(),
        ownerWaitMs,
        ...(whenQuiet && { whenQuiet }),
        onError: (failure) => noteError(failure, 'history'),
        onStep: (step) => onStep(project, step),
      });
    try {
      await amending.get(pathKey(project));
      return await tryOpen().catch(async (failure: unknown) => {
        const owner = failure instanceof OwnedElsewhereError ? await ownerOf(project) : undefined;
        if (!owner?.url || !(await endLeftover?.(project, owner))) throw failure;
        return tryOpen();
      });
    } catch (failure) {
      if (failure instanceof HistoryClosed)
        throw markFailure(new Refusal("This project's folder is no longer there."), { reason: 'history-gone' });
      if (failure instanceof OwnedElsewhereError)
        throw new Refusal(
          'Another program has this project open, so its steps are off. Close it there, then try again.',
          {
            cause: failure,
          },
        );
      throw plainRefusal(failure, project, root());
    }
  }

  async function close(project: Folder): Promise<void> {
    const key = pathKey(project);
    const entry = opened.get(key);
    if (!entry) return closing.get(key);
    opened.delete(key);
    const done = entry.history.then(
      (history) => history.close(),
      () => undefined,
    );
    closing.set(key, done);
    await done.finally(() => closing.delete(key));
  }

  /** A folder that was moved by hand takes its history along, which may still be open under its old path. */
  async function closeMoved(): Promise<void> {
    for (const { history, isOpen } of opened.values()) {
      const other = isOpen ? await history : undefined;
      if (other && (await other.replacedAtPath())) await close(other.project);
    }
  }

  /** Fails with a sentence where none can be kept. */
  async function historyFor(folder: Folder): Promise<FileHistory> {
    const project = normalize(folder);
    const key = pathKey(project);
    await closing.get(key);
    const known = opened.get(key);
    if (known) {
      const isOld = known.failedAt !== undefined && Date.now() - known.failedAt > failureHoldsMs;
      const history = isOld ? undefined : await known.history;
      if (history && !(await history.replacedAtPath())) return history;
      if (opened.get(key) === known) await close(project);
      return historyFor(project);
    }
    const entry: Opened = { history: closeMoved().then(() => open(project)) };
    opened.set(key, entry);
    entry.history.then(
      () => (entry.isOpen = true),
      () => (entry.failedAt = Date.now()),
    );
    return entry.history;
  }

  /** Nothing where none can be kept: a write counts without its step. */
  const historyOrNone = (project: Folder) =>
    historyFor(project).catch((failure: unknown) => {
      noteError(failure, 'historyFor');
      return undefined;
    });

  return {
    historyFor,
    historyOrNone,
    ownerOf,
    personWritesSettled: personWrites.settled,

    /** A write that is no step, such as new edit ids. It does not wait for a first history to be made. */
    async amend(project: Folder, paths: readonly ProjectPath[], write: () => Promise<unknown>): Promise<unknown> {
      const key = pathKey(project);
      const isNew = !opened.has(key) && !(await findHistory(root(), project).catch(() => true)) && !opened.has(key);
      if (!isNew) {
        const history = await historyOrNone(project);
        return history ? history.amend(paths, write) : write();
      }
      // Each reads before it writes: side by side, two would both give a page its ids, and the page on the screen has the first.
      const written = Promise.resolve(amending.get(key)).then(write);
      const all = Promise.allSettled([written]).then(() => {
        if (amending.get(key) === all) amending.delete(key);
      });
      amending.set(key, all);
      return written;
    },

    /** The last step, with all that is pending; a history that is not open stays closed. */
    async positionOf(project: Folder): Promise<string> {
      await personWrites.settled(project);
      const history = await opened.get(pathKey(project))?.history.catch(() => undefined);
      await history?.checkpoint();
      const kept = history ?? (await readFileHistory(root(), project).catch(() => undefined));
      return kept?.list().at(-1)?.id ?? historyStart;
    },

    /** Without opening it: only what is open hears of changes. */
    async noteChanged(project: Folder, files: readonly string[]): Promise<void> {
      const history = await opened.get(pathKey(project))?.history.catch(() => undefined);
      await history?.noteChanged(files);
    },

    /**
     * Runs a write that the main process does for the person, and records the files that it names as one step. A write
     * counts also where its step cannot be kept.
     */
    async writeAsPerson<Result>(
      folder: Folder,
      info: string | StepInfo,
      write: () => Promise<Result>,
      filesOf: (result: Result) => readonly string[],
    ): Promise<{ result: Result; entryId: string | null }> {
      const project = normalize(folder);
      const { label, ...rest } = typeof info === 'string' ? { label: info } : info;
      return personWrites.track(project, async () => {
        const history = await historyFor(project).catch(() => undefined);
        // What others have written to the same files until now stays a step of theirs.
        await history?.checkpoint().catch((failure: unknown) => noteError(failure, 'writeAsPerson'));
        const result = await write();
        const files = filesOf(result).map((path) =>
          isAbsolute(path) ? relative(project, path).split(sep).join('/') : path,
        );
        try {
          const step = files.length ? await history?.claim(PERSON, { label, ...rest }, files) : null;
          return { result, entryId: step?.id ?? null };
        } catch (failure) {
          noteError(failure, 'writeAsPerson');
          return { result, entryId: null };
        }
      });
    },

    keepsHistory: async (project: Folder) => (await findHistory(root(), project)) !== undefined,
    async copyTo(source: Folder, target: Folder): Promise<void> {
      const history = await opened.get(pathKey(source))?.history.catch(() => undefined);
      await history?.checkpoint();
      await copyHistory(root(), source, target);
    },
    /** Clears away histories of projects that were deleted long ago. */
    prune: () => pruneHistories(root(), { budgetMs: 2000, onError: (failure) => noteError(failure, 'pruneHistories') }),

    /** Whether the person wrote what the file holds now: nothing then rewrites it without asking. */
    isPersonWrite: (project: Folder, file: string) =>
      personWrites.readAfter(project, async () => {
        const history = await historyFor(project).catch(() => undefined);
        await history?.noteChanged([file]);
        const last = history?.list().findLast(({ files }) => files.some(({ path }) => path === file));
        const isThere = last?.files.some(({ path, after }) => path === file && after !== null) === true;
        return isThere && last.who.kind === 'person' && !history!.isPending(file);
      }),
    close,
    closeAll: () =>
      Promise.all(
        [...opened.values()].map(({ history }) =>
          history.then(
            (open) => close(open.project),
            () => undefined,
          ),
        ),
      ),
  };
}

export type ProjectHistories = ReturnType<typeof createProjectHistories>;
