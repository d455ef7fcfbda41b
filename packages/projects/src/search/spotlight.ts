/*
 * Asks the system's index for the file names that mark a project, and gathers the hits by folder.
 * What remains is filtered by rules like those of a walk, so that the index does not offer
 * projects from folders the search leaves out.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { posix } from 'node:path';

import { FILMS_MANIFEST, PROJECT_MARKER_FILES, isVantoraProject } from '../projectFolder.ts';
import { guardedPackage, prunedName } from '../unsearchedFolders.ts';
import type { Candidate } from '../walk/walkMessages.ts';

const ICLOUD_DRIVE = 'Library/Mobile Documents/com~apple~CloudDocs';

/** What the system's own index knows, long before a walk has ended. Null where it does not answer. */
export async function spotlightProjects(home: string, program: string, run = runFile): Promise<Candidate[] | null> {
  const names = [FILM_PAGE, ...PROJECT_MARKER_FILES, FILMS_MANIFEST];
  const query = names.map((name) => `kMDItemFSName == "${name}"`).join(' || ');
  // A program that is missing, fails or takes over five seconds gives null, which is not the same
  // as an empty list.
  const answer = await run(program, ['-onlyin', home, query], { timeoutMs: 5000 }).catch(() => undefined);
  if (!answer) return null;

  const hits = new Map<string, string[]>();
  for (const line of answer.stdout.split('\n').filter(Boolean)) {
    const folder = posix.dirname(line);
    // The hits `a/index.html` and `a/meta.json` become one entry, `a` with both names.
    hits.set(folder, [...(hits.get(folder) ?? []), posix.basename(line)]);
  }
  return [...hits]
    .filter(([folder, names]) => isVantoraProject(names) && !hits.get(posix.dirname(folder))?.includes(FILMS_MANIFEST))
    .filter(([folder]) => isSearched(posix.relative(home, folder)))
    .map(([sourcePath, names]) => ({ sourcePath, names }));
}

function isSearched(way: string): boolean {
  const parts = way.split('/');
  if (parts.some((part) => prunedName(part) || guardedPackage(part))) return false;
  // Of Library only what lies inside iCloud Drive passes: `Library/Caches/d` does not.
  return parts[0] !== 'Library' || way.startsWith(`${ICLOUD_DRIVE}/`);
}
