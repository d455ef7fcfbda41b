import { readdir } from 'node:fs/promises';
import { basename, join, relative, sep } from 'node:path';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { type FSWatcher, watch } from 'chokidar';

import { type ContentKey, isSameFile, isUnchanged, keyOfFacts, readContentKey, worthReading } from './contentKeys.ts';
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
  /** With `keepsText`, where both are known. Empty for a file that was not or is not there. */
  text?: { before: string; after: string };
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
  /** The files whose text before and after a change is wanted. */
  keepsText?: (path: string) => boolean;
  /** Somebody has been shown the file between two looks: it is told also when it holds what it held. */
  mustTell?: (path: string) => boolean;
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

/** For this time after a change the watcher tells of no other to the same file, so it has to be looked at once more. */
const deafMs = 60;

/**
 * Tells which files below a folder changed, in batches; one that holds what it held is not told. `hear` is awaited: the
 * next batch waits for it.
 */
export function watchFolder(
  folder: string,
  hear: (batch: ChangeBatch) => void | Promise<void>,
  { quietMs = 120, longestMs = 2000, ignore, keepsText, mustTell, onTrouble, onGone }: WatchOptions = {},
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
  const keys = new Map<string, ContentKey>();
  const readKey = (path: string) => readContentKey(join(folder, path), keepsText?.(path) === true);
  /** The files that were heard of and not yet looked at, each with the time of its last change. */
  const pending = new Map<string, number>();
  let pendingSince = 0;
  let heardAt = -Infinity;
  let timer: NodeJS.Timeout | undefined;
  let handled = Promise.resolve();
  let state: 'listing' | 'watching' | 'closing' | 'discarding' = 'listing';

  async function readFirstKeys() {
    state = state === 'listing' ? 'watching' : state;
    await inGroups(worthReading(keys), async (path) => {
      const key = await readKey(path);
      // What has been written meanwhile is a change, not how the file began.
      if (key && key.stamp === keys.get(path)?.stamp) keys.set(path, key);
    });
  }

  async function compare(heard: [path: string, at: number][]) {
    const changes: FileChange[] = [];
    const [vanished, arrived] = [new Map<string, ContentKey>(), new Map<FileChange, ContentKey>()];
    await inGroups(heard, async ([path, at]) => {
      const [before, after] = [keys.get(path), await readKey(path)];
      if (after) keys.set(path, after);
      else keys.delete(path);
      if (isUnchanged(before, after) && !mustTell?.(path)) return;
      const texts = [before, after].map((key) => (key ? key.text : ''));
      const hasTexts = keepsText?.(path) && texts[0] !== undefined && texts[1] !== undefined;
      const change = { path, at, gone: !after, ...(hasTexts && { text: { before: texts[0]!, after: texts[1]! } }) };
      changes.push(change);
      if (before && !after) vanished.set(path, before);
      if (after && !before) arrived.set(change, after);
    });
    for (const [change, key] of arrived) {
      const [from] = [...vanished].find(([, gone]) => isSameFile(gone, key)) ?? [];
      if (from !== undefined && vanished.delete(from)) change.movedFrom = from;
    }
    if (!changes.length || state === 'discarding') return;
    changes.sort((a, b) => (a.path < b.path ? -1 : 1));
    await hear({ changes, firstEventAt: changes.reduce((first, { at }) => Math.min(first, at), Infinity) });
  }

  function handOn() {
    clearTimeout(timer);
    if (!pending.size) return handled;
    const heard = [...pending];
    pending.clear();
    if (state === 'watching' && performance.now() - heardAt < deafMs) for (const [path, at] of heard) note(path, at);
    handled = handled.then(() => compare(heard)).catch((failure) => onTrouble?.(failure));
    return handled;
  }
  function note(path: string, at: number) {
    if (!pending.size) pendingSince = performance.now();
    pending.set(path, at);
    clearTimeout(timer);
    const left = longestMs - (performance.now() - pendingSince);
    timer = setTimeout(() => void handOn(), Math.max(0, Math.min(quietMs, left)));
  }

  watcher.on('all', (event, path, facts) => {
    const file = name(path);
    if (event === 'unlinkDir' && !file) onGone?.();
    if (event !== 'add' && event !== 'change' && event !== 'unlink') return;
    if (state === 'watching') {
      heardAt = performance.now();
      note(file, changeTime(facts?.ctimeMs));
    } else if (state === 'listing' && facts) keys.set(file, keyOfFacts(facts));
  });
  const listed = begin(folder, watcher, (failure) => onTrouble?.(inWords(failure)));
  const ready = listed.then(() => (handled = readFirstKeys()));
  ready.catch(() => {}); // whoever waits for it hears of it

  return {
    ready,
    flush: handOn,
    async close({ discard = false } = {}) {
      state = discard ? 'discarding' : 'closing';
      if (discard) pending.clear();
      await Promise.all([watcher.close(), handOn()]);
    },
  };
}

/** A checkout changes thousands of files at once: they are not all opened at once. */
async function inGroups<Item>(items: readonly Item[], work: (item: Item) => Promise<void>) {
  for (let at = 0; at < items.length; at += 16) await Promise.all(items.slice(at, at + 16).map(work));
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
