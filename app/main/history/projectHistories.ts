import { openFileHistory, type FileHistory } from '@vantora/studio-server/history/fileHistory.ts';
import { copyHistory, findHistory } from '@vantora/studio-server/history/historyFolder.ts';
import { OwnedElsewhereError } from '@vantora/studio-server/history/ownerLock.ts';
import { HistoryClosed } from '@vantora/studio-server/history/refusals.ts';
import { pruneHistories } from '@vantora/studio-server/history/pruneHistories.ts';
import { PERSON } from '@vantora/studio-server/history/steps.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { normalize, pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { isAbsolute, relative, sep } from 'node:path';
import { plainRefusal } from './plainRefusal.ts';

export interface ProjectHistoriesParts {
  /** Holds a folder for each history. */
  root: Folder;
  /** Where this copy of the app serves the projects. */
  ownerUrl: () => string;
  /** A step was made, joined or taken back. */
  onChanged: (project: Folder) => void;
}

interface Opened {
  history: Promise<FileHistory>;
  isOpen?: true;
  /** When opening failed: writes do not wait for the same again and again. */
  failedAt?: number;
}

const failureHoldsMs = 10_000;
const normalWaitMs = 5000;

/** One open history for each project, opened on first use and kept while the app runs. */
export function createProjectHistories({ root, ownerUrl, onChanged }: ProjectHistoriesParts) {
  const opened = new Map<string, Opened>();
  const closing = new Map<string, Promise<void>>();

  async function open(project: Folder): Promise<FileHistory> {
    const options = {
      project,
      root,
      ownerUrl: ownerUrl(),
      onError: (failure: unknown) => noteError(failure, 'history'),
      onStep: () => onChanged(project),
    };
    try {
      return await openFileHistory({ ...options, ownerWaitMs: 0 }).catch((failure: unknown) => {
        // Another copy of the app may be ending just now.
        if (!(failure instanceof OwnedElsewhereError)) throw failure;
        return openFileHistory({ ...options, ownerWaitMs: normalWaitMs });
      });
    } catch (failure) {
      if (failure instanceof HistoryClosed) throw new Refusal("This project's folder is no longer there.");
      if (failure instanceof OwnedElsewhereError)
        throw new Refusal(
          'Another program has this project open, so its steps are off. Close it there, then try again.',
          {
            cause: failure,
          },
        );
      throw plainRefusal(failure, project, root);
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

  return {
    historyFor,

    /** Nothing where none can be kept: a write counts without its step. */
    historyOrNone: (project: Folder) =>
      historyFor(project).catch((failure: unknown) => {
        noteError(failure, 'historyFor');
        return undefined;
      }),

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
      const history = await historyFor(project).catch(() => undefined);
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
    },

    keepsHistory: async (project: Folder) => (await findHistory(root, project)) !== undefined,
    async copyTo(source: Folder, target: Folder): Promise<void> {
      const history = await opened.get(pathKey(source))?.history.catch(() => undefined);
      await history?.checkpoint();
      await copyHistory(root, source, target);
    },
    /** Of projects that were deleted long ago. */
    prune: () => pruneHistories(root, { budgetMs: 2000, onError: (failure) => noteError(failure, 'pruneHistories') }),

    /** Whether the person wrote what the file holds now: nothing then rewrites it without asking. */
    async isPersonWrite(project: Folder, file: string): Promise<boolean> {
      const history = await historyFor(project).catch(() => undefined);
      await history?.noteChanged([file]);
      const last = history?.list().findLast(({ files }) => files.some(({ path }) => path === file));
      return last?.who.kind === 'person' && !history!.isPending(file);
    },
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
