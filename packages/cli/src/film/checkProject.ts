/*
 * Gathers what keeps a film from playing, from its page down through the scenes that are mounted
 * in it. The nested checks share two sets: `files`, the paths known to exist, which grows on the
 * way, and `seen`, the pages already checked. A missing folder or page is refused before that.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { checkFilm, type FilmProblem } from '@vantora/core/facts/checkFilm.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { filesNamedIn } from '@vantora/core/references/filesNamedIn.ts';
import { listReadablePaths } from '@vantora/studio-server/files/projectFiles.ts';
import { isShown } from '@vantora/studio-server/files/shownFiles.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';

export interface ProjectProblem extends FilmProblem {
  file: string;
}

/** What keeps a film from playing, in its page and in the scenes that it mounts. */
export async function checkProject(folder: string, path = FILM_PAGE): Promise<ProjectProblem[]> {
  const isFolder = (await unlessMissing(stat(folder)))?.isDirectory();
  if (!isFolder) throw new Refusal(`There is no folder ${folder}.`);
  const files = new Set(await listReadablePaths(folder));
  if (!files.has(path)) throw new Refusal(`There is no film in ${folder}: it has no ${path}.`);

  const problems: ProjectProblem[] = [];
  const seen = new Set<string>();
  const check = async (file: string) => {
    // Ends circles: if A mounts B and B mounts A, each is checked once. A scene that is not among
    // the files is passed over, as there is nothing to read.
    if (seen.has(file) || !files.has(file)) return;
    seen.add(file);
    const html = (await readInside(folder, file)).toString('utf8');
    // The browser also gets what no listing shows: a link within the project, a library in node_modules.
    for (const { path: named } of filesNamedIn(html, file))
      if (!files.has(named) && (await isServed(folder, named))) files.add(named);
    // Has to come after the loop above, because this lookup cannot wait for the disk and knows
    // only what is in `files` by then.
    for (const problem of checkFilm(html, file, (name) => files.has(name))) problems.push({ ...problem, file });
    // One scene after the other, so problems are listed page first and then in the order of
    // mounting.
    for (const scene of compositionFactsOf(html)?.scenes ?? []) await check(scene);
  };
  await check(path);
  return problems;
}

/**
 * `stat` follows links and is asked only once `isShown` agrees. A folder does not count as a file.
 */
const isServed = async (folder: string, path: string) =>
  (await isShown(folder, path)) && (await stat(join(folder, path))).isFile();
