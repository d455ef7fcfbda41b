import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf, heldByAnotherProgram, retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { projectNameKey } from '@vantora/system/paths/pathKey.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { lstat, mkdir, readdir, rename } from 'node:fs/promises';
import { join } from 'node:path';

import { freeName, takenBy } from './projectNames.ts';
import { makeStaging, notePlacing, removeStaging } from './staging.ts';

export interface ProjectPlacement<Built, Stamped> {
  /** The folder that receives the project. */
  root: string;
  name: string;
  /** A taken name gets a number instead of a refusal. */
  pickFreeName?: boolean;
  /** Names that count as taken though no folder in `root` has them. */
  namesInHome?: () => Promise<string[]>;
  /** Makes the project in the folder that it is given. */
  build: (folder: string, name: string) => Promise<Built>;
  /** Writes the manifest; called again when the name had to change. */
  stamp: (folder: string, name: string, built: Built) => Promise<Stamped>;
  /** Puts the project into the person's list. */
  list: (path: string, name: string) => Promise<void>;
}

/** Names that a project is being made for, by folder: the next one must not choose them. */
const reserved = new Map<string, Set<string>>();

/** Builds a project out of sight and then puts it in place, whole, under a name that nothing has. */
export async function placeProject<Built, Stamped>({
  root,
  name: wanted,
  pickFreeName = false,
  namesInHome = () => Promise.resolve([]),
  build,
  stamp,
  list,
}: ProjectPlacement<Built, Stamped>): Promise<{ name: string; path: string; stamped: Stamped }> {
  const staging = await makeStaging(root);
  const names = reserved.get(root) ?? new Set();
  reserved.set(root, names);
  let name = '';
  const reserve = async () => {
    names.delete(projectNameKey(name));
    const [inHome, inRoot] = await Promise.all([namesInHome(), unlessMissing(readdir(root), [])]);
    const isInUse = takenBy([...inHome, ...inRoot]);
    const isTaken = (each: string) => isInUse(each) || names.has(projectNameKey(each));
    if (!pickFreeName && isTaken(wanted)) throw new Refusal(`“${wanted}” is taken. Choose another name.`);
    name = freeName(wanted, isTaken);
    names.add(projectNameKey(name)); // no await since the check
  };
  try {
    await reserve();
    const folder = join(staging, 'project');
    await mkdir(folder);
    const built = await build(folder, name);
    for (;;) {
      const stamped = await stamp(folder, name, built);
      const path = join(root, name);
      await notePlacing(staging, path);
      if (await installStaged(folder, path)) {
        await list(path, name).catch(async (failure: unknown) => {
          await retryWhileBusy(() => rename(path, folder)); // no project that no list knows
          throw failure;
        });
        return { name, path, stamped };
      }
      await reserve(); // another program was faster
    }
  } finally {
    names.delete(projectNameKey(name));
    await removeStaging(staging);
  }
}

/** False when something is at the destination already; that is never replaced. */
async function installStaged(from: string, to: string): Promise<boolean> {
  // A rename would replace an empty folder without a word.
  if (await unlessMissing(lstat(to))) return false;
  try {
    await retryWhileBusy(() => rename(from, to));
    return true;
  } catch (failure) {
    if (['EEXIST', 'ENOTEMPTY'].includes(codeOf(failure) ?? '')) return false;
    if (process.platform === 'win32' && (await unlessMissing(lstat(to)))) return false;
    throw failure;
  }
}

/** A failure of the file system as a sentence about the project; any other passes as it is. */
export function folderRefusal(verb: 'create' | 'copy' | 'rename', failure: unknown): unknown {
  if (failure instanceof Refusal || codeOf(failure) === undefined) return failure;
  const refusal = new Refusal(`Could not ${verb} the project: ${diskReason(failure)}`, { cause: failure });
  const isHeld = process.platform === 'win32' && heldByAnotherProgram(failure);
  return markFailure(refusal, { stage: verb === 'create' ? 'place' : verb, ...(isHeld && { reason: 'folder-held' }) });
}

function diskReason(failure: unknown): string {
  const code = codeOf(failure) ?? '';
  if (code === 'EBUSY' || (process.platform === 'win32' && heldByAnotherProgram(failure))) {
    return 'another program holds the folder, often antivirus or a cloud-sync app. Try again in a moment.';
  }
  if (['EACCES', 'EPERM', 'EROFS'].includes(code)) return 'a folder it needs is read-only.';
  if (code === 'ENOSPC') return 'the disk is full. Free up space, then try again.';
  if (code === 'ENAMETOOLONG') return 'the name is too long for a folder; try a shorter one.';
  return failure instanceof Error ? failure.message : String(failure);
}
