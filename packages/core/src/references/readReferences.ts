import { COMPOSITION_ATTRIBUTES } from '../contract/names.ts';
import { filesNamedIn } from './filesNamedIn.ts';
import { fileOfAddress, folderOf } from './projectPaths.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

export type Restorable = { page: ProjectPath; id: string; path: ProjectPath };

/** What one page, style sheet or script names. */
export interface References {
  /** As often as it names them. */
  media: ProjectPath[];
  /** Further texts to look into. */
  texts: ProjectPath[];
  /** Pictures and clips that stand in for the file which they were made from. */
  derived: (Restorable & { from: ProjectPath })[];
}

const isText = (path: string) => /\.(?:html?|css|m?js)$/i.test(path) && !/\.min\.m?js$/i.test(path);

export function readReferences(text: string, path: ProjectPath, has: (path: ProjectPath) => boolean): References {
  const named = filesNamedIn(text, path, has);
  const paths = named.map((file) => file.path);
  const standIns = named.flatMap(({ element }) => (element?.hasAttribute('data-derived-src') ? element : []));
  return {
    media: paths.filter(isMedia),
    texts: paths.filter((file) => isText(file) && has(file)),
    derived: [...new Set(standIns)].flatMap((element) => derivedFrom(element, path, has)),
  };
}

function derivedFrom(element: HtmlElement, page: ProjectPath, has: (path: ProjectPath) => boolean) {
  // A cut-out lies over its original; it does not take its place.
  if (element.hasAttribute('data-derived-from')) return [];
  const fileOf = (name: string) => fileOfAddress(element.getAttribute(name) ?? '', { folder: folderOf(page), has });
  const [original, shown] = [fileOf('data-derived-src'), fileOf('src')];
  if (!original?.isThere || !shown || shown.path === original.path) return [];
  const id = element.getAttribute(COMPOSITION_ATTRIBUTES.editId) ?? element.id;
  return [{ from: original.path, page, id, path: shown.path }];
}
