import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { cloneFile } from '@vantora/system/files/cloneCopy.ts';
import { isTemporaryName } from '@vantora/system/files/writeWhole.ts';
import { link, lstat, mkdir, readdir, readlink, realpath, symlink, utimes } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';

export interface CopyOptions {
  skipHidden?: boolean;
  /** Copies links, or what they name; without it a link refuses the copy. */
  keepLinks?: boolean;
  /** Folders whose files nobody changes in place: the copy has the same files, not second ones. */
  shares?: readonly ProjectPath[];
  signal?: AbortSignal;
}

/** Belongs to the place, not to the film. */
const skipped = new Set(['node_modules', '.git', '__MACOSX', '.DS_Store', 'Thumbs.db', 'desktop.ini']);
/** The app's records at the project's top: who needs them copies them by name. */
const skippedAtTop = new Set(['.vantora', 'renders']);

/** Copies a project's files. On disks that can, the copies share their blocks until one of them changes. */
export async function copyProjectFolder(from: string, to: string, options: CopyOptions = {}): Promise<void> {
  if (!(await lstat(from)).isDirectory()) throw new Refusal('The project source is not a real folder.');
  const source = await realpath(from);
  const copying = new Set<string>();

  const isShared = (path: string) =>
    options.shares?.some((folder) => `${relative(from, path).split(sep).join('/')}/`.startsWith(`${folder}/`));

  async function copyFolder(folder: string, target: string, atTop = false) {
    const truePath = await realpath(folder);
    copying.add(truePath);
    await mkdir(target, { recursive: true });
    for (const { name } of await readdir(folder, { withFileTypes: true })) {
      options.signal?.throwIfAborted();
      const isLeftOut = skipped.has(name) || isTemporaryName(name) || (atTop && skippedAtTop.has(name));
      if (isLeftOut || (options.skipHidden && name.startsWith('.'))) continue;
      await copyEntry(join(folder, name), join(target, name), name);
    }
    copying.delete(truePath);
  }

  async function copyEntry(path: string, target: string, name: string) {
    const entry = await lstat(path);
    if (entry.isDirectory()) return copyFolder(path, target);
    if (entry.isFile()) {
      if (isShared(path) && (await linked(path, target))) return undefined;
      await cloneFile(path, target);
      return utimes(target, entry.atime, entry.mtime);
    }
    if (!entry.isSymbolicLink()) return;
    if (!options.keepLinks) throw new Refusal(`The project contains a symlink: ${name}.`);
    const named = await realpath(path).catch(() => undefined);
    const holdsCopied = named && [...copying].some((each) => each === named || each.startsWith(named + sep));
    if (named?.startsWith(source + sep) && !holdsCopied) return copyEntry(named, target, name);
    await symlink(await readlink(path), target);
  }

  await copyFolder(from, to, true);
}

/** Not every disk can give a file two names. */
const linked = (path: string, target: string) =>
  link(path, target).then(
    () => true,
    () => false,
  );
