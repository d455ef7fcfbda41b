import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { protectedFolders } from '@vantora/studio-server/files/projectFiles.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { type ChangeBatch, type FolderWatch, watchFolder } from '@vantora/system/files/watch/watchFolder.ts';
import { normalize, pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

export interface WatchHearer {
  /** The next batch waits for it. */
  changed: (batch: ChangeBatch) => void | Promise<void>;
  /** The folder is no longer where it was; `identity` finds it again. */
  gone?: (identity: string) => void;
  /** It is there again, or has not been watched for a while: anything may have changed. */
  back?: () => void;
  /** Changes may be missed from now on, and the person can do something about it. */
  trouble?: (failure: Refusal) => void;
  /** The app itself moves it; `kept` or `left` follows. */
  moving?: () => void;
  /** The move did not take place: watching goes on. */
  kept?: () => void;
  /** This watch has ended, since the folder lies elsewhere now. */
  left?: () => void;
}

interface Watched {
  folder: Folder;
  hearers: Set<WatchHearer>;
  files: FolderWatch;
  presence?: NodeJS.Timeout;
  identity?: string;
  gone: boolean;
}

const presenceEveryMs = 2000;

/** One watch for each folder, however many listen. `hasOwnWrite`: a page has written the file and not yet heard of it. */
export function createProjectWatches(hasOwnWrite: (project: Folder, file: string) => boolean) {
  const watched = new Map<string, Watched>();

  function tell({ hearers }: Pick<Watched, 'hearers'>, what: (hearer: WatchHearer) => unknown) {
    for (const hearer of hearers) {
      Promise.resolve(hearer)
        .then(what)
        .catch((failure: unknown) => noteError(failure, 'projectWatch'));
    }
  }

  function watchFiles(folder: Folder, hearers: Set<WatchHearer>, look: () => void) {
    const hear = async (batch: ChangeBatch) => {
      await Promise.all([...hearers].map(async (hearer) => hearer.changed(batch)));
    };
    return watchFolder(folder, hear, {
      // What the app and other programs keep beside a film is no part of it: a page would load the film anew.
      leaveOut: protectedFolders,
      keepsText: /\.html?$/i,
      mustTell: (file) => hasOwnWrite(folder, file),
      onTrouble(failure) {
        noteError(failure, 'projectWatch');
        if (failure instanceof Refusal) tell({ hearers }, (hearer) => hearer.trouble?.(failure));
      },
      onGap: () => tell({ hearers }, (hearer) => hearer.back?.()),
      onGone: look,
    });
  }

  function begin(folder: Folder, hearers: Set<WatchHearer>): Watched {
    const look = () => void lookFor(entry);
    const entry: Watched = { folder, hearers, gone: false, files: watchFiles(folder, hearers, look) };
    entry.presence = setInterval(look, presenceEveryMs).unref();
    watched.set(pathKey(folder), entry);
    look();
    return entry;
  }

  async function end(entry: Watched, options?: { discard: boolean }) {
    clearInterval(entry.presence);
    if (isCurrent(entry)) watched.delete(pathKey(entry.folder));
    await entry.files.close(options);
  }

  const isCurrent = (entry: Watched) => watched.get(pathKey(entry.folder)) === entry;

  /** The system says nothing when a folder above is moved, so the folder itself is looked at too. */
  async function lookFor(entry: Watched) {
    const found = await folderIdentity(entry.folder).catch(() => entry.identity); // a drive in trouble is no move
    if (!isCurrent(entry)) return;
    entry.identity ??= found;
    const isThere = found !== undefined && (entry.gone || found === entry.identity);
    if (isThere !== entry.gone) return;
    entry.gone = !isThere;
    if (entry.gone) {
      await entry.files.close({ discard: true });
      return tell(entry, (hearer) => hearer.gone?.(entry.identity ?? ''));
    }
    entry.identity = found;
    entry.files = watchFiles(entry.folder, entry.hearers, () => void lookFor(entry));
    // Who hears of it reads the folder anew: from then on no change may be missed.
    await entry.files.ready.catch(() => {}); // gone again: the next look tells
    if (isCurrent(entry) && !entry.gone) tell(entry, (hearer) => hearer.back?.());
  }

  return {
    /** Done once every later change will be heard. Answers the stop. */
    async watch(path: Folder, hearer: WatchHearer): Promise<() => void> {
      const folder = normalize(path);
      const { hearers, files } = watched.get(pathKey(folder)) ?? begin(folder, new Set());
      hearers.add(hearer);
      const stop = () => {
        hearers.delete(hearer);
        const entry = watched.get(pathKey(folder));
        if (entry?.hearers === hearers && !hearers.size) void end(entry);
      };
      try {
        await files.ready;
        return stop;
      } catch (failure) {
        stop();
        throw failure;
      }
    },
    isWatched: (path: Folder) => watched.has(pathKey(path)),

    /** Before the app moves a folder: the move itself is no change. The answer is told where the folder lies then. */
    async leave(path: Folder): Promise<(at: Folder | undefined) => Promise<void>> {
      const entry = watched.get(pathKey(path));
      if (!entry) return async () => {};
      await entry.files.flush();
      await end(entry, { discard: true });
      tell(entry, (hearer) => hearer.moving?.());
      return async (at) => {
        const isBack = at !== undefined && pathKey(at) === pathKey(path);
        if (isBack && entry.hearers.size) await begin(entry.folder, entry.hearers).files.ready.catch(() => {});
        tell(entry, (hearer) => (isBack ? hearer.kept?.() : hearer.left?.()));
      };
    },
    async close(): Promise<void> {
      await Promise.all([...watched.values()].map((entry) => end(entry, { discard: true })));
    },
  };
}

export type ProjectWatches = ReturnType<typeof createProjectWatches>;
