import { KIT_FILES } from '@vantora/studio-contracts/brandKits/kitFilesFolder.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { readPage } from '../reading/readPage.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { isRecorded } from '../files/projectFiles.ts';

/** Seen in a film only where a page names it. */
const isNote = (path: ProjectPath) => /\.(?:md|txt|log)$/i.test(path) || path.startsWith(KIT_FILES);
const isCode = (path: ProjectPath) => /\.(?:m?js|css)$/i.test(path);

interface Page {
  html: string;
  loads: ProjectPath[];
}

/** The compositions that look different, or may, since these files have changed. Null: all of them, or nobody can tell. */
export async function staleFilms(project: Folder, changed: readonly ProjectPath[]): Promise<ProjectPath[] | null> {
  const files = changed.filter(isRecorded);
  if (!files.length) return [];
  // Each scene is shown inside the film's own page, with its styles and scripts.
  if (files.includes(FILM_PAGE)) return null;
  const pages = await pagesOf(project, FILM_PAGE, new Map());
  const loading = (file: ProjectPath) => [...pages].filter(([, { loads }]) => loads.includes(file)).map(([at]) => at);
  const stale = new Set<ProjectPath>();
  for (const file of files) {
    const users = loading(file);
    if (isCode(file) && users.includes(FILM_PAGE)) return null;
    // A script or a style sheet may load what no page names.
    const name = file.slice(file.lastIndexOf('/') + 1);
    if (!users.length && (!isNote(file) || [...pages.values()].some(({ html }) => html.includes(name)))) return null;
    for (const page of pages.has(file) ? [file] : users) stale.add(page);
  }
  for (const page of stale) for (const host of loading(page)) stale.add(host);
  return [...stale];
}

async function pagesOf(project: Folder, path: ProjectPath, pages: Map<ProjectPath, Page>) {
  const html = await readInside(project, path).then(String, () => '');
  const named = await readPage('filesLoaded', html, path);
  pages.set(path, { html, loads: named.map((one) => one.path) });
  for (const scene of named)
    if (scene.kind === 'scene' && !pages.has(scene.path)) await pagesOf(project, scene.path, pages);
  return pages;
}
