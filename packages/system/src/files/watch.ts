import { readdir } from 'node:fs/promises';
import { basename, relative, sep } from 'node:path';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { type FSWatcher, watch } from 'chokidar';

import { foreignFolders } from './foreignFolders.ts';
import { codeOf } from './retryWhileBusy.ts';
import { isTemporaryName } from './writeWhole.ts';

export interface FileChange {
  /** Relative to the watched folder, with `/` on every system. */
  path: string;
  /** Milliseconds since the epoch. */
  at: number;
  gone: boolean;
  /** The file lay there before; the old path is in the batch too, as gone. */
  movedFrom?: string;
}

export interface ChangeBatch {
  /** Each file once, sorted by path. */
  changes: FileChange[];
  firstEventAt: number;
}

export interface WatchOptions {
  /** A batch is handed on once nothing has changed for this time… */
  quietMs?: number;
  /** …or after this time, since a file may be written to without a pause. */
  longestMs?: number;
  /** Leaves out more than other programs' folders. Gets the relative path. */
  ignore?: (path: string) => boolean;
  /** Changes may be missed from now on. A `Refusal` is for the person. */
  onTrouble?: (failure: unknown) => void;
  /** The watched folder itself was moved or removed; nothing more will come. */
  onGone?: () => void;
}

export interface FolderWatch {
  /** Settles when everything is watched; fails when the folder cannot be. */
  ready: Promise<void>;
  /** Hands on what has been heard so far, and settles when that has been dealt with. */
  flush: () => Promise<void>;
  /** Hands the last changes on, or with `discard` drops them. Settles when no handler runs any more. */
  close: (options?: { discard?: boolean }) => Promise<void>;
}

/** Tells which files below a folder changed, in batches. `hear` is awaited: the next batch waits for it. */
export function watchFolder(
  folder: string,
  hear: (batch: ChangeBatch) => void | Promise<void>,
  { quietMs = 120, longestMs = 2000, ignore, onTrouble, onGone }: WatchOptions = {},
): FolderWatch {
  const name = (path: string) => relative(folder, path).split(sep).join('/');
  const watcher = watch(folder, {
    ignored: (path) =>
      path !== folder &&
      (foreignFolders.has(basename(path)) || isTemporaryName(basename(path)) || !!ignore?.(name(path))),
    alwaysStat: true,
    atomic: false,
    followSymlinks: false,
  });
  const identities = new Map<string, string>();
  const pending = new Map<string, FileChange>();
  /** Where the files lay that vanished since the last batch, by identity. */
  const vanished = new Map<string, string>();
  let pendingSince = 0;
  let timer: NodeJS.Timeout | undefined;
  let handled = Promise.resolve();
  let started = false;

  const handOn = () => {
    clearTimeout(timer);
    if (!pending.size) return handled;
    const changes = [...pending.values()].sort((a, b) => (a.path < b.path ? -1 : 1));
    for (const change of changes) {
      const movedFrom = change.gone ? undefined : vanished.get(identities.get(change.path) ?? 'unknown');
      if (movedFrom && movedFrom !== change.path) change.movedFrom = movedFrom;
    }
    pending.clear();
    vanished.clear();
    const firstEventAt = Math.min(...changes.map((change) => change.at));
    handled = handled.then(() => hear({ changes, firstEventAt })).catch((failure) => onTrouble?.(failure));
    return handled;
  };
  const note = (path: string, at: number, gone: boolean) => {
    if (!pending.size) pendingSince = performance.now();
    pending.set(path, { path, at, gone });
    clearTimeout(timer);
    const left = longestMs - (performance.now() - pendingSince);
    timer = setTimeout(() => void handOn(), Math.max(0, Math.min(quietMs, left)));
  };

  watcher.on('all', (event, path, facts) => {
    const file = name(path);
    if (event === 'unlinkDir' && !file) onGone?.();
    if (event === 'unlink') {
      vanished.set(identities.get(file) ?? '', file);
      identities.delete(file);
      note(file, Date.now(), true);
    }
    if (event !== 'add' && event !== 'change') return;
    if (facts) identities.set(file, `${facts.dev}:${facts.ino}`);
    if (started) note(file, changeTime(facts?.ctimeMs), false);
  });
  const ready = begin(folder, watcher, (failure) => onTrouble?.(inWords(failure))).then(() => void (started = true));
  ready.catch(() => {}); // whoever waits for it hears of it

  return {
    ready,
    flush: handOn,
    async close({ discard = false } = {}) {
      if (discard) pending.clear();
      await Promise.all([watcher.close(), handOn()]);
    },
  };
}

async function begin(folder: string, watcher: FSWatcher, trouble: (failure: unknown) => void) {
  const ready = new Promise<void>((settle) => watcher.once('ready', settle));
  let told = false;
  watcher.on('error', (failure) => {
    // A spent limit fails for each further folder; once is enough to know.
    if (!told) trouble(failure);
    told ||= isSpent(failure);
  });
  await readdir(folder); // of a folder that is not there the watcher says nothing
  await ready;
}

const isSpent = (failure: unknown) => codeOf(failure) === 'ENOSPC' || codeOf(failure) === 'EMFILE';

function inWords(failure: unknown) {
  if (!isSpent(failure)) return failure;
  const advice = 'Close other programs that watch folders, or raise the system’s limit (fs.inotify.max_user_watches).';
  return new Refusal(`This computer watches as many folders as it can, so some changes may show late. ${advice}`, {
    cause: failure,
  });
}

/** When the file was changed, if its disk keeps that finely enough; else when we heard of it. */
function changeTime(stated: number | undefined): number {
  const now = Date.now();
  const trusted = stated !== undefined && stated % 1000 !== 0 && Math.abs(now - stated) < 5000;
  return trusted ? Math.round(stated) : now;
}
