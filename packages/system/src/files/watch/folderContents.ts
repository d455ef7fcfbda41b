import { type Stats, lstatSync, readdirSync } from 'node:fs';
import { join, posix } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';

import { type ContentKey, isUnchanged, keyOfFacts, readContentKey, readingOrder } from './contentKeys.ts';
import type { FileChange } from './watchMessages.ts';
import { below } from './watchTree.ts';

interface ContentRules {
  counts: (name: string) => boolean;
  keepsText: (path: string) => boolean;
}

/** Nothing for what is not there, or cannot be looked at. */
export function factsOf(path: string): Stats | undefined {
  try {
    return lstatSync(path, { throwIfNoEntry: false });
  } catch {
    return undefined;
  }
}

/** What the files below a folder hold, as last seen. It is listed at once, without waiting: this runs in a thread. */
export function listContents(root: string, { counts, keepsText }: ContentRules) {
  const keys = new Map(filesIn(''));
  /** Known by their stamps alone, and not heard of since. */
  const unread = new Set(keys.keys());
  const readKey = (path: string) => readContentKey(join(root, path), keepsText(path));

  function* filesIn(folder: string): Generator<[string, ContentKey]> {
    for (const name of namesIn(join(root, folder)).filter(counts)) {
      const path = below(folder, name);
      const facts = factsOf(join(root, path));
      if (facts?.isDirectory()) yield* filesIn(path);
      else if (facts) yield [path, keyOfFacts(facts)];
    }
  }

  async function learn(path: string) {
    const key = unread.has(path) ? await readKey(path) : undefined;
    // What has been written meanwhile is a change, not how the file began; its event is heard first.
    await nextTurn();
    if (unread.delete(path) && key && key.stamp === keys.get(path)?.stamp) keys.set(path, key);
  }

  /** A folder that came or went stands for all in it; of those files only such count whose stamps differ. */
  function filesMeant(heard: ReadonlyMap<string, number>): Map<string, number> {
    const present = new Map<string, ContentKey>();
    const timeAbove = (path: string): number | undefined => {
      if (!path) return undefined;
      const folder = path.includes('/') ? posix.dirname(path) : '';
      return heard.get(folder) ?? timeAbove(folder);
    };
    for (const path of heard.keys()) {
      const isTopFolder = timeAbove(path) === undefined && (!path || factsOf(join(root, path))?.isDirectory());
      if (isTopFolder) for (const [file, key] of filesIn(path)) present.set(file, key);
    }
    const meant = new Map([...heard].filter(([path]) => path));
    for (const path of new Set([...keys.keys(), ...present.keys()])) {
      const at = meant.has(path) ? undefined : timeAbove(path);
      if (at !== undefined && keys.get(path)?.stamp !== present.get(path)?.stamp) meant.set(path, at);
    }
    return meant;
  }

  return {
    /** Settles when the sources are read; the other small files follow one by one. */
    async read(isWanted: () => boolean): Promise<void> {
      const { first, later } = readingOrder(keys);
      await inGroups(first, learn);
      void (async () => {
        for (const path of later) if (isWanted()) await learn(path);
      })();
    },
    touched: (path: string) => void unread.delete(path),

    /** `heard`: paths with the time of their last event. `same` marks a file that was written with what it held. */
    async compare(heard: ReadonlyMap<string, number>): Promise<FileChange[]> {
      const changes: FileChange[] = [];
      const [vanished, arrived] = [new Map<string, ContentKey>(), new Map<FileChange, ContentKey>()];
      await inGroups([...filesMeant(heard)], async ([path, at]) => {
        unread.delete(path);
        const [before, after] = [keys.get(path), await readKey(path)];
        if (!before && !after) return;
        if (after) keys.set(path, after);
        else keys.delete(path);
        const change: FileChange = { path, at, gone: !after, ...(isUnchanged(before, after) && { same: true }) };
        const [was, is] = [before ? before.text : '', after ? after.text : ''];
        if (keepsText(path) && was !== undefined && is !== undefined) change.text = { before: was, after: is };
        changes.push(change);
        if (!after) vanished.set(path, before!);
        else if (!before) arrived.set(change, after);
      });
      noteMoves(vanished, arrived);
      return changes.sort((one, other) => (one.path < other.path ? -1 : 1));
    },
  };
}

/** The very file counts before another with its content. */
function noteMoves(vanished: Map<string, ContentKey>, arrived: Map<FileChange, ContentKey>) {
  for (const field of ['stamp', 'hash'] as const) {
    const paths = new Map([...vanished].map(([path, key]) => [key[field], path]));
    for (const [change, key] of arrived) {
      const from = change.movedFrom === undefined && key[field] !== undefined ? paths.get(key[field]) : undefined;
      if (from !== undefined && vanished.delete(from)) change.movedFrom = from;
    }
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return []; // gone meanwhile, or not the person's to read
  }
}

/** A checkout changes thousands of files at once: they are not all opened at once. */
async function inGroups<Item>(items: readonly Item[], work: (item: Item) => Promise<void>) {
  for (let at = 0; at < items.length; at += 16) await Promise.all(items.slice(at, at + 16).map(work));
}
