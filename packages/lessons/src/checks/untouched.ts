import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { type Check, textsIn, unverified, verdict } from './check.ts';
import { type Film, findIn } from './film.ts';
import { rulesFor } from './styleText.ts';
import { tweensOf } from './timeline.ts';

/** The scenes that nobody has asked about are as they were. */
export const untouched: Check = ({ film, starter }, parameters) => {
  if (!starter) return unverified("Couldn't find the starting piece to compare with.");
  const changed = textsIn(parameters, 'selectors').filter(
    (selector) => fingerprint(film, selector) !== fingerprint(starter, selector),
  );
  if (!changed.length) return verdict(true, 'The scenes you left alone are unchanged.');
  return verdict(false, `${changed.join(', ')} changed too. Name the scene you mean and say exactly what changes.`);
};

/** How the elements look and move: no matter how the page around them is written by now. */
function fingerprint(film: Film, selector: string): string {
  const tweens = tweensOf(film);
  const found = findIn(film, selector).map(({ element, in: page }) => ({
    markup: markupOf(element),
    rules: element.id === '' ? [] : rulesFor(page.page, element.id).map((rule) => [...rule].map(String).toSorted()),
    motion: tweens
      .filter(({ elements }) => elements.includes(element))
      .map(({ animation: { ease, fromProperties, method, properties }, duration, start }) => [
        ...[method, start, duration, ease],
        ...[fromProperties, properties].map((values) =>
          Object.entries(values ?? {})
            .map(String)
            .toSorted(),
        ),
      ]),
  }));
  return JSON.stringify(found);
}

/** The app gives each element an id for edits as soon as the film is opened. */
function markupOf(element: HtmlElement): unknown {
  const attributes = element.attrs.filter(({ name }) => name !== ATTRIBUTE.editId);
  const inside = element.children.length ? element.children.map(markupOf) : [];
  const own = element.childNodes.flatMap((node) => ('value' in node ? node.value.replaceAll(/\s+/g, ' ').trim() : []));
  return [
    element.tagName,
    attributes.map(({ name, value }) => `${name}=${value}`).toSorted(),
    own.filter(Boolean),
    inside,
  ];
}
