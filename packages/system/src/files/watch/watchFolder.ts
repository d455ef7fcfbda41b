import type { MessagePort } from 'node:worker_threads';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import { createPortThread, openWorker } from '../../process/workerThread.ts';
import { foreignFolders } from '../foreignFolders.ts';
import type { FileChange, WatchNews, WatchRequest, WatchWord } from './watchMessages.ts';

export interface ChangeBatch {
  /** Each file once, sorted by path. */
  changes: FileChange[];
  firstEventAt: number;
}

export interface WatchOptions extends Partial<Omit<WatchRequest, 'folder'>> {
  /** Files that are watched, and not told. */
  ignore?: (path: string) => boolean;
  /** Somebody has been shown the file between two looks: it is told also when it holds what it held. */
  mustTell?: (path: string) => boolean;
  /** Changes may be missed from now on. A `Refusal` is for the person. */
  onTrouble?: (failure: unknown) => void;
  /** The watch had to begin anew: anything may have changed meanwhile. */
  onGap?: () => void;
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

const thread = createPortThread<WatchRequest>(() => openWorker(import.meta.url, 'folderWatch'));
const mostRestarts = 3;

/** Spares the first watch the wait for its thread. */
export const warmWatches = thread.warm;

/**
 * Tells which files below a folder changed, in batches; one that holds what it held is not told. `hear` is awaited: the
 * next batch waits for it.
 */
export function watchFolder(
  folder: string,
  hear: (batch: ChangeBatch) => void | Promise<void>,
  options: WatchOptions = {},
): FolderWatch {
  const { quietMs = 120, longestMs = 2000, leaveOut = [], keepsText, ignore, mustTell, onTrouble } = options;
  const request = { folder, quietMs, longestMs, keepsText, leaveOut: [...foreignFolders, ...leaveOut] };
  const flushes: (() => void)[] = [];
  let line: MessagePort | undefined;
  let handled = Promise.resolve();
  let restarts = 0;
  let toldSpent = false;
  const say = (word: WatchWord) => line?.postMessage(word);

  async function handOn(all: FileChange[]) {
    const changes = all.filter(({ path, same }) => !ignore?.(path) && (!same || mustTell?.(path)));
    const firstEventAt = changes.reduce((first, { at }) => Math.min(first, at), Infinity);
    if (changes.length) await hear({ changes, firstEventAt });
  }

  function connect(onReady: () => void, onFailed: (failure: unknown) => void) {
    const mine = (line = thread.connect(request));
    mine.on('message', (told: WatchNews) => {
      if (line !== mine) return;
      switch (told.news) {
        case 'ready':
          return onReady();
        case 'changes':
          handled = handOn(told.changes).catch(onTrouble ?? (() => {}));
          return void handled.then(() => say('heard'));
        case 'flushed':
          return flushes.shift()?.();
        case 'gone':
          return options.onGone?.();
        case 'trouble':
          // A spent limit fails for each further folder; once is enough to know.
          if (!toldSpent) onTrouble?.(failureOf(told));
          return void (toldSpent ||= isSpent(told.code));
        case 'failed':
          line = undefined;
          return onFailed(failureOf(told));
      }
    });
    mine.on('close', closed);

    function closed() {
      for (const settle of flushes.splice(0)) settle();
      if (line !== mine) return onReady(); // closed on purpose: nobody is left waiting
      line = undefined;
      thread.lost(mine);
      const again = () => (onReady(), options.onGap?.());
      const failed = (failure: unknown) => (onFailed(failure), onTrouble?.(failure));
      if (restarts++ < mostRestarts) connect(again, failed);
      else failed(new Error('The thread that watches folders keeps ending.'));
    }
  }

  const ready = new Promise<void>(connect);
  ready.catch(() => {}); // whoever waits for it hears of it

  async function flush() {
    if (!line) return;
    say('flush');
    await new Promise<void>((settle) => flushes.push(settle));
  }

  return {
    ready,
    flush,
    async close({ discard = false } = {}) {
      if (!discard) await flush();
      line?.close();
      line = undefined;
      await handled;
    },
  };
}

const isSpent = (code: string | undefined) => code === 'ENOSPC' || code === 'EMFILE';

function failureOf({ message, code }: { message: string; code: string | undefined }): Error {
  const cause = Object.assign(new Error(message), { code });
  if (!isSpent(code)) return cause;
  const advice = 'Close other programs that watch folders, or raise the system’s limit (fs.inotify.max_user_watches).';
  return new Refusal(`This computer watches as many folders as it can, so some changes may show late. ${advice}`, {
    cause,
  });
}
