import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { heldByAnotherProgram } from '@vantora/system/files/retryWhileBusy.ts';
import { constants, open } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileFacts } from '../files/fileFacts.ts';

const reading = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

const isAtOrBelow = (path: ProjectPath, places: Iterable<ProjectPath>) =>
  [...places].some((place) => path === place || path.startsWith(`${place}/`));

/** What was seen and is no longer among the files. `unlisted`: where files may be that are not in the list. */
export function goneFrom(
  files: readonly FileFacts[],
  seen: ReadonlyMap<ProjectPath, unknown>,
  unlisted: readonly ProjectPath[],
): ProjectPath[] {
  const known = files.filter(({ path }) => seen.has(path));
  if (known.length === seen.size) return []; // the rule; a set of very many names would be felt
  const still = new Set(known.map(({ path }) => path));
  return [...seen.keys()].filter((path) => !still.has(path) && !isAtOrBelow(path, unlisted));
}

/**
 * Files and folders that could not be read. What the history last knew of them stands until they can. They are remembered
 * over restarts, since what comes to light there has not been made by anybody's step.
 */
export function createBarredPaths(project: Folder, home: Folder) {
  const listFile = join(home, 'barred.json');
  let paths = new Set<ProjectPath>();
  let met = new Set<ProjectPath>();
  let saved = '[]';

  function add(path: ProjectPath): void {
    paths.add(path);
    met.add(path);
  }

  return {
    add,
    has: (path: ProjectPath) => isAtOrBelow(path, paths),
    /** Asks the file itself, and notes it: the same codes come from a history folder that may not be written. */
    async check(path: ProjectPath): Promise<boolean> {
      const file = open(join(project, path), reading);
      const isBarred = await file.then((opened) => opened.close().then(() => false), heldByAnotherProgram);
      if (isBarred) add(path);
      return isBarred;
    },
    /** What a look at the whole project does not meet again is barred no longer. */
    async renew(lookAtAll: () => Promise<void>): Promise<void> {
      met = new Set();
      await lookAtAll();
      paths = met;
    },
    async load(): Promise<void> {
      paths = new Set((await readJsonOr(listFile, []).catch(() => [])) as ProjectPath[]);
      saved = JSON.stringify([...paths].toSorted());
    },
    async save(): Promise<void> {
      const now = [...paths].toSorted();
      if (JSON.stringify(now) === saved) return;
      // Where there is no room for the list, the next step tries again.
      await writeJson(listFile, now).then(
        () => (saved = JSON.stringify(now)),
        () => undefined,
      );
    },
  };
}
