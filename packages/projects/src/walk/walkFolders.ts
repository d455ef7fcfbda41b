import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { type Dirent, type Stats, lstatSync, readdirSync } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises';

import type { WalkCache } from './walkCache.ts';
import type { Listing, WalkFinds, WalkPlan, WalkStats } from './walkMessages.ts';
import { kidsOf } from './walkPlan.ts';
import type { Changes } from './walkWatches.ts';

export interface WalkParts {
  cache?: WalkCache | undefined;
  /** Only where the watches have heard everything since the cache was last brought up to date. */
  changes?: Changes | undefined;
  onFind: (finds: WalkFinds) => void;
}

interface Visit {
  folder: string;
  /** The watches know of nothing that moved it. */
  isTrusted: boolean;
}

interface Disk {
  facts: (folder: string) => Stats | Promise<Stats>;
  entries: (folder: string) => Dirent[] | Promise<Dirent[]>;
  inTime: <Result>(look: () => Promise<Result>, limitMs: number) => Promise<Result>;
}

/**
 * Elsewhere a folder of the home's own disk can belong to a cloud, and hang. On Linux that would be a mount, which is never
 * entered; and asking without a thread costs a fraction.
 */
const disk: Disk =
  process.platform === 'linux'
    ? {
        facts: (folder) => lstatSync(folder),
        entries: (folder) => readdirSync(folder, { withFileTypes: true }),
        inTime: (look) => look(),
      }
    : {
        facts: (folder) => lstat(folder),
        entries: (folder) => readdir(folder, { withFileTypes: true }),
        inTime: (look, limitMs) => answerFrom('folder', look, limitMs),
      };

const atOnce = 32;
/** Some disks keep times to two seconds: a folder that changed so lately may change again under the same time. */
const coarsestTimeMs = 2000;

/** Looks for projects level by level, so that those near the top come first and a spent budget costs the deepest. */
export async function walkFolders(plan: WalkPlan, { cache, changes, onFind }: WalkParts): Promise<WalkStats> {
  const pacer = createPacer(plan.cpu);
  const counts = { visited: 0, listed: 0, truncated: false };

  async function look({ folder, isTrusted }: Visit): Promise<Listing | undefined> {
    const kept = cache?.read(folder);
    if (kept && isTrusted && !changes?.dirty.has(folder) && !plan.roots.includes(folder)) return kept;
    const facts = await disk.facts(folder);
    if (!facts.isDirectory() || facts.dev !== plan.dev) return undefined;
    if (kept && String(kept.stamps) === String([facts.mtimeMs, facts.ino, facts.nlink])) return kept;
    const listing = await list(folder, facts, plan);
    counts.listed++;
    cache?.append(folder, listing);
    return listing;
  }

  async function visit(at: Visit, next: Visit[]) {
    counts.visited++;
    const listing = await disk
      .inTime(() => look(at), plan.stallMs)
      .catch((failure: Error) => {
        counts.truncated ||= failure.name === 'NotAnswering';
        return undefined; // gone, or not the person's to read
      });
    if (listing?.listed) {
      const { kind, names } = listing.listed;
      onFind({ projects: [], remotion: [], [kind]: [{ sourcePath: at.folder, names }] });
    }
    for (const name of listing?.kids ?? []) {
      const folder = join(at.folder, name);
      if (!plan.roots.includes(folder)) next.push({ folder, isTrusted: at.isTrusted && !changes?.moved.has(folder) });
    }
  }

  let level: Visit[] = plan.roots.map((folder) => ({ folder, isTrusted: changes !== undefined }));
  while (level.length) {
    const [waiting, next]: [Visit[], Visit[]] = [level, []];
    const work = async () => {
      for (let at = waiting.pop(); at; at = waiting.pop()) {
        if (pacer.wallMs() >= plan.budgetMs) return void (counts.truncated = true);
        await visit(at, next);
        await pacer.pace();
      }
    };
    await Promise.all(Array.from({ length: atOnce }, work));
    level = next;
  }
  return { ...pacer.spent(), ...counts, how: changes ? 'remembered' : 'listed' };
}

async function list(folder: string, facts: Stats, plan: WalkPlan): Promise<Listing> {
  const isSettled = Date.now() - facts.mtimeMs > coarsestTimeMs;
  const stamps: Listing['stamps'] = [isSettled ? facts.mtimeMs : 0, facts.ino, facts.nlink];
  const entries = await disk.entries(folder);
  const among = (wanted: string[]) => wanted.filter((name) => entries.some((entry) => entry.name === name));
  const [markers, sources] = [among(plan.markers), among(['package.json', 'src'])];
  if (markers.length && among([FILM_PAGE]).length && !plan.roots.includes(folder)) {
    return { kids: [], stamps, listed: { kind: 'projects', names: [FILM_PAGE, ...markers] } };
  }
  if (among([plan.films]).length) return { kids: [], stamps };
  const mayBeRemotion = plan.remotion && sources.length === 2;
  const kids = kidsOf(folder, entries, plan);
  return { kids, stamps, ...(mayBeRemotion && { listed: { kind: 'remotion', names: sources } }) };
}

/** Keeps the processor time at `share` of the time that has passed. */
function createPacer(share: number) {
  const [began, used] = [performance.now(), process.cpuUsage()];
  let calls = 0;
  let resting: Promise<void> | undefined;
  const cpuMs = () => {
    const { user, system } = process.cpuUsage(used);
    return (user + system) / 1000;
  };
  const wallMs = () => performance.now() - began;
  return {
    wallMs,
    spent: () => ({ wallMs: Math.round(wallMs()), cpuMs: Math.round(cpuMs()) }),
    /** All who walk side by side rest together. */
    pace(): Promise<void> | undefined {
      if (resting || ++calls % 64) return resting;
      const owedMs = share > 0 ? cpuMs() / share - wallMs() : 0;
      // Where no rest is due, the walk still lets the app's other work have a turn.
      return (resting = (owedMs > 10 ? wait(owedMs) : nextTurn()).then(() => (resting = undefined)));
    },
  };
}
