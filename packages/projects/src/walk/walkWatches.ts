import { isWithin } from '@vantora/system/files/unreadable.ts';
import { watch } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { prunedName } from '../unsearchedFolders.ts';
import type { WalkPlan } from './walkMessages.ts';
import { kidsOf } from './walkPlan.ts';

/** What has changed since the walk before. */
export interface Changes {
  /** Folders whose entries may be other ones. */
  dirty: Set<string>;
  /** Folders that may be other ones altogether, with all below them. */
  moved: Set<string>;
}

/** Watches a folder with all below it. Answers the stop. */
export type WatchTree = (
  folder: string,
  hear: (type: string, name: string | null) => void,
  onError: () => void,
) => () => void;

const burst = { events: 10_000, withinMs: 5000 };
const mostChanges = 50_000;

const watchTree: WatchTree = (folder, hear, onError) => {
  const watcher = watch(folder, { recursive: true, persistent: false }, hear).on('error', onError);
  return () => watcher.close();
};

/** The folders right below the roots: a watch of the home folder itself would hear every program's own files. */
export async function watchRootsOf(plan: WalkPlan): Promise<string[]> {
  if (!plan.watch) return [];
  const tops = plan.roots.filter((root) => !plan.roots.some((other) => other !== root && isWithin(other, root)));
  const kids = tops.map(async (top) => {
    const entries = await readdir(top, { withFileTypes: true }).catch(() => []);
    return kidsOf(top, entries, plan).map((name) => join(top, name));
  });
  return (await Promise.all(kids)).flat().sort();
}

/** Hears what changes between two walks, for as long as it can be sure to hear all of it. */
export function watchHomeFolders(
  plan: WalkPlan,
  folders: readonly string[],
  isKnown: (folder: string) => boolean,
  { start = watchTree, now = Date.now } = {},
) {
  const skipped = plan.skip.filter((path) => !plan.roots.includes(path));
  const stops: (() => void)[] = [];
  let changes: Changes = { dirty: new Set(), moved: new Set() };
  let trusted = plan.watch;
  let window = { since: now(), events: 0 };

  function loseTrust() {
    trusted = false;
    changes = { dirty: new Set(), moved: new Set() };
  }

  function stop() {
    for (const end of stops.splice(0)) end();
    loseTrust();
  }

  function hear(folder: string, type: string, name: string | null) {
    if (now() - window.since > burst.withinMs) window = { since: now(), events: 0 };
    if (++window.events > burst.events) return stop();
    if (!name) return loseTrust();
    const path = join(folder, name);
    const isLeftOut = name.split(/[/\\]/).some((part) => prunedName(part, plan.pruned));
    if (!trusted || isLeftOut || skipped.some((other) => isWithin(other, path))) return;
    changes.dirty.add(dirname(path));
    if (isKnown(path)) changes[type === 'rename' ? 'moved' : 'dirty'].add(path);
    if (changes.dirty.size + changes.moved.size > mostChanges) loseTrust();
  }

  try {
    for (const folder of folders) stops.push(start(folder, (type, name) => hear(folder, type, name), loseTrust));
  } catch {
    stop();
  }

  return {
    get trusted() {
      return trusted;
    },
    /** What is heard from now on belongs to the next walk. */
    take(): Changes {
      const taken = changes;
      changes = { dirty: new Set(), moved: new Set() };
      return taken;
    },
    stop,
  };
}
