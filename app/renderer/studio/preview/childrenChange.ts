import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { elementsIn, isText, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { ChildrenChange } from '@vantora/studio-contracts/preview/requests.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';

interface Parts {
  /** Compares what is there before and after; false where a difference cannot be shown. */
  compare: (was: HtmlElement, now: HtmlElement) => boolean;
  /** Addresses of the media that the page has played before. */
  recordings: ReadonlySet<string | null>;
}

/**
 * Clips that have come into an element and gone from it: sounds and videos, and whatever a cut of words has put into a
 * template or taken out of one. Null where anything else has, or where the others have changed places.
 */
export function childrenChange(
  was: HtmlElement,
  now: HtmlElement,
  { compare, recordings }: Parts,
): (ChildrenChange & { hasNewTargets: boolean }) | null {
  if (hasWords(was) || hasWords(now)) return null;
  const [old, fresh] = [byKey(was), byKey(now)];
  const isCutTo = (key: string, others: ReadonlyMap<string, HtmlElement>) => others.has(CUT + key);
  const gone = [...old].filter(([key]) => !fresh.has(key));
  const come = [...fresh].filter(([key]) => !old.has(key));
  const canGo = gone.every(([key, element]) => isMedium(element) || key.startsWith(CUT) || isCutTo(key, fresh));
  const canCome = come.every(
    ([key, element]) =>
      key.startsWith(CUT) || (isPlain(element, recordings) && (isMedium(element) || isCutTo(key, old))),
  );
  const kept = [...fresh].filter(([key]) => old.has(key));
  const isInOrder = kept.map(([key]) => key).join() === [...old.keys()].filter((key) => fresh.has(key)).join();
  if (!canGo || !canCome || !isInOrder || !kept.every(([key, element]) => compare(old.get(key)!, element))) return null;

  const all = [...fresh.values()];
  const idAfter = (element: HtmlElement) =>
    all
      .slice(all.indexOf(element) + 1)
      .map(idOf)
      .find(Boolean) ?? null;
  return {
    gone: gone.map(([, element]) => idOf(element)),
    come: come.map(([, element]) => ({ html: element.outerHTML, before: idAfter(element) })),
    hasNewTargets: come.some(([key, element]) => !key.startsWith(CUT) && !isMedium(element)),
  };
}

const CUT = 'cut ';
const isMedium = ({ localName }: HtmlElement) => localName === 'video' || localName === 'audio';
const hasWords = ({ childNodes }: HtmlElement) => childNodes.some((node) => isText(node) && node.value.trim() !== '');
const isCut = (element: HtmlElement) => element.hasAttribute(WORD_ATTRIBUTES.cut);

/** A template goes by what lies in it. */
function idOf(element: HtmlElement): string {
  const named = isCut(element) ? element.content?.childNodes.find((node) => 'tagName' in node) : element;
  return (named as HtmlElement | undefined)?.getAttribute(names.editId) ?? '';
}

/** What has no edit id of its own, such as a script, is known by its place among its kind. */
function byKey({ children }: HtmlElement): Map<string, HtmlElement> {
  const counts = new Map<string, number>();
  return new Map(
    children.map((element) => {
      const id = idOf(element);
      if (id) return [isCut(element) ? CUT + id : id, element];
      const count = (counts.get(element.localName) ?? 0) + 1;
      counts.set(element.localName, count);
      return [`${element.localName} ${count}`, element];
    }),
  );
}

const BUILT = 'script style link iframe canvas object embed'.split(' ');
const MADE_OF = [names.compositionId, names.compositionSrc, names.lottieSource];

/** It is in the page as it stands in the file: neither compiler nor scripts make anything of it. */
const isPlain = (element: HtmlElement, recordings: ReadonlySet<string | null>) =>
  [element, ...elementsIn(element)].every(
    (one) =>
      !BUILT.includes(one.localName) &&
      !MADE_OF.some((name) => one.hasAttribute(name)) &&
      (!isMedium(one) || recordings.has(one.getAttribute('src'))),
  );
