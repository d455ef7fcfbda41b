/*
 * Proves that a folder is free by renaming it aside and back, and only then hands it to the
 * system's trash. A refusal becomes a `TrashFailed`; if its cause is the system, the holders are
 * ended and, where any ended, the check and the trash are tried again. A note covers the time the
 * folder lies under its other name, so an interruption can be undone later. Whatever failure is
 * left is thrown, with the holder named in it where one is known.
 */
import { codeOf, retryWhileBusy } from '@vantora/system/files/retryWhileBusy.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { randomUUID } from 'node:crypto';
import { lstat, rename } from 'node:fs/promises';
import { basename } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import type { MoveNotes } from '../moving/moveNotes.ts';
import type { FolderHolders } from './folderHolders.ts';
import { TrashFailed, tellHolder, trashFailure } from './trashFailure.ts';

export interface TrashParts {
  /** The system's own. */
  trash: (folder: string) => Promise<void>;
  notes: Pick<MoveNotes, 'note'>;
  endHolders: (folder: string) => Promise<FolderHolders | undefined>;
  /** The folder lies where the app keeps projects. */
  isOwn: boolean;
  platform?: string;
  move?: (from: string, to: string) => Promise<void>;
  wait?: (ms: number) => Promise<unknown>;
}

const triesAfterEnding = 3;
/**
 * With half a second between tries, a folder gets about 2.5 seconds to come free before it is left
 * aside.
 */
const triesBack = 6;

/** Throws a project's folder away whole or not at all. Answers how many programs had to be ended for it. */
export async function trashFolder(folder: string, parts: TrashParts): Promise<number> {
  const { trash, notes, endHolders, isOwn, platform = process.platform, wait = sleep } = parts;
  const { move = (from, to) => retryWhileBusy(() => rename(from, to)) } = parts;

  /** A trash that meets a file in use stops half way. A folder that can be renamed has none. */
  async function checkFree() {
    // `lstat` does not follow links, so a link or a plain file skips the check and goes straight
    // to the trash.
    const identity = (await lstat(folder)).isDirectory() ? await folderIdentity(folder) : undefined;
    if (identity === undefined) return;
    const aside = `${folder}.vna-delete-check-${randomUUID().slice(0, 8)}`;
    // Written before the rename: were the app to stop between the two, nothing else would tell
    // where the folder went.
    const strike = await notes.note({ kind: 'check', from: folder, to: aside, identity });
    await move(folder, aside).catch(async (failure: unknown) => {
      // Nothing was moved, so a note left standing would speak of a folder that is not there.
      await strike();
      throw await trashFailure(failure, folder, { platform, refusal: 'aborted', isOwn });
    });
    for (let turn = 1; ; turn++) {
      try {
        await move(aside, folder);
        return await strike();
      } catch (failure) {
        // On giving up the note is deliberately not struck, as the folder still lies aside.
        if (turn < triesBack) await wait(500);
        else throw notPutBack(folder, aside, failure);
      }
    }
  }

  async function attempt(): Promise<TrashFailed | undefined> {
    try {
      await checkFree();
      await trash(folder);
      return undefined;
    } catch (failure) {
      // The folder is gone, so looking for holders or advising to close programs would be
      // pointless. This goes straight out of `trashFolder`.
      if (codeOf(failure) === 'ENOENT') throw failure;
      if (failure instanceof TrashFailed) return failure;
      return trashFailure(failure, folder, { platform, refusal: 'failed', isOwn });
    }
  }

  const first = await attempt();
  if (!first) return 0;
  // The cause "other" means the folder could not be put back. It no longer lies at `folder`, so
  // neither holders nor another attempt would help.
  const holders = first.facts.cause === 'system' ? await endHolders(folder) : undefined;
  let last = first;
  for (let turn = 0; holders?.ended && turn < triesAfterEnding && last.facts.cause === 'system'; turn++) {
    await wait(1000);
    const failure = await attempt();
    if (!failure) return holders.ended;
    last = failure;
  }
  // A folder left aside keeps its own sentence, which tells the person how to rename it;
  // `tellHolder` would overwrite that.
  if (holders && last.facts.cause === 'system') tellHolder(last, holders);
  throw last;
}

function notPutBack(folder: string, aside: string, failure: unknown) {
  const sentence = `Couldn't put this project's folder back after checking it. It is now “${basename(aside)}”, beside where it was: rename it “${basename(folder)}” to open it again.`;
  return new TrashFailed(sentence, { cause: 'other', code: codeOf(failure), step: 'delete' }, failure);
}
