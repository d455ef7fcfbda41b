import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { scenePathOf } from '@vantora/core/references/projectPaths.ts';
import { timedElementsOf } from '@vantora/core/timing/timedElements.ts';
import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder, ProjectPath, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';

const mostPages = 50;

interface FilmPage {
  html: string;
  page: HtmlDocument;
  /** When its clock begins, on the film's. */
  begins: Seconds;
}

/** A film as its files say it: its own page first, then those of its scenes. */
export interface Film {
  pages: FilmPage[];
  /** All pages in one text. */
  source: string;
  size?: Size;
  /** Not known where only playing it can tell. */
  seconds?: Seconds;
}

export async function readFilm(project: Folder): Promise<Film> {
  const read = (path: ProjectPath) => readInside(project, path).then(String, () => undefined);
  const pages: FilmPage[] = [];
  const waiting = [{ path: FILM_PAGE, begins: 0 }];
  for (const { begins, path } of waiting) {
    const html = waiting.length > mostPages ? undefined : await read(path);
    if (html === undefined) continue;
    const page = parseComposition(html);
    pages.push({ html, page, begins });
    const timed = timedElementsOf(page);
    for (const mount of page.querySelectorAll(`[${ATTRIBUTE.compositionSrc}]`)) {
      const scene = scenePathOf(mount.getAttribute(ATTRIBUTE.compositionSrc)!, path);
      const { start = 0 } = timed.find(({ element }) => element === mount) ?? {};
      if (scene !== null) waiting.push({ path: scene, begins: begins + start });
    }
  }
  const { duration, height, width } = compositionFactsOf(pages[0]?.html ?? '') ?? {};
  return {
    pages,
    source: pages.map(({ html }) => html).join('\n'),
    ...(width && height && { size: { width, height } }),
    ...(duration && { seconds: duration }),
  };
}

/** An element with the page that it stands in. */
export interface FilmElement {
  element: HtmlElement;
  in: FilmPage;
}

/** The elements that a selector means, in the order in which they are written. */
export function findIn({ pages }: Film, selector: string): FilmElement[] {
  return pages.flatMap((page) => elementsOf(page, selector).map((element) => ({ element, in: page })));
}

export function elementsOf({ page }: FilmPage, selector: string): HtmlElement[] {
  try {
    return page.querySelectorAll(selector);
  } catch {
    return []; // written by an agent, and read by no browser either
  }
}

/** When the element is there at all, on the film's clock. Each is not a number where the page does not say. */
export function clipTiming({ element, in: page }: FilmElement): { start: Seconds; duration: Seconds } {
  const clip = timedElementsOf(page.page).find((timed) => timed.element === element);
  return { start: clip ? page.begins + clip.start : NaN, duration: clip?.duration ?? NaN };
}

const scripted = /\.(?:textContent|innerText|innerHTML)\s*\+?=|createTextNode|createElement|fillText|insertAdjacent/;

/** A script makes some of what is seen, which then does not stand in the pages. */
export const isMadeByScript = ({ source }: Pick<Film, 'source'>): boolean => scripted.test(source);
