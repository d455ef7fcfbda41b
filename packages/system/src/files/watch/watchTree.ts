import { type FSWatcher, lstatSync, readdirSync, watch } from 'node:fs';
import { join, sep } from 'node:path';

import { codeOf } from '../retryWhileBusy.ts';

export interface TreeHearer {
  /** `path` counts from the root, with `/`; it is empty where the system does not say what has changed. */
  event: (kind: 'rename' | 'change', path: string) => void;
  trouble: (failure: unknown) => void;
  /** Whether a file or folder of this name counts. */
  counts: (name: string) => boolean;
}

/**
 * Watches a folder with all below it; throws when the folder itself cannot be watched. Answers the stop. A folder that
 * appears is told once it is watched: whoever lists it then misses nothing of what it holds.
 */
export function watchTree(root: string, hearer: TreeHearer): () => void {
  if (process.platform === 'linux') return watchEachFolder(root, hearer);
  const watcher = watch(root, { recursive: true }, (kind, name) => {
    // Without a name too much has changed at once: all of it is to be looked at.
    if (name === null) return hearer.event('rename', '');
    const names = name.split(sep);
    if (names.every(hearer.counts)) hearer.event(kind, names.join('/'));
  }).on('error', hearer.trouble);
  return () => watcher.close();
}

export const below = (folder: string, name: string) => (folder ? `${folder}/${name}` : name);

/** It went away between two looks, which is told by itself. */
export const isGone = (failure: unknown) => codeOf(failure) === 'ENOENT' || codeOf(failure) === 'ENOTDIR';

/** Linux watches one folder at a time. */
function watchEachFolder(root: string, { event, trouble, counts }: TreeHearer): () => void {
  const watchers = new Map<string, FSWatcher>();

  function add(folder: string) {
    const path = join(root, folder);
    if (!watchers.has(folder)) {
      const watcher = watch(path, (kind, name) => hear(folder, kind, name)).on('error', (failure) => {
        remove(folder);
        trouble(failure);
      });
      watchers.set(folder, watcher);
    }
    for (const entry of readdirSync(path, { withFileTypes: true }))
      if (entry.isDirectory() && counts(entry.name)) addIfFolder(below(folder, entry.name));
  }

  function addIfFolder(path: string) {
    try {
      if (!path || lstatSync(join(root, path)).isDirectory()) add(path);
    } catch (failure) {
      if (!isGone(failure)) trouble(failure);
    }
  }

  function remove(folder: string) {
    if (!watchers.has(folder)) return;
    for (const [path, watcher] of watchers) {
      if (folder && path !== folder && !path.startsWith(`${folder}/`)) continue;
      watcher.close();
      watchers.delete(path);
    }
  }

  function hear(folder: string, kind: 'rename' | 'change', name: string | null) {
    if (name !== null && !counts(name)) return;
    const path = name === null ? folder : below(folder, name);
    // A watch stays with its folder, wherever that is moved; another one may have this name now.
    if (name !== null && kind === 'rename') remove(path);
    if (name === null || kind === 'rename') addIfFolder(path);
    event(name === null ? 'rename' : kind, path);
  }

  try {
    add('');
  } catch (failure) {
    remove('');
    throw failure;
  }
  return () => remove('');
}
