/*
 * Reduces one HTML page to a map of the elements that can be recognised again in another version
 * of it, each under a key taken from its id, edit id, role as root or text. The walk over the
 * document fills the map first. The style sheets and then the scripts are read afterwards, and
 * they add rules and tweens to the same PageElement objects, so both need the finished map. What
 * cannot be tied to one element is reported beside the map instead of guessed.
 */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { parseGsapScriptAcornForWrite } from '@vantora/core/gsap/parseScript.ts';
import { inlineScripts } from '@vantora/core/source/timelineScript.ts';
import { elementsIn, type HtmlDocument, isText, type HtmlElement } from '@vantora/parsers/html/document.ts';
import postcss from 'postcss';

export interface PageElement {
  /** The same in both versions of a page. */
  key: string;
  tag: string;
  id?: string;
  vnaId?: string;
  ownText: string;
  attributes: ReadonlyMap<string, string>;
  parent: string | null;
  isTimed: boolean;
  isRoot: boolean;
  /** Declarations that name this element alone: selector and property, to value. */
  rules: Map<string, string>;
  /** Each of its tweens as text, with the properties that it moves. */
  tweens: Map<string, string[]>;
}

const notShown = new Set('html head body title meta link base script style template noscript'.split(' '));

/**
 * Only the element's own text nodes count, so an edit inside a child leaves the parent's text
 * alone: `Hello <b>big</b> world` gives "Hello world".
 */
const textOf = (element: HtmlElement) =>
  element.childNodes
    .filter(isText)
    .map(({ value }) => value)
    .join(' ')
    .replaceAll(/\s+/g, ' ')
    .trim();

/**
 * The first that applies wins: id, edit id, root, then text. Text serves only for an element
 * without child elements, as in `text:p:Hi`, so rewording such an element gives it another key.
 * Undefined means that nothing tells it apart, and the caller leaves it out.
 */
function keyOf(element: HtmlElement, isRoot: boolean, ownText: string, byEditId: boolean): string | undefined {
  const editId = byEditId && element.getAttribute(ATTRIBUTE.editId);
  if (element.id) return `id:${element.id}`;
  if (editId) return `vna:${editId}`;
  if (isRoot) return 'root';
  return ownText && !element.children.length ? `text:${element.tagName}:${ownText}` : undefined;
}

/**
 * What can be told apart in a page, by key and in its order. `doubled`: keys that several elements have. `shared`:
 * selectors of classes that tell nothing of one element. `knowsTweens`: false for scripts that cannot be followed.
 */
export function pageElements(html: string, { byEditId = true } = {}) {
  const page = parseComposition(html);
  const root = page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  const elements = new Map<string, PageElement>();
  const doubled = new Set<string>();
  const keys = new Map<HtmlElement, string>();
  for (const element of elementsIn(page.documentElement)) {
    // The body may itself be the film.
    if (notShown.has(element.tagName) && element !== root) continue;
    const ownText = textOf(element);
    const key = keyOf(element, element === root, ownText, byEditId);
    if (key === undefined) continue;
    // The first element keeps the key. A later one gets no entry in `keys` either, so its children
    // look further up for a parent and its classes count as shared.
    if (elements.has(key)) {
      doubled.add(key);
      continue;
    }
    let parent = element.parentElement;
    // Wrappers without a key are skipped, so `parent` names the nearest ancestor that is in the
    // map. This relies on ancestors being met before their descendants.
    while (parent && !keys.has(parent)) parent = parent.parentElement;
    keys.set(element, key);
    elements.set(key, {
      key,
      tag: element.tagName,
      ...(element.id && { id: element.id }),
      ...(element.getAttribute(ATTRIBUTE.editId) && { vnaId: element.getAttribute(ATTRIBUTE.editId)! }),
      ownText,
      attributes: new Map(element.attrs.map(({ name, value }) => [name, value])),
      parent: parent ? keys.get(parent)! : null,
      isTimed: element.hasAttribute(ATTRIBUTE.start),
      isRoot: element === root,
      rules: declarationsOf(element.getAttribute('style') ?? ''),
      tweens: new Map(),
    });
  }
  const shared = readRules(page, elements, keys);
  return { elements, doubled, shared, knowsTweens: readTweens(html, elements) };
}

