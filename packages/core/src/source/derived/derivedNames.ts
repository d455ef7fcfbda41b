import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { fileOfAddress, leadTo } from '../../references/projectPaths.ts';
import type { OpenSource } from '../openSource.ts';

/** What tells of a picture or clip that it was made from another one. */
export const DERIVED = {
  madeBy: 'data-media-source',
  original: 'data-derived-src',
  cutFrom: 'data-derived-from',
  edit: 'data-derived-edit',
  timing: 'data-derived-timing',
} as const;

export const CUTOUT = 'desktop.cutout';
export const CLEANED = 'desktop.inpaint';
export const CHANGED_CLIP = 'desktop.clip';

/** A page of the project, and which files the project has. */
export interface PagePlace {
  folder: string;
  has: (path: string) => boolean;
}

export const fileShown = (address: string | null, place: PagePlace): string | null =>
  fileOfAddress(address ?? '', place)?.path ?? null;

/** A project file as the page is to name it: from the folder that the file before it is named from. */
export const addressLike = (before: string, path: string, place: PagePlace): string =>
  leadTo({ address: before }, place, ({ base }) => ({ path, base }));

const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1);

export const labelOf = (element: HtmlElement, path: string): string =>
  element.getAttribute(ATTRIBUTE.label) || nameOf(path);

export const capitalised = (name: string) => name.charAt(0).toUpperCase() + name.slice(1);

/** The element's id; one after its file where it has none. */
export function idOf(source: OpenSource, element: HtmlElement, path: string): string {
  if (element.id) return element.id;
  const id = source.freeId(slugOf(nameOf(path).replace(/(?<=.)\.[^.]*$/, '')) || 'picture');
  source.setAttribute(element, 'id', id);
  return id;
}

export const slugOf = (text: string) =>
  text
    .toLowerCase()
    .replaceAll(/[^\p{L}\p{N}]+/gu, '-')
    .replaceAll(/^-+|-+$/g, '');
