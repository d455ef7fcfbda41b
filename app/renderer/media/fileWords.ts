import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

export const fileName = (path: ProjectPath): string => path.slice(path.lastIndexOf('/') + 1);

export const isPage = (path: ProjectPath): boolean => /\.html?$/i.test(path);

/** Whether a page is a document of its own, not a scene of the film: scenes lie in folders. */
export const isLoosePage = (path: ProjectPath): boolean =>
  /^(?:pages\/)?[^/]+\.html?$/i.test(path) && !/^(?:index|storyboard)\./i.test(path);

/** What a person calls it: "the film", "Timetable card", "wake.mov". */
export function fileWords(path: ProjectPath): string {
  if (path === FILM_PAGE) return 'the film';
  return isPage(path) ? sceneName(path) : fileName(path) || path;
}

function sceneName(path: ProjectPath) {
  const words = fileName(path)
    .replace(/\.html?$/i, '')
    .replaceAll(/[-_]+/g, ' ')
    .trim();
  return words.charAt(0).toUpperCase() + words.slice(1);
}
