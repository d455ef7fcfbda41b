import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf, retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteHomeQueue } from '@vantora/system/reports/noteHomeQueue.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { lstat, rename } from 'node:fs/promises';
import { dirname } from 'node:path';

import { folderIdentity } from './findMovedFolder.ts';
import { holdProjects } from './projectHolds.ts';

/**
 * Whoever keeps files of a project open, or knows it by its folder. It lets go of the folder, and is told afterwards
 * where the project lies: elsewhere, where it was when the move failed, or nowhere (`undefined`) when it was thrown away.
 */
export type MoveParticipant = (from: string) => Promise<(at: string | undefined) => unknown>;

const replanned = "Couldn't rename this project. Try again.";

export function createFolderMoves() {
  const participants: MoveParticipant[] = [];

  /** Runs what moves a folder while nobody holds on to it. `work` says where the folder lies after each step. */
  async function whileFree(
    from: string,
    work: (lies: (at: string | undefined) => void) => Promise<void>,
  ): Promise<void> {
    const resumes: ((at: string | undefined) => unknown)[] = [];
    let at: string | undefined = from;
    try {
      for (const leave of participants) resumes.push(await leave(from));
      await work((now) => void (at = now));
    } finally {
      for (const resume of resumes.reverse()) {
        await Promise.resolve(at)
          .then(resume)
          .catch((failure: unknown) => noteError(failure, 'folderMove'));
      }
    }
  }

  return {
    /** In the order of their joining; the way back is the other way round. */
    join: (participant: MoveParticipant) => void participants.push(participant),
    whileFree,

    /**
     * Moves a project's folder on its drive. `record` notes the new place; when it fails, the folder goes back and
     * nothing has changed.
     */
    async move(from: string, to: string, record: () => Promise<void>): Promise<void> {
      await holdProjects([from, to], 'renamed', () =>
        withFileLock(
          dirname(to),
          async () => {
            const identity = await folderIdentity(from);
            // On disks that ignore case, a name that changes only its case is there already: it is the folder itself.
            const isSame = pathKey(from) === pathKey(to);
            if (identity === undefined || (!isSame && (await unlessMissing(lstat(to))))) throw new Refusal(replanned);
            await whileFree(from, async (lies) => {
              await retryWhileBusy(() => rename(from, to)).catch((failure) => {
                throw ['EEXIST', 'ENOTEMPTY'].includes(codeOf(failure) ?? '') ? new Refusal(replanned) : failure;
              });
              lies(to);
              try {
                await record();
              } catch (failure) {
                await rename(to, from);
                lies(from);
                throw failure;
              }
            });
          },
          { kind: 'relocate', onWait: noteHomeQueue },
        ),
      );
    },
  };
}

export type FolderMoves = ReturnType<typeof createFolderMoves>;
