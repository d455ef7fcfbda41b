/** A sub-composition's file, taken apart for mounting. */
import { elementsIn, HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { compositionFactsOf } from '../facts/compositionFacts.ts';
import { AUDIO_GROUP_TAG, COLOR_GROUP_TAG, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { kindOfScript } from '../contract/kindOfScript.ts';
import { mergeVariables, readVariables } from '../contract/variables.ts';
import { isSheet } from './cssImports.ts';
import { pinRootSizes } from './repairPage.ts';

export interface Scene {
  path: string;
  /** The id that its styles and scripts know it by. */
  compositionId: string;
  /** Without styles and scripts. Cloned for each mount. */
  root: HtmlElement;
  /** The html and the body that it stood in, for styles that ask what they are. */
  page: HtmlElement[];
  /** The root was that body. */
  isWholePage: boolean;
  /** What it lasts where its mount says nothing else; null where only playing it can tell. */
  seconds: number | null;
  elementCount: number;
  /** Length of the root's markup. */
  bytes: number;
  /** Style elements and links to style sheets, in page order. */
  sheets: HtmlElement[];
  scripts: HtmlElement[];
}

export interface Mount {
  scene: Scene;
  /** The mounted copy of the scene's root; its parent is the host. */
  root: HtmlElement;
  runtimeId: string;
  /** Element ids that had to change, old to new. */
  ids: Record<string, string>;
}

/** Null where the file has no composition to mount. `askedId` picks one of several. */
export function readScene(path: string, html: string, askedId: string | null): Scene | null {
  const page = new HtmlDocument(html);
  pinRootSizes(page);
  const isWholePage = wrapOwnRoot(page);
  const template = page.querySelectorAll('template').find((element) => element.querySelector(ROOT));
  const content = template ?? page.body;
  const root = content && findRoot(content, askedId);
  if (!root) return null;

  // A template is whole in itself: what stands in the head beside it only serves to look at the file alone.
  const sources = template ? [template] : [page.head, content];
  const taken = sources
    .flatMap((source) => [...elementsIn(source)])
    .filter((element) => SOURCE_TAGS.has(element.tagName));
  // Data, shaders and the like are looked for by the scene's scripts, within their mount.
  const inside = new Set(elementsIn(root));
  const isData = (element: HtmlElement) => element.tagName === 'script' && kindOfScript(element) === 'data';
  for (const element of taken) {
    if (!isData(element)) element.remove();
    else if (!inside.has(element)) root.append(element);
  }
  const style = template || isWholePage ? null : page.body?.getAttribute('style');
  if (style) taken.push(page.createElement('style', {}, `body { ${style} }`));

  // They are used from anywhere in the page, and show nothing themselves.
  for (const svg of content.querySelectorAll('svg')) {
    const { children } = svg;
    const showsNothing = children.length > 0 && children.every(({ tagName }) => DEFINITIONS.test(tagName));
    if (inside.has(svg) || !showsNothing) continue;
    svg.setAttribute('style', `${svg.getAttribute('style') ?? ''}; position: absolute; width: 0; height: 0`);
    root.append(svg);
  }

  // Groups may be written beside the root; there they hold up none of its children's places.
  for (const group of content.querySelectorAll(`${AUDIO_GROUP_TAG}, ${COLOR_GROUP_TAG}`)) {
    if (inside.has(group)) continue;
    group.setAttribute('hidden', '');
    root.append(group);
  }

  const variables = mergeVariables(readVariables(page.documentElement), readVariables(root));
  if (variables.length > 0) root.setAttribute(ATTRIBUTE.variables, JSON.stringify(variables));
  return {
    path,
    compositionId: root.getAttribute(ATTRIBUTE.compositionId)!.trim(),
    root,
    page: [page.documentElement, ...(page.body ? [page.body] : [])],
    isWholePage,
    seconds: compositionFactsOf(html)?.duration ?? null,
    elementCount: 1 + [...elementsIn(root)].length,
    bytes: root.outerHTML.length,
    sheets: taken.filter(isSheet),
    scripts: taken.filter((element) => element.tagName === 'script' && !isData(element)),
  };
}

/** A page may itself be the composition. What it holds gets an element that can stand in another page. */
function wrapOwnRoot(page: HtmlDocument): boolean {
  const { body, documentElement } = page;
  const own = [body, documentElement].find((element) => element?.hasAttribute(ATTRIBUTE.compositionId));
  if (!body || !own) return false;
  const root = page.createElement('div', Object.fromEntries(own.attrs.map(({ name, value }) => [name, value])));
  root.append(...body.childNodes);
  body.append(root);
  return true;
}

const ROOT = `[${ATTRIBUTE.compositionId}]`;
const DEFINITIONS = /^(?:defs|symbol|filter|mask|pattern|marker|clipPath|(?:linear|radial)Gradient)$/i;
const SOURCE_TAGS = new Set(['style', 'script', 'link']);

function findRoot(content: HtmlElement, askedId: string | null): HtmlElement | null {
  const roots = content.querySelectorAll(ROOT);
  return roots.find((root) => root.getAttribute(ATTRIBUTE.compositionId)?.trim() === askedId) ?? roots[0] ?? null;
}
