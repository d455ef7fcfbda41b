import type { HandoffEvent, TrackKind } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Stats } from 'node:fs';
import { lstat, readdir, realpath, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { kindOfTrack } from './trackName.ts';

type Told = HandoffEvent extends infer One ? (One extends HandoffEvent ? Omit<One, 'at'> : never) : never;

interface DownloadWatchParts {
  /**
   * Brings a download to where it belongs, and answers that place; the download itself is left to the watch. `isSame`: what
   * is there now is that very file, and no version of it for pages.
   */
  take: (project: Folder, file: string) => Promise<{ to: string; isSame: boolean }>;
  tell: (event: Told) => void;
}

interface Watched {
  /** Where the browser saves downloads. */
  folder: Folder;
  /** For which tracks are brought in. */
  project: Folder;
  openedAt: Epoch;
  /** When this began for the first time, if the app was closed since. */
  firstOpenedAt?: Epoch | undefined;
}

const everyMs = 2000;
/** Who is quick has pressed the first button by the time that the watch begins. */
const earlyMs = 60_000;
/** Nobody who forgot to stop means what they download on another day. */
const forgottenMs = 24 * 60 * 60_000;

/**
 * Whether a download that was begun at `created` belongs to what is being brought in. `lastMove`: when the last track came in
 * for the same project, maybe before a pause, in which people go on downloading.
 */
export const isInWindow = (created: Epoch, openedAt: Epoch, lastMove = openedAt): boolean =>
  created >= Math.max(Math.min(openedAt, lastMove), openedAt - forgottenMs) - earlyMs &&
  created <= Math.max(openedAt, lastMove) + forgottenMs;

/** Takes single tracks out of the folder that a browser saves downloads to, each as soon as it is whole. */
export function createDownloadWatch({ take, tell }: DownloadWatchParts) {
  /** What was looked at for good, as it was then. */
  const settled = new Set<string>();
  const lastMoves = new Map<Folder, Epoch>();
  let sizes = new Map<string, number>();
  let watched: Watched | undefined;
  let timer: NodeJS.Timeout | undefined;
  let scan: Promise<void> | undefined;
  let isAway = false;

  async function look(folder: Folder, name: string, kind: TrackKind, sizeBefore: number | undefined): Promise<void> {
    const file = join(folder, name);
    const facts = await unlessMissing(lstat(file));
    if (!facts?.isFile() || facts.size === 0) return;
    const key = keyOf(name, facts);
    if (settled.has(key)) return;
    sizes.set(name, facts.size);
    if (facts.size !== sizeBefore) return;
    // Somebody has stopped while an earlier one was on its way: it stays, for when they go on.
    if (!watched) return tell({ type: 'skipped', name, reason: 'no project is open' });
    settled.add(key);
    const created = facts.birthtimeMs || facts.mtimeMs; // some disks do not know
    const { firstOpenedAt, openedAt, project } = watched;
    if (!isInWindow(created, openedAt, lastMoves.get(project) ?? firstOpenedAt))
      return tell({ type: 'skipped', name, reason: 'outside the window' });
    // The film may use it there, and an import would answer the very file that is removed below.
    if (isWithin(await realpath(project).catch(() => project), await realpath(file)))
      throw new Refusal('Your browser saves into the project itself. Choose another folder for downloads.');
    const { isSame, to } = await take(project, file);
    lastMoves.set(project, Date.now());
    const now = await unlessMissing(lstat(file));
    // Another one may have come under its name meanwhile.
    if (isSame && now && keyOf(name, now) === key)
      await rm(file).catch((failure: unknown) => noteError(failure, 'takenDownload'));
    tell({ type: 'moved', name, kind, to });
  }

  async function lookAtAll(folder: Folder): Promise<void> {
    const names = await readdir(folder).catch(() => undefined);
    if (!names && !isAway)
      tell({ type: 'skipped', name: basename(folder), reason: 'this folder cannot be read. Choose it again.' });
    isAway = !names;
    const before = sizes;
    sizes = new Map();
    for (const name of names ?? []) {
      if (watched && watched.folder !== folder) return;
      const kind = kindOfTrack(name);
      if (!kind) continue;
      await look(folder, name, kind, before.get(name)).catch((failure: unknown) =>
        tell({ type: 'skipped', name, reason: failure instanceof Error ? failure.message : String(failure) }),
      );
    }
  }

  function stop(): void {
    clearInterval(timer);
    timer = watched = undefined;
  }

  return {
    /** In place of what was watched before. */
    begin(next: Watched): void {
      stop();
      watched = next;
      timer = setInterval(() => {
        scan ??= lookAtAll(next.folder).finally(() => (scan = undefined));
      }, everyMs).unref();
    },
    /** Answers when what is on its way has arrived. */
    async stop(): Promise<void> {
      stop();
      await scan;
    },
    now: (): Readonly<Watched> | undefined => watched,
  };
}

const keyOf = (name: string, { birthtimeMs, mtimeMs, size }: Stats) => [size, birthtimeMs, mtimeMs, name].join(' ');
