/*
 * Changes elements of a page by target and hands back the new text. Patches look up each element
 * in one opened source, run their operations in order and then write the timing; the text is put
 * together at the end. Removal works on such a source too, but then passes the resulting text on,
 * so that the timeline script loses the tweens of ids that no longer exist. The most careful part
 * is new wording, which has to decide how much of the markup inside an element belongs to its
 * words.
 */
import { setTagStyleProperty } from '@vantora/parsers/html/patchTag.ts';
import { elementsIn, isText, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { removeTweensOf } from '../gsap/writeTweens.ts';
import { writeClipTiming, type ClipTimingChange } from '../timing/clipTiming.ts';
import { openSource, type OpenSource } from './openSource.ts';
import { editTimelineScript } from './timelineScript.ts';

export interface ElementPatch {
  target: PatchTarget;
  operations: DomEditChange[];
  timing?: ClipTimingChange;
}

/** Applies the patches to a file's text. `matched` tells for each whether its element is there. */
export function patchElements(html: string, patches: readonly ElementPatch[]): { html: string; matched: boolean[] } {
  // All patches share this source, so several edits of one tag add up. Its id lookups are filled
  // on opening: an id that one patch writes is not found under that name by a later one.
  const source = openSource(html);
  const matched = patches.map(({ target, operations, timing }) => {
    const element = source.find(target);
    if (!element) return false;
    for (const operation of operations) applyOperation(source, element, operation);
    if (timing) writeClipTiming(source.writable(element), timing);
    return true;
  });
  return { html: source.text(), matched };
}

/** The text itself where nothing changed. */
export function patchElementSource(html: string, target: PatchTarget, edit: DomEditChange): string {
  return patchElements(html, [{ target, operations: [edit] }]).html;
}

/** Takes elements out of a page, and with them the tweens that moved nothing else. */
export function removeElements(html: string, targets: readonly PatchTarget[]): string {
  const source = openSource(html);
  // Two targets may lead to the same element; the set keeps it from being removed twice.
  const found = new Set(targets.map((target) => source.find(target)).filter((element) => element !== null));
  if (found.size === 0) return html;
  // An element inside another removed one goes with it. Removing both would cut overlapping
  // stretches of the text.
  for (const element of found) if (!hasAncestorIn(element, found)) source.remove(element);

  // Removal changes the text alone, so the parsed document still holds these elements and what is
  // in them.
  const gone = new Set([...found].flatMap((element) => [element, ...elementsIn(element)]));
  // A page may give several things one id: what stays goes on moving.
  const left = [...elementsIn(source.page.documentElement)].filter((element) => !gone.has(element));
  // The empty id counts as kept, or elements without an id would yield the bare selector "#".
  const kept = new Set(['', ...left.map(({ id }) => id)]);
  const ids = [...gone].map(({ id }) => id).filter((id) => !kept.has(id));
  return editTimelineScript(source.text(), (script) => removeTweensOf(script, new Set(ids.map((id) => `#${id}`))));
}

function applyOperation(source: OpenSource, element: HtmlElement, { type, property, value }: DomEditChange): void {
  switch (type) {
    case 'inline-style':
      return source.editTag(element, (tag) => setTagStyleProperty(tag, property, value));
    case 'attribute':
      // "label" is written as data-label, while "data-start" keeps its name. A null value removes
      // the attribute.
      return source.setAttribute(element, property.startsWith('data-') ? property : `data-${property}`, value);
    case 'html-attribute':
      return source.setAttribute(element, property, value);
    case 'text-content':
      // What is no text (a script, a style sheet) is never written by this way.
      if (value !== null && !RAW_TEXT.has(element.tagName)) setText(source, element, escapeText(value));
      return;
    case 'ensure-id':
      // An id that is there already is never replaced.
      if (element.id === '' && value !== null) source.setAttribute(element, 'id', value);
  }
}

const RAW_TEXT = new Set(['script', 'style', 'iframe', 'template', 'noscript']);

/**
 * Tags that count as part of a text, so new words may replace them along with the old ones.
 */
const TEXT_MARKUP = new Set('a b br em i mark small span strong sub sup u wbr'.split(' '));

/** The element's own words: a part of them that is marked stays as it is, and so does a picture, an icon or a clip. */
function setText(source: OpenSource, element: HtmlElement, markup: string): void {
  // Blank stretches between child elements are layout and do not count as words.
  const own = element.childNodes.filter(isText).filter(({ value }) => value.trim() !== '');
  const hasWords = ({ textContent, tagName }: HtmlElement) => textContent.trim() !== '' && !RAW_TEXT.has(tagName);
  const [holder, ...others] = element.children.filter(hasWords);
  // With all words in one child, the child is the one to write to: in a paragraph around a single
  // span, the span and its attributes stay.
  if (own.length === 0 && holder && others.length === 0) return setText(source, holder, markup);

  const lineBreak = element.children.find(({ tagName }) => tagName === 'br');
  // New lines become copies of the element's own line break, with its attributes but without its
  // edit id, which must not occur twice.
  const written = lineBreak
    ? markup.split(/\r?\n/).join(source.outer(lineBreak).replace(/\sdata-vna-id="[^"]*"/, ''))
    : markup;
  // An empty span may be an icon, so it is no mark; br and wbr are marks although they hold no
  // words.
  const isMark = (inner: HtmlElement) =>
    TEXT_MARKUP.has(inner.tagName) && (hasWords(inner) || /^w?br$/.test(inner.tagName));
  const isWhole = lineBreak !== undefined || own.length === 0 || !holder;
  // The whole content is replaced only if nothing but marks stands in it. Otherwise the first
  // stretch of own words takes the new text and the others are emptied: "Hello", a picture, "you"
  // becomes "Bye", the picture and nothing. Where several children hold the words and one is no
  // mark, such as two paragraphs in a div, nothing is written.
  if (isWhole && [...elementsIn(element)].every(isMark)) source.setInner(element, written);
  else if (own.length > 0) for (const [at, node] of own.entries()) source.replaceText(node, at === 0 ? written : '');
  else if (!holder) source.insertInside(element, written);
}

export function escapeText(text: string): string {
  // The ampersand goes first; later it would turn a fresh "&lt;" into "&amp;lt;".
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

function hasAncestorIn(element: HtmlElement, others: ReadonlySet<HtmlElement>): boolean {
  for (let at = element.parentElement; at; at = at.parentElement) if (others.has(at)) return true;
  return false;
}
