/** How a session names the elements of its page, and what it tells of them. */
import { COMPOSITION_ATTRIBUTES as names, HOST_ATTRIBUTES } from '@vantora/core/contract/names.ts';
import { openSource, type OpenSource } from '@vantora/core/source/openSource.ts';
import { parseDeclarations } from '@vantora/parsers/css/classRules.ts';
import { isElement, isText, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';

/**
 * A scoped id: the element's edit id behind those of the mounts that it lies in, as "intro/title". What has no edit id yet
 * is named as the preview found it.
 */
export type ElementName = string | PatchTarget;

/** A page that is open for one change. */
export interface SessionPage extends OpenSource {
  html: string;
  /** The composition's own element. */
  root: HtmlElement | null;
  /** By scoped id, in the order of the page. */
  named: ReadonlyMap<string, HtmlElement>;
  nameOf: (element: HtmlElement | null) => string | undefined;
  lookUp: (name: ElementName) => HtmlElement | null;
}

const NOT_SEEN = new Set('script style template link meta title base noscript'.split(' '));

export function openPage(html: string): SessionPage {
  const source = openSource(html);
  const root = source.page.querySelector(`[${names.compositionId}]`);
  const named = new Map<string, HtmlElement>();
  const scopedIds = new Map<HtmlElement | null, string>();

  const visit = (element: HtmlElement, prefix: string) => {
    const id = NOT_SEEN.has(element.localName) ? null : element.getAttribute(names.editId);
    if (id && !named.has(prefix + id)) {
      named.set(prefix + id, element);
      scopedIds.set(element, prefix + id);
    }
    const isHost = id && element !== root && HOST_ATTRIBUTES.some((name) => element.hasAttribute(name));
    for (const child of element.children) visit(child, isHost ? `${prefix}${id}/` : prefix);
  };
  visit(source.page.documentElement, '');

  return {
    ...source,
    html,
    root,
    named,
    nameOf: (element) => scopedIds.get(element),
    lookUp: (name) => (typeof name === 'string' ? (named.get(name) ?? null) : source.find(name)),
  };
}

export const inlineStylesOf = (element: HtmlElement) => parseDeclarations(element.getAttribute('style') ?? '');

/** Without the words of its children and the blanks of the page's layout; a line break is one. */
export function ownTextOf({ childNodes }: HtmlElement): string {
  const parts = childNodes.map((node) => {
    if (isText(node)) return node.value.replaceAll(/\s+/g, ' ');
    return isElement(node) && node.localName === 'br' ? '\n' : '';
  });
  return parts
    .join('')
    .replaceAll(/ *\n */g, '\n')
    .replaceAll(/ +/g, ' ')
    .trim();
}

/** All that move together with an element, itself among them. */
export function linkPartners(page: SessionPage, scopedId: string): { id: string; link: string }[] {
  const link = page.named.get(scopedId)?.getAttribute(names.link);
  if (!link) return [];
  const scope = scopedId.slice(0, scopedId.lastIndexOf('/') + 1);
  const scopeOf = (element: HtmlElement): string => {
    const { parentElement: around } = element;
    if (!around) return '';
    const name = page.nameOf(around);
    const isHost = name && around !== page.root && HOST_ATTRIBUTES.some((one) => around.hasAttribute(one));
    return isHost ? `${name}/` : scopeOf(around);
  };
  return page.page
    .querySelectorAll(`[${names.link}][${names.editId}]`)
    .filter((element) => element.getAttribute(names.link) === link && scopeOf(element) === scope)
    .map((element) => {
      const id = scope + element.getAttribute(names.editId)!;
      if (page.named.get(id) === element) return { id, link };
      throw new Error(
        `Link partner "${id}" of "${scopedId}" is not uniquely addressable; give it a unique data-vna-id.`,
      );
    });
}
