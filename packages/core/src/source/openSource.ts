/**
 * An authored page that is open for edits. Elements are found in its document and changed in its text; whatever no edit
 * concerns keeps its bytes.
 */
import MagicString from 'magic-string';
import { elementsIn, type HtmlElement, type HtmlText } from '@vantora/parsers/html/document.ts';
import { setTagAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { WritableElement } from '../contract/elements.ts';
import { COMPOSITION_ATTRIBUTES } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';

export function openSource(html: string) {
  const page = parseComposition(html);
  const text = new MagicString(html);
  const tags = new Map<HtmlElement, string>();
  const ids = new Map<string, HtmlElement>();
  const editIds = new Map<string, HtmlElement>();
  for (const element of elementsIn(page.documentElement)) {
    // An element that the parser made up stands nowhere in the text.
    if (!element.sourceCodeLocation) continue;
    if (!ids.has(element.id)) ids.set(element.id, element);
    const editId = element.getAttribute(COMPOSITION_ATTRIBUTES.editId) ?? '';
    if (!editIds.has(editId)) editIds.set(editId, element);
  }

  const startTag = (element: HtmlElement) => {
    const { startTag: tag, ...whole } = element.sourceCodeLocation!;
    return { start: (tag ?? whole).startOffset, end: (tag ?? whole).endOffset - 1 };
  };

  const source = {
    page,
    /** By id, else by edit id, else by selector and place. Of several with the same id, the one with the edit id. */
    find({ id, vnaId, selector, selectorIndex = 0 }: PatchTarget): HtmlElement | null {
      const own = vnaId ? editIds.get(vnaId) : undefined;
      const known = id && own?.id !== id ? (ids.get(id) ?? own) : own;
      if (known || !selector) return known || null;
      try {
        const found = page.querySelectorAll(selector)[selectorIndex];
        return found?.sourceCodeLocation ? found : null;
      } catch {
        return null;
      }
    },

    /** The id that is wanted, or the first free one after it: "photo-2". */
    freeId(wanted: string): string {
      let id = wanted;
      for (let number = 2; page.getElementById(id); number += 1) id = `${wanted}-${number}`;
      return id;
    },

    /** Changes the text of an element's start tag, which comes without its closing ">". */
    editTag(element: HtmlElement, edit: (tag: string) => string): void {
      const { start, end } = startTag(element);
      const before = tags.get(element) ?? html.slice(start, end);
      const after = edit(before);
      if (after === before) return;
      tags.set(element, after);
      text.update(start, end, after); // what was put right before the tag stays
    },

    setAttribute(element: HtmlElement, name: string, value: string | null): void {
      if (element.getAttribute(name) === value) return;
      if (value === null) element.removeAttribute(name);
      else element.setAttribute(name, value);
      const change = value === null ? ({ kind: 'remove' } as const) : ({ kind: 'value', value } as const);
      source.editTag(element, (tag) => setTagAttribute(tag, name, change));
    },

    /** The element for writers that know only elements, such as the writer of clip timing. */
    writable(element: HtmlElement): WritableElement {
      return {
        localName: element.localName,
        id: element.id,
        parentElement: element.parentElement,
        getAttribute: (name) => element.getAttribute(name),
        hasAttribute: (name) => element.hasAttribute(name),
        setAttribute: (name, value) => source.setAttribute(element, name, value),
        removeAttribute: (name) => source.setAttribute(element, name, null),
      };
    },

    /** Replaces what stands between the element's tags; false for one that has no content. */
    setInner(element: HtmlElement, markup: string): boolean {
      const { startTag: opening, endTag, endOffset } = element.sourceCodeLocation!;
      if (!opening || VOID_ELEMENTS.has(element.tagName)) return false;
      const [start, end] = [opening.endOffset, endTag?.startOffset ?? endOffset];
      if (html.slice(start, end) === markup) return true;
      if (start === end) text.appendLeft(start, markup);
      else text.overwrite(start, end, markup);
      return true;
    },

    /** Replaces one stretch of text; the blanks around it stay. */
    replaceText(node: HtmlText, markup: string): void {
      const { startOffset, endOffset } = node.sourceCodeLocation!;
      const written = html.slice(startOffset, endOffset);
      const start = startOffset + written.length - written.trimStart().length;
      text.overwrite(start, startOffset + written.trimEnd().length, markup);
    },

    insertInside(element: HtmlElement, markup: string): void {
      const { endTag, endOffset } = element.sourceCodeLocation!;
      text.appendLeft(endTag?.startOffset ?? endOffset, markup);
    },

    /** The element's text as it is by now. */
    outer(element: HtmlElement): string {
      const { startOffset, endOffset } = element.sourceCodeLocation!;
      return text.slice(startOffset, endOffset);
    },

    /** On a line of its own where the element stands on one. */
    insertAfter(element: HtmlElement, markup: string): void {
      const { startOffset, endOffset } = element.sourceCodeLocation!;
      const indent = /(?:^|\n)([ \t]*)$/.exec(html.slice(0, startOffset));
      // Bound to what follows: the element itself may still be removed.
      text.appendRight(endOffset, (indent ? `\n${indent[1]}` : '') + markup);
    },

    /** Puts a tag around the element; it stays where it is. */
    wrap(element: HtmlElement, opening: string, closing: string): void {
      const { startOffset, endOffset } = element.sourceCodeLocation!;
      text.prependRight(startOffset, opening);
      text.appendLeft(endOffset, closing);
    },

    /** Takes the element's own tags away; what stands between them stays. */
    unwrap(element: HtmlElement): void {
      const { startTag: opening, endTag, startOffset, endOffset } = element.sourceCodeLocation!;
      text.remove(startOffset, opening?.endOffset ?? endOffset);
      if (endTag) text.remove(endTag.startOffset, endTag.endOffset);
    },

    insertBefore(element: HtmlElement, markup: string): void {
      const { startOffset } = element.sourceCodeLocation!;
      const indent = /(?:^|\n)([ \t]*)$/.exec(html.slice(0, startOffset));
      text.appendLeft(startOffset, markup + (indent ? `\n${indent[1]}` : ''));
    },

    /** For texts that are no markup, such as style sheets. Offsets are those of the page as it was opened. */
    editRange(start: number, end: number, written: string): void {
      text.overwrite(start, end, written);
    },

    /** Takes out an element, and its whole line where nothing else stands on it. */
    remove(element: HtmlElement): void {
      const { startOffset, endOffset } = element.sourceCodeLocation!;
      const lineStart = html.lastIndexOf('\n', startOffset - 1);
      const alone =
        /^[ \t]*$/.test(html.slice(lineStart + 1, startOffset)) && /^[ \t]*(?:\r?\n|$)/.test(html.slice(endOffset));
      text.remove(alone && lineStart !== -1 ? lineStart : startOffset, endOffset);
    },

    text: () => text.toString(),
  };
  return source;
}

export type OpenSource = ReturnType<typeof openSource>;

const VOID_ELEMENTS = new Set(
  'area base br col embed hr img input link meta source track wbr'.split(' '), //
);
