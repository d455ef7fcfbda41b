/*
 * Merges three sources into one answer: the last walk that ended, the finds of a walk under way,
 * and the system's index. A search starts a walk in the background and returns what is known so
 * far; later answers go out through `onFound`, one after the other. Before anything is offered,
 * its folder is looked at again and the import plan is asked whether it would be refused. An ended
 * walk is written to the data folder, where the next launch reads it before its first answer.
 */
import type { FoundProjects } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { PERSONAL_FOLDERS } from '@vantora/system/files/unreadable.ts';
import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';

import { namesIn } from '../projectFolder.ts';
import { type FoundProject, isRemotionProject } from '../importing/scanSource.ts';
import { inHomeTurn } from '../list/homeTurn.ts';
import { type PlannedProject, importRefusal } from '../importing/importPlan.ts';
import type { HomeWalker } from '../walk/homeWalker.ts';
import type { Candidate, WalkFinds, WalkRequest } from '../walk/walkMessages.ts';
import { type Found, type Walked, readKeptWalk } from './keptWalk.ts';
import { createPersonalFolders } from './personalFolders.ts';
import { type SearchPlaces, foundProjectsOf, walkRequest, whereFound } from './searchPlaces.ts';

export interface SearchParts {
  places: () => Promise<SearchPlaces>;
  walker: HomeWalker;
  /** What the system's own index knows; null where there is none. */
  index: (home: string) => Promise<Candidate[] | null>;
  /** What an import would make of these. */
  plan: (projects: FoundProject[]) => Promise<PlannedProject[]>;
  /** Each answer while a walk runs, and the one at its end. */
  onFound: (answer: FoundProjects) => void;
  mountLister?: string | undefined;
  budgetMs?: number;
}

interface Running {
  found: Found;
  /** What must be known before the walk is recorded. */
  checks: Promise<unknown>[];
  stop: AbortController;
  telling?: NodeJS.Timeout | undefined;
  /**
   * Zero at the start, so the first finds are told without a wait.
   */
  toldAt: number;
}

const freshMs = 60 * 60_000;
const tellEveryMs = 500;

