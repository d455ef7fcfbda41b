import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { FIRST_ID_ATTR, HOST_COMPOSITION_ID_ATTR, MOUNT_ATTR, PAGE_FILE_ATTR } from '../marks.ts';
import { AWAITED_ATTR, OFF_STAGE_ATTR, REDRAWN_ATTR, ROOMLESS_ATTR } from '../runtime/contract.ts';
import { withoutCopy } from '../runtime/previewCopies.ts';

const WITH_FILE = `[${names.compositionFile}], [${names.compositionSrc}]`;

/** The element whose subtree was written in one file; null: the page's own. A mount itself stands in the outer file. */
export function fileScope(element: Element): Element | null {
  const from = element.hasAttribute(names.compositionSrc) ? element.parentElement : element;
  return from?.closest(WITH_FILE) ?? null;
}

/** The project file that an element is written in. */
export function sourceOf(element: Element): string {
  const scope = fileScope(element);
  const scene = scope?.getAttribute(names.compositionFile) ?? scope?.getAttribute(names.compositionSrc);
  return scene ?? element.ownerDocument.documentElement.getAttribute(PAGE_FILE_ATTR) ?? FILM_PAGE;
}

/** The id that the element has in its file. */
export function authoredId(element: Element): string {
  return element.getAttribute(FIRST_ID_ATTR) ?? element.id;
}

export type SourceTarget = Required<Pick<PatchTarget, 'selector' | 'selectorIndex' | 'sourceFile'>> & PatchTarget;

/** How to find elements again in the file they are written in. Good for one look at an unchanging page. */
export function createTargetFinder() {
  const places = new Map<string, Map<Element, number>>();
  /** The matches of a selector, each with its number within its own file. */
  const placesOf = (page: Document, selector: string) => {
    let found = places.get(selector);
    if (!found) {
      const counts = new Map<Element | null, number>();
      found = new Map();
      for (const match of page.querySelectorAll(selector)) {
        const scope = fileScope(match);
        const count = counts.get(scope) ?? 0;
        found.set(match, count);
        counts.set(scope, count + 1);
      }
      places.set(selector, found);
    }
    return found;
  };
  return (element: Element): SourceTarget => {
    const id = authoredId(element);
    const vnaId = element.getAttribute(names.editId) ?? '';
    const selector = selectorOf(element, id, vnaId);
    return {
      ...(id && { id }),
      ...(vnaId && { vnaId }),
      selector,
      selectorIndex: id ? 0 : (placesOf(element.ownerDocument, selector).get(element) ?? 0),
      sourceFile: sourceOf(element),
    };
  };
}

function selectorOf(element: Element, id: string, vnaId: string): string {
  if (id) return `#${CSS.escape(id)}`;
  if (vnaId) return `[${names.editId}="${CSS.escape(vnaId)}"]`;
  const composition = element.getAttribute(HOST_COMPOSITION_ID_ATTR) ?? element.getAttribute(names.compositionId);
  if (composition) return `[${names.compositionId}="${CSS.escape(composition)}"]`;
  const classes = [...element.classList].map((name) => `.${CSS.escape(name)}`).join('');
  return classes || element.localName;
}

const ADDED = new Set([
  OFF_STAGE_ATTR,
  ROOMLESS_ATTR,
  AWAITED_ATTR,
  REDRAWN_ATTR,
  MOUNT_ATTR,
  HOST_COMPOSITION_ID_ATTR,
  FIRST_ID_ATTR,
  'contenteditable',
]);

/** As the author would know them: without what compiler and runtime have added. */
export function authoredAttributes(element: Element): [string, string][] {
  const id = authoredId(element);
  return [...element.attributes].flatMap(({ name, value }): [string, string][] => {
    if (ADDED.has(name)) return [];
    if (name === 'src') return [[name, withoutCopy(value)]];
    if (name !== 'id') return [[name, value]];
    return id ? [[name, id]] : [];
  });
}
