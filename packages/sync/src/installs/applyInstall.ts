import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { cloneFile } from '@vantora/system/files/cloneCopy.ts';
import { removeInside, replaceUnder } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { open, realpath, rename, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { markOf } from '../capture/currentEntry.ts';
import type { HashMemo } from '../capture/hashMemo.ts';
import { LinkedFolderError, refuseLinkedFolders } from './linkedFolder.ts';
import { type PlannedRemoval, type PlannedWrite, sameEntry } from './planInstall.ts';

export interface Install {
  projectPath: Folder;
  /** Holds each content under its digest. */
  staging: Folder;
  removes: PlannedRemoval[];
  writes: PlannedWrite[];
}

/** Somebody has changed the file since the plan was made. */
class Edited extends Error {}

/**
 * Carries a plan out. A file that has been edited since stays as it is, also when that happens while its new content is
 * being copied. Answers those; carried out again after a crash, it goes on where it was.
 */
export async function applyInstall({ removes, staging, writes, ...install }: Install, memo: HashMemo, put = place) {
  const project = await realpath(install.projectPath);
  const paths = [...removes, ...writes].map(({ path }) => path);
  await refuseLinkedFolders(project, paths);
  const found = await memo.ask('entries', project, { paths });
  const now = new Map(paths.map((path, at) => [path, found[at]!]));
  const usesLeft = new Map<string, number>();
  for (const { sha256 } of writes) usesLeft.set(sha256, (usesLeft.get(sha256) ?? 0) + 1);

  const skipped: ProjectPath[] = [];
  const installed = new Map<ProjectPath, { path: ProjectPath; sha256: string; mark: string }>();
  async function step(
    { path, before }: PlannedRemoval,
    next: PlannedWrite | null,
    work: (check: Check) => Promise<unknown>,
  ) {
    const { entry, mark } = now.get(path)!;
    if (sameEntry(entry, next)) return;
    try {
      if (!sameEntry(entry, before)) throw new Edited();
      await work(async () => {
        if ((await markOf(join(project, path))) !== mark) throw new Edited();
      });
    } catch (failure) {
      if (failure instanceof Refusal) throw new LinkedFolderError(path, failure);
      if (!(failure instanceof Edited) && codeOf(failure) !== 'EEXIST') throw failure;
      skipped.push(path);
    }
  }

  for (const removal of removes)
    await step(removal, null, async (check) => {
      await check();
      await removeInside(project, removal.path);
      await removeEmptied(project, dirname(removal.path));
    });
  for (const write of writes) {
    const left = usesLeft.get(write.sha256)! - 1;
    usesLeft.set(write.sha256, left);
    const { path, sha256 } = write;
    const fill = async (temporary: string) => {
      await put(join(staging, sha256), temporary, left === 0);
      installed.set(path, { path, sha256, mark: await markOf(temporary) });
    };
    await step(write, write, (check) => replaceUnder(project, path, fill, { check, exclusive: write.before === null }));
  }
  await memo.ask('learn', project, { files: [...installed.values()] });
  return { skipped };
}

type Check = () => Promise<void>;

/**
 * A content that no other file needs moves: on most disks a copy takes its time, and its space once more. It is on the disk
 * for good before, so that a power cut finds it in one of the two places.
 */
export async function place(blob: string, temporary: string, isLast: boolean): Promise<void> {
  if (!isLast) return cloneFile(blob, temporary);
  const file = await open(blob, 'r+');
  await file.sync().finally(() => file.close());
  await rename(blob, temporary).catch((failure: unknown) => {
    if (codeOf(failure) !== 'EXDEV') throw failure;
    return cloneFile(blob, temporary);
  });
}

/** On a disk that takes "Assets" for "assets" the old folder would give the new one its name. */
async function removeEmptied(project: Folder, folder: ProjectPath): Promise<void> {
  for (let at = folder; at !== '.'; at = dirname(at)) {
    const isGone = await rmdir(join(project, at)).then(
      () => true,
      () => false,
    );
    if (!isGone) return;
  }
}