function declarationsOf(style: string): Map<string, string> {
  const rules = new Map<string, string>();
  try {
    // The wrapping rule makes bare declarations a whole style sheet for the parser. Nothing stands
    // before the bar, so `color:red` is kept as `|color` and cannot collide with `.title|color`
    // from a style sheet.
    postcss.parse(`a{${style}}`).walkDecls(({ prop, value }) => void rules.set(`|${prop}`, value));
  } catch {
    // a style that no browser reads either
  }
  return rules;
}

/** A class that several elements carry tells nothing of one of them: answers the selectors of those. */
function readRules(
  page: HtmlDocument,
  elements: Map<string, PageElement>,
  keys: ReadonlyMap<HtmlElement, string>,
): string[] {
  const bySelector = new Map<string, PageElement | null>();
  for (const element of elements.values()) if (element.id) bySelector.set(`#${element.id}`, element);
  const all = [...elementsIn(page.documentElement)];
  // The first carrier of a class claims it, and a second one turns the entry to null for good. A
  // carrier without a key gives null at once. The Set keeps `class="a a"` from making an element
  // share a class with itself.
  for (const element of all)
    for (const name of new Set(element.getAttribute('class')?.split(/\s+/).filter(Boolean)))
      bySelector.set(`.${name}`, bySelector.has(`.${name}`) ? null : (elements.get(keys.get(element) ?? '') ?? null));
  for (const style of all.filter(({ tagName }) => tagName === 'style')) {
    try {
      postcss.parse(style.textContent).walkRules((rule) => {
        for (const selector of rule.selectors) {
          // Only a selector that is exactly one id or one class is found here; `.card .title` or
          // `.title:hover` matches nothing and is passed over.
          const element = bySelector.get(selector);
          if (element) rule.walkDecls(({ prop, value }) => void element.rules.set(`${selector}|${prop}`, value));
        }
      });
    } catch {
      // the same
    }
  }
  return [...bySelector].flatMap(([selector, element]) => (element ? [] : [selector]));
}

function readTweens(html: string, elements: Map<string, PageElement>): boolean {
  const byId = new Map([...elements.values()].flatMap((element) => (element.id ? [[`#${element.id}`, element]] : [])));
  for (const { text } of inlineScripts(html)) {
    if (!text.includes('gsap')) continue;
    const script = parseGsapScriptAcornForWrite(text);
    // Tweens of earlier scripts stay in the elements when this gives up, so `tweens` is complete
    // only if the answer is true.
    if (!script) return false;
    for (const { animation: tween } of script.located) {
      if (tween.hasUnresolvedSelector || tween.hasPartialSelector || tween.hasUnresolvedKeyframes) return false;
      if (tween.durationUnresolved) return false;
      // These fields stay out of the text, so tweens that differ in nothing else get the same
      // text.
      const {
        id: _,
        position: _position,
        resolvedStart: _start,
        implicitPosition: _implicit,
        provenance: _from,
        ...rest
      } = tween;
      const frames = tween.keyframes?.keyframes.map(({ properties }) => properties) ?? [];
      const properties = Object.keys(Object.assign({}, tween.properties, tween.fromProperties, ...frames) as object);
      // A target that is not the plain `#id` of a known element is dropped without making the
      // answer false.
      byId.get(tween.targetSelector)?.tweens.set(sortedJson(rest), properties);
    }
  }
  return true;
}

/**
 * Keys are sorted at every depth, so `{y:1,x:2}` and `{x:2,y:1}` give the same text. Arrays keep
 * their order, since it carries meaning.
 */
const sortedJson = (value: unknown) =>
  JSON.stringify(value, (_key, part: unknown) =>
    part && typeof part === 'object' && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).toSorted(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  );
