import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf, retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { randomUUID } from 'node:crypto';
import { lstat, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { inHomeTurn } from '../list/homeTurn.ts';
import { copyVerified, flush, treeStamp } from './copyVerified.ts';
import type { MoveNotes } from './moveNotes.ts';
import { holdProjects } from '../projectHolds.ts';
import { makeStaging, removeStaging } from '../staging.ts';

/**
 * Whoever keeps files of a project open, or knows it by its folder. It lets go of the folder, and is told afterwards
 * where the project lies: elsewhere, where it was when the move failed, or nowhere (`undefined`) when it was thrown away.
 */
export type MoveParticipant = (from: string) => Promise<(at: string | undefined) => unknown>;

export interface FolderMoveParts {
  /** They let go in this order; the way back is the other way round. */
  participants?: () => readonly MoveParticipant[];
  notes: Pick<MoveNotes, 'note'>;
  /** Gives a project's copy on another drive what the app keeps of it elsewhere: its history. */
  copyRecords?: (source: string, copy: string) => Promise<void>;
  onOneDrive?: (one: string, other: string) => Promise<boolean>;
}

export interface MoveOptions {
  /** The word of the refusal that others get meanwhile. */
  what?: 'renamed' | 'moved';
  /** Throws when the move may not take place. Asked once the project is held, and again right before it moves. */
  check?: () => void | Promise<void>;
}

export async function onOneDrive(one: string, other: string): Promise<boolean> {
  return (await stat(one)).dev === (await stat(other)).dev;
}

export function createFolderMoves({
  participants = () => [],
  notes,
  copyRecords,
  onOneDrive: isNear = onOneDrive,
}: FolderMoveParts) {
  /** Runs what moves a folder while nobody holds on to it. `work` says where the folder lies after each step. */
  async function whileFree<Result>(
    from: string,
    work: (lies: (at: string | undefined) => void) => Promise<Result>,
  ): Promise<Result> {
    const resumes: ((at: string | undefined) => unknown)[] = [];
    let at: string | undefined = from;
    try {
      for (const leave of participants()) resumes.push(await leave(from));
      return await work((now) => void (at = now));
    } finally {
      for (const resume of resumes.reverse()) {
        await Promise.resolve(at)
          .then(resume)
          .catch((failure: unknown) => noteError(failure, 'folderMove'));
      }
    }
  }

  /**
   * Moves a project's folder, also to another drive. `record` notes the new place; when it fails, the folder goes back and
   * nothing has changed. `leftover` is the old folder, where it could not be removed after a copy.
   */
  async function move(from: string, to: string, record: () => Promise<void>, options: MoveOptions = {}) {
    const { what = 'renamed', check } = options;
    const taken = () => new Refusal(`Couldn't ${what === 'renamed' ? 'rename' : 'move'} this project. Try again.`);

    async function assertFree(folder: string, identity: string | undefined) {
      await check?.();
      // On disks that ignore case, a name that changes only its case is there already: it is the folder itself.
      const isTaken = pathKey(from) !== pathKey(to) && (await unlessMissing(lstat(to)));
      if (isTaken || identity === undefined || (await folderIdentity(folder)) !== identity) throw taken();
    }

    const install = (folder: string, identity: string | undefined, lies: (at: string) => void) =>
      inHomeTurn('relocate', async () => {
        await assertFree(folder, identity);
        const strike = await notes.note({ kind: 'move', from, to, identity: identity! });
        try {
          await retryWhileBusy(() => rename(folder, to));
        } catch (failure) {
          await strike();
          throw ['EEXIST', 'ENOTEMPTY'].includes(codeOf(failure) ?? '') ? taken() : failure;
        }
        lies(to);
        try {
          await record();
        } catch (failure) {
          // A folder that cannot go back keeps its note, and the next launch finds it.
          await retryWhileBusy(() => rename(to, folder));
          lies(from);
          await strike();
          throw failure;
        }
        await strike();
      });

    /** Answers what is left of the source. */
    async function carry(identity: string, lies: (at: string) => void) {
      const staging = await makeStaging(dirname(to));
      const [copy, hidden] = [
        join(staging, 'project'),
        join(dirname(from), `.vantora-moved-${randomUUID().slice(0, 8)}`),
      ];
      try {
        const stamp = await treeStamp(from);
        await copyVerified(from, copy);
        await copyRecords?.(from, copy);
        const copied = { path: to, identity: (await folderIdentity(copy)) ?? '', stamp };
        const strike = await notes.note({ kind: 'remove', from, to: hidden, identity, copy: copied });
        await install(copy, copied.identity, lies).catch(async (failure: unknown) => {
          await strike();
          throw failure;
        });
        const left = await removeSource(from, to, hidden, stamp);
        if (left !== hidden) await strike();
        return left;
      } finally {
        await removeStaging(staging);
      }
    }

    return holdProjects([from, to], what, async (): Promise<{ leftover?: string }> => {
      const identity = await folderIdentity(from);
      await assertFree(from, identity);
      const mustCopy = !(await isNear(dirname(from), dirname(to)));
      const leftover = await whileFree(from, async (lies) => {
        if (mustCopy) return carry(identity!, lies);
        return install(from, identity, lies).then(
          () => undefined,
          (failure: unknown) => {
            // One disk can hang in at two places.
            if (codeOf(failure) !== 'EXDEV') throw failure;
            return carry(identity!, lies);
          },
        );
      });
      return leftover === undefined ? {} : { leftover };
    });
  }

  return { whileFree, move };
}

/** Answers what is left of it. Hidden first: half a project must never stand under its name. */
async function removeSource(from: string, to: string, hidden: string, stamp: string): Promise<string | undefined> {
  let left = from;
  try {
    if ((await treeStamp(from)) !== stamp) return from; // another program has written there after all
    // After a power cut the copy could lie in its staging folder again, and be swept with it.
    await flush(dirname(to));
    await retryWhileBusy(() => rename(from, hidden));
    left = hidden;
    await rm(hidden, { recursive: true, maxRetries: 3 });
    return undefined;
  } catch (failure) {
    noteError(failure, 'folderMove');
    return left;
  }
}

export type FolderMoves = ReturnType<typeof createFolderMoves>;
