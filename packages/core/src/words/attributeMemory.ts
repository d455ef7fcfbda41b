/** Attributes that word edits change for a while: what they said before is kept beside them, and comes back as it was written. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { z } from 'zod';
import type { OpenSource } from '../source/openSource.ts';

type Texts = Record<string, string | null>;
const texts = z.record(z.string(), z.string().nullable());

function remembered(element: HtmlElement): Texts {
  try {
    return texts.parse(JSON.parse(element.getAttribute(WORD_ATTRIBUTES.was) ?? '{}'));
  } catch {
    return {};
  }
}

function remember(source: OpenSource, element: HtmlElement, was: Texts): void {
  source.setAttribute(element, WORD_ATTRIBUTES.was, Object.keys(was).length > 0 ? JSON.stringify(was) : null);
}

/** The text that an attribute has where no word edit has changed it. */
export function ownText(element: HtmlElement, name: string): string | null {
  const was = remembered(element);
  return Object.hasOwn(was, name) ? was[name]! : element.getAttribute(name);
}

/** `value` for as long as a cut needs it; undefined: the element's own text again. */
export function lend(source: OpenSource, element: HtmlElement, name: string, value: string | null | undefined): void {
  const { [name]: own, ...others } = remembered(element);
  if (value === undefined) {
    if (own === undefined) return;
    source.setAttribute(element, name, own);
    remember(source, element, others);
  } else {
    if (element.getAttribute(name) === value) return;
    if (own === undefined) remember(source, element, { ...others, [name]: element.getAttribute(name) });
    source.setAttribute(element, name, value);
  }
}
