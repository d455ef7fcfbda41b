import { PERSONAL_FOLDERS, isWithin } from '@vantora/system/files/unreadable.ts';
import { basename, dirname, join, relative, sep } from 'node:path';

import { FILMS_MANIFEST, PROJECT_MARKER_FILES, isVantoraProject } from '../projectFolder.ts';
import type { FoundProject } from '../importing/scanSource.ts';
import { GUARDED_PACKAGES, PRUNED_NAMES } from '../unsearchedFolders.ts';
import type { Candidate, WalkRequest } from '../walk/walkMessages.ts';
import type { PersonalAnswers } from './personalFolders.ts';

/** Where the search looks. All paths are real ones. */
export interface SearchPlaces {
  platform: string;
  home: string;
  /** The folders in which the app itself keeps projects. */
  ownFolders: string[];
  dataFolder: string;
}

/** The walker stops this long before the search would end it, and so can still write its cache. */
const headStartMs = 60_000;

export function walkRequest(
  { platform, home, ownFolders, dataFolder }: SearchPlaces,
  answers: PersonalAnswers,
  { budgetMs, remotion, mountLister }: { budgetMs: number; remotion: boolean; mountLister?: string | undefined },
): WalkRequest {
  const appData = platform === 'win32' ? [join(home, 'AppData')] : [];
  const ownData = dataFolder !== home && isWithin(home, dataFolder) ? [dataFolder] : [];
  return {
    home,
    mountLister: mountLister ?? (platform === 'darwin' ? '/sbin/mount' : ''),
    roots: [home, ...PERSONAL_FOLDERS.filter((name) => answers[name]).map((name) => join(home, name))],
    skip: [...homeSkips(home), ...ownFolders, ...appData, ...ownData],
    pruned: PRUNED_NAMES,
    packages: GUARDED_PACKAGES,
    markers: [...PROJECT_MARKER_FILES],
    films: FILMS_MANIFEST,
    remotion,
    stallMs: 10_000,
    cpu: 0.25,
    budgetMs: Math.max(budgetMs - headStartMs, budgetMs / 2),
    cache: join(dataFolder, 'home-walk.jsonl'),
    // Linux takes a watch for every single folder, and has too few.
    watch: platform !== 'linux',
  };
}

/** The candidates that are offered, by path: none of the app's own folders, and no project inside another. */
export function foundProjectsOf(candidates: readonly Candidate[], { home, ownFolders }: SearchPlaces): FoundProject[] {
  const skips = [home, ...homeSkips(home)];
  const kept = new Map(
    candidates
      .filter(({ sourcePath, names }) => isVantoraProject(names) && !skips.includes(sourcePath))
      .filter(({ sourcePath }) => !ownFolders.some((folder) => isWithin(folder, sourcePath)))
      .map(({ sourcePath, names }) => [sourcePath, names]),
  );
  const liesInAnother = (folder: string): boolean => {
    const parent = dirname(folder);
    return parent.length > home.length && parent !== folder && (kept.has(parent) || liesInAnother(parent));
  };
  return [...kept.keys()]
    .filter((folder) => !liesInAnother(folder))
    .sort()
    .map((sourcePath) => ({
      sourcePath,
      name: basename(sourcePath),
      valid: true,
      manifest: {},
      manifestName: PROJECT_MARKER_FILES.find((name) => kept.get(sourcePath)!.includes(name)) ?? '',
    }));
}

/** A folder as Home shows it, and the folder of the home folder in which it lies. */
export function whereFound(folder: string, home: string): { shown: string; place: string } {
  const parts = relative(home, folder).split(sep);
  const place = parts[0] === 'Library' ? 'iCloud Drive' : parts.length > 1 ? parts[0]! : 'Home folder';
  return { shown: ['~', ...parts].join(sep), place };
}

/** The personal folders are walked as roots, once they may be. */
function homeSkips(home: string): string[] {
  return ['Library', 'Applications', 'snap', ...PERSONAL_FOLDERS].map((name) => join(home, name));
}
