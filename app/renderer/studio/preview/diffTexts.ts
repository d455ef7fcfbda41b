import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { HtmlDocument, isElement, isText, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { splitStyleDeclarations } from '@vantora/parsers/html/styleDeclarations.ts';

/** What one element of a running film must become to be as its new text says. */
export interface ElementChange {
  vnaId: string;
  styles: [property: string, value: string | null][];
  attributes: [name: string, value: string | null][];
  html?: string;
}

export interface PageDifference {
  elements: ElementChange[];
  /** The new timeline script; absent where it is as before. */
  script?: string;
}

const TEXT_MARKUP = new Set('a b br em i mark small span strong sub sup u wbr'.split(' '));

/**
 * What to change in a running film so that it shows the new text of its page. Null where that takes more than changed
 * attributes, words and tweens: then the page must be loaded anew.
 */
export function diffTexts(before: string, after: string): PageDifference | null {
  const elements: ElementChange[] = [];
  const scripts = { before: findTimelineScript(before)?.text, after: findTimelineScript(after)?.text };
  const same = compare(new HtmlDocument(before).documentElement, new HtmlDocument(after).documentElement);
  if (!same) return null;
  return { elements, ...(scripts.after !== scripts.before && { script: scripts.after ?? '' }) };

  /** False: the trees differ in more than can be shown in place. */
  function compare(was: HtmlElement, now: HtmlElement): boolean {
    if (was.tagName !== now.tagName) return false;
    const change = changeOf(was, now);
    if (was.tagName === 'script' || was.tagName === 'style') {
      const text = now.textContent;
      return !change && (was.textContent === text || text === scripts.after);
    }
    const vnaId = now.getAttribute(names.editId);
    if (change) {
      if (!vnaId) return false;
      elements.push({ vnaId, ...change });
    }
    if (was.innerHTML === now.innerHTML) return true;
    if (vnaId && [was, now].every((element) => isWords(element))) {
      const known = elements.find((element) => element.vnaId === vnaId);
      if (known) known.html = now.innerHTML;
      else elements.push({ vnaId, styles: [], attributes: [], html: now.innerHTML });
      return true;
    }
    const [old, fresh] = [was.children, now.children];
    const words = (element: HtmlElement) => element.childNodes.filter(isText).map(({ value }) => value.trim());
    return (
      old.length === fresh.length &&
      words(was).join('\n') === words(now).join('\n') &&
      old.every((child, at) => compare(child, fresh[at]!))
    );
  }
}

function isWords(element: HtmlElement): boolean {
  return element.childNodes.every((node) => !isElement(node) || (TEXT_MARKUP.has(node.tagName) && isWords(node)));
}

function changeOf(was: HtmlElement, now: HtmlElement): Pick<ElementChange, 'styles' | 'attributes'> | undefined {
  const attributes = differences(attributesOf(was), attributesOf(now));
  // Animations write into the same attribute of the running film, so styles go one by one.
  const styles = differences(stylesOf(was), stylesOf(now));
  return attributes.length || styles.length ? { styles, attributes } : undefined;
}

function attributesOf({ attrs }: HtmlElement): Map<string, string> {
  return new Map(attrs.filter(({ name }) => name !== 'style').map(({ name, value }) => [name, value]));
}

function stylesOf(element: HtmlElement): Map<string, string> {
  return new Map(
    splitStyleDeclarations(element.getAttribute('style') ?? '').flatMap((declaration) => {
      const [name = '', ...value] = declaration.split(':');
      return value.length ? [[name.trim(), value.join(':').trim()]] : [];
    }),
  );
}

function differences(was: Map<string, string>, now: Map<string, string>): [string, string | null][] {
  const changed = [...now].filter(([name, value]) => was.get(name) !== value);
  const removed = [...was.keys()].filter((name) => !now.has(name)).map((name): [string, null] => [name, null]);
  return [...changed, ...removed];
}
