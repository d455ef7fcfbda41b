/*
 * Walks from the film's page through its scenes and lists the elements written in them, each with
 * a `ref` made of its file and the offset where it begins. `pagesOf` collects the sources,
 * `elementMapOf` parses each one, and `groupOf` adds selectors for an element and for the siblings
 * like it. Offsets count from the start of the file's text, so they hold only while that file is
 * unchanged.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { idSelector } from '@vantora/core/contract/idSelector.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { elementsIn, HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

import type { ReadText } from './snippets.ts';

/**
 * Tags that draw nothing of their own or only frame the page; they get no entry, but elements
 * inside them still do.
 */
const unseen = new Set(['html', 'head', 'body', 'meta', 'title', 'link', 'script', 'style', 'template', 'br']);
/**
 * Limits the pages kept, not the files named: one that can't be read doesn't count.
 */
const mostPages = 200;

/** The film's page and those of its scenes, to any depth. */
export async function pagesOf(read: ReadText): Promise<Map<ProjectPath, string>> {
  const pages = new Map<ProjectPath, string>();
  // A Set visits what is added while it is being looped over, and takes each file once. Scenes of
  // scenes are thus reached, and two pages that name each other don't loop for ever.
  const files = new Set([FILM_PAGE]);
  for (const file of files) {
    // Once the limit is met, the remaining names are passed over without being read.
    const html = pages.size < mostPages ? await read(file) : null;
    if (html === null) continue;
    pages.set(file, html);
    for (const scene of compositionFactsOf(html)?.scenes ?? []) files.add(scene);
  }
  return pages;
}

export const classesOf = (element: HtmlElement) => (element.getAttribute('class') ?? '').split(/\s+/).filter(Boolean);
/** Not one that a tool has made up, or that tells a state. */
const isStable = (name: string) => /^[a-z][\w-]*$/i.test(name) && !/\d{3}|^(?:is|has)-/.test(name);

/** How to name an element together with the siblings that are like it, and how to name it alone among them. */
function groupOf(element: HtmlElement) {
  // For "row is-on w-1/2" this leaves "row": "is-on" tells a state, and "w-1/2" has a slash.
  const classes = classesOf(element).filter(isStable);
  const siblings = element.parentElement?.children ?? [element];
  const isLike = (other: HtmlElement, names: string[]) =>
    other.tagName === element.tagName && names.every((name) => classesOf(other).includes(name));
  // Classes that at least one sibling of the same tag also has. When there are none, all stable
  // classes of the element serve instead.
  const shared = classes.filter((name) => siblings.some((other) => other !== element && isLike(other, [name])));
  const used = shared.length ? shared : classes;
  const groupSelector = [element.tagName, ...used].join('.');
  // Counts the element itself, so it is at least 1. Without usable classes, every sibling of the
  // same tag counts.
  const siblingMatchCount = siblings.filter((other) => isLike(other, used)).length;
  // The place is counted among all siblings of any tag, as `:nth-child` does, and from 1. The
  // second of two `li.row` at the head of a list becomes `li:nth-child(2)`.
  const alone =
    siblingMatchCount === 1 ? groupSelector : `${element.tagName}:nth-child(${siblings.indexOf(element) + 1})`;
  return { groupSelector, siblingMatchCount, relative: element.id ? idSelector(element.id) : alone };
}

/** Every element that the film's files hold, each with the `ref` by which a question can name it. */
export async function elementMapOf(read: ReadText) {
  return [...(await pagesOf(read))].flatMap(([file, html]) => {
    // Elements that the parser adds by itself have no place in the source, and so no `ref`.
    const refOf = (element: HtmlElement | null) =>
      element?.sourceCodeLocation ? `${file}@${element.sourceCodeLocation.startOffset}` : undefined;
    return [...elementsIn(new HtmlDocument(html).documentElement)]
      .filter((element) => !unseen.has(element.tagName) && element.sourceCodeLocation?.startTag)
      .map((element) => {
        // The range of the opening tag alone, without content or closing tag.
        const { startOffset: start, endOffset: end } = element.sourceCodeLocation!.startTag!;
        const told = (name: string) => element.getAttribute(name) ?? undefined;
        return {
          ref: refOf(element),
          file,
          start,
          end,
          parent: refOf(element.parentElement),
          tag: element.tagName,
          id: told('id'),
          vnaId: told('data-vna-id'),
          classes: classesOf(element),
          compositionId: told('data-composition-id'),
          compositionSrc: told('data-composition-src'),
          src: told('src'),
          ...groupOf(element),
        };
      });
  });
}