/** Finds the projects in the person's home folder that are not in Home. What a walk found outlives the launch. */
export function createProjectSearch({ budgetMs = 10 * 60_000, mountLister, ...parts }: SearchParts) {
  const { places, walker, index, plan, onFound } = parts;
  let restoring: Promise<void> | undefined;
  let walked: Walked | undefined;
  let running: Running | undefined;
  // The last list that the index gave; a later null or failure leaves it as it is.
  let indexed: Candidate[] = [];
  let isStopped = false;

  const keptFile = ({ dataFolder }: SearchPlaces) => join(dataFolder, 'found-projects.json');
  const personalOf = ({ dataFolder, platform }: SearchPlaces) =>
    createPersonalFolders(join(dataFolder, 'personal-folders.json'), platform);

  async function restore(at: SearchPlaces) {
    // The shared promise makes the file be read once, however many callers wait. The inner `??=`
    // keeps a walk that has ended in the meantime from being replaced by the older one on disk.
    await (restoring ??= readKeptWalk(keptFile(at), at.home).then((kept) => void (walked ??= kept)));
  }

  async function answer(): Promise<FoundProjects> {
    const at = await places();
    await restore(at);
    // Both are taken at one moment, so that `looking` and `partial` fit the lists even if the walk
    // ends during the awaits below.
    const [known, now] = [walked, running];
    const [candidates, remotion, answers] = await Promise.all([
      stillThere([...(known?.projects ?? []), ...(now?.found.projects ?? []), ...indexed]),
      stillThere([...(known?.remotion ?? []), ...(now?.found.remotion ?? [])]),
      personalOf(at).answers(),
    ]);
    const planned = await inHomeTurn('search', () => plan(foundProjectsOf(candidates, at)));
    return {
      projects: planned
        .filter((project) => importRefusal(project) === null)
        .map(({ sourcePath, name }) => ({ sourcePath, name, ...whereFound(sourcePath, at.home) })),
      remotion: remotion.map(({ sourcePath, name }) => ({
        sourcePath,
        name,
        shown: whereFound(sourcePath, at.home).shown,
      })),
      truncated: known?.truncated ?? false,
      unsearched: PERSONAL_FOLDERS.filter((name) => answers[name] === undefined),
      refused: PERSONAL_FOLDERS.filter((name) => answers[name] === false),
      looking: now !== undefined,
      partial: now !== undefined && known === undefined,
    };
  }

  /** In order: an answer of the walk must not come after the one that says it has ended. */
  let told = Promise.resolve();
  function tell() {
    // The catch also keeps the chain going: without it, one failed answer would silence those that
    // follow.
    told = told
      .then(async () => onFound(await answer()))
      .catch((failure: unknown) => noteError(failure, 'projectSearch'));
  }

  function hear(walk: Running, { projects, remotion }: WalkFinds) {
    walk.found.projects.push(...projects);
    const check = async ({ sourcePath, names }: Candidate) => {
      if (await isRemotionProject(sourcePath, names))
        walk.found.remotion.push({ sourcePath, name: basename(sourcePath) });
    };
    // These checks end later than this call, so `run` waits for them before it records the finds.
    walk.checks.push(...remotion.map(check));
    const tellNow = () => {
      [walk.telling, walk.toldAt] = [undefined, Date.now()];
      // A walk that was replaced or stopped has nothing more to tell.
      if (running === walk) tell();
    };
    // Finds that come while a timer is set share it. If the last telling was at 1000 ms, finds at
    // 1200 wait 300 ms, and finds at 1700 do not wait. The timer does not keep the process alive.
    walk.telling ??= setTimeout(tellNow, Math.max(0, walk.toldAt + tellEveryMs - Date.now())).unref();
  }

  async function run(walk: Running, request: WalkRequest, at: SearchPlaces, trigger: string) {
    const began = performance.now();
    const budget = timeLimit(budgetMs);
    const stats = await walker.walk(request, (finds) => hear(walk, finds), AbortSignal.any([walk.stop.signal, budget]));
    // Without stats, the budget's own signal shows whether time ran out or the walk ended for
    // another reason.
    const isSpent = stats ? stats.truncated : budget.aborted;
    const costMs = stats?.wallMs ?? Math.round(performance.now() - began);
    track('desktop_home_walk', {
      outcome: isSpent ? 'budget' : stats ? 'done' : 'stopped',
      trigger,
      walk_ms: Math.round(performance.now() - began),
      ...(stats && {
        how: stats.how,
        wall_ms: stats.wallMs,
        cpu_ms: stats.cpuMs,
        cpu_share_pct: Math.round((100 * stats.cpuMs) / Math.max(stats.wallMs, 1)),
        folders: stats.visited,
        listed: stats.listed,
      }),
    });
    // A check that fails costs only its own find, not the whole walk.
    await Promise.allSettled(walk.checks);
    clearTimeout(walk.telling);
    // A restart or a stop has taken this walk's place, so its finds must not overwrite `walked` or
    // the file.
    if (running !== walk) return;
    // A walk that used up its budget counts as complete but truncated: it is kept, and not
    // repeated within the hour. One that is not complete is never fresh, so the next search that
    // may walk begins again.
    const complete = stats !== undefined || isSpent;
    walked = { ...walk.found, complete, truncated: !stats || isSpent, at: Date.now(), costMs };
    // Cleared before `tell`, so that the last answer says the looking is over.
    running = undefined;
    if (complete) {
      const keeping = writeJson(keptFile(at), { home: at.home, ...walked });
      await keeping.catch((failure: unknown) => noteError(failure, 'keepWalk'));
    }
    tell();
  }

  /** `quick` never walks, `rewalk` does even though the last walk is fresh, `restart` also gives up a walk under way. */
  async function search({ quick = false, rewalk = false, restart = false } = {}): Promise<FoundProjects> {
    const at = await places();
    await restore(at);
    const asked = index(at.home).then(
      (list) => void (indexed = list ?? indexed),
      () => {},
    );
    // A walk that ended 59 minutes ago is fresh, one of 61 minutes is not. This holds for a walk
    // from an earlier launch too, since it was restored above.
    const isFresh = walked?.complete && !rewalk && Date.now() - walked.at < freshMs;
    if (!quick && (restart || !isFresh)) {
      const remotion = flagNow('desktop-remotion-convert') === true;
      const request = walkRequest(at, await personalOf(at).answers(), { budgetMs, remotion, mountLister });
      await mkdir(at.dataFolder, { recursive: true });
      if (restart) running?.stop.abort();
      // Looked at after the awaits, since a stop or another search may have come in between. No
      // await follows until `running` is set, so two searches at once cannot both start a walk.
      if (!isStopped && (restart || !running)) {
        const trigger = restart ? 'restart' : rewalk ? 'rewalk' : walked ? 'stale' : 'launch';
        const walk = { found: { projects: [], remotion: [] }, checks: [], stop: new AbortController(), toldAt: 0 };
        running = walk;
        // Not awaited: the search answers while the walk goes on. After a failure `running` is
        // cleared, or no later search could walk without a restart.
        run(walk, request, at, trigger).catch((failure: unknown) => {
          if (running === walk) running = undefined;
          noteError(failure, 'projectSearch');
        });
      }
    }
    // A walk begun just now cannot be recorded before the index has answered, so its last answer
    // holds those finds as well.
    running?.checks.push(asked);
    await asked;
    return answer();
  }

  return {
    search,
    /** What is known, without looking. */
    foundNow: answer,
    /** Asks the system for the personal folders, and walks anew with those that it allows. */
    async searchPersonal(): Promise<FoundProjects> {
      const at = await places();
      // The answers must be written first, because the new walk takes its roots from them.
      await personalOf(at).ask(at.home);
      return search({ restart: true });
    },
    async stop(): Promise<void> {
      // Set first, so that a search still waiting for its places starts no walk afterwards. With
      // `running` cleared, the aborted walk ends without being recorded or told.
      isStopped = true;
      running?.stop.abort();
      running = undefined;
      await walker.end();
      await told;
    },
  };
}

/** Each folder once, with the names that it holds now: a kept walk may be days old. */
async function stillThere<Item extends { sourcePath: string }>(items: Item[]): Promise<(Item & Candidate)[]> {
  // Of several items with one path, the last stays.
  const once = new Map(items.map((item) => [item.sourcePath, item]));
  const looked = [...once.values()].map(async (item) => {
    // A folder that is gone, empty or does not answer yields no names and is left out of this
    // answer, though not out of the kept walk.
    const names = await answerFrom('folder', () => namesIn(item.sourcePath)).catch(() => []);
    return names.length ? [{ ...item, names }] : [];
  });
  return (await Promise.all(looked)).flat();
}
