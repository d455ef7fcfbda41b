import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';
import { scenePathOf } from '../references/projectPaths.ts';

/**
 * The film's page with one of its scenes alone, from its first moment; null where the page does not mount the scene. Each
 * mount has its own place and values: `mount` is the edit id of the one that is meant, else the first is taken.
 */
export function isolateSubComposition(
  pageHtml: string,
  source: string,
  sceneHtml: string,
  mount?: string,
): string | null {
  const page = new HtmlDocument(pageHtml);
  const path = scenePathOf(source, FILM_PAGE);
  const hosts = page
    .querySelectorAll(`[${ATTRIBUTE.compositionSrc}]`)
    .filter((element) => scenePathOf(element.getAttribute(ATTRIBUTE.compositionSrc)!, FILM_PAGE) === path);
  const host = hosts.find((element) => element.getAttribute(ATTRIBUTE.editId) === mount) ?? hosts[0];
  const root = page.body?.children.find((element) => element.hasAttribute(ATTRIBUTE.compositionId));
  if (!page.body || !host || !root) return null;

  const sceneRoot = parseComposition(sceneHtml).querySelector(`[${ATTRIBUTE.compositionId}]`);
  const duration = sceneRoot?.getAttribute(ATTRIBUTE.duration) ?? host.getAttribute(ATTRIBUTE.duration);
  for (const element of [root, host]) {
    element.setAttribute(ATTRIBUTE.start, '0');
    if (duration !== null) element.setAttribute(ATTRIBUTE.duration, duration);
  }
  // Libraries stay; the page's own scripts would look for what is no longer there.
  const libraries = page.body.querySelectorAll('script[src]');
  root.setAttribute(ATTRIBUTE.noTimeline, '');
  host.remove();
  root.childNodes = [];
  root.append(host);
  page.body.childNodes = [];
  page.body.append(...libraries, root);
  return page.toString();
}
