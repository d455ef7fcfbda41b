/*
 * Carries out the operations on elements, variables, metadata and class rules by editing the
 * source text of an opened page. Handlers look up their targets, then either leave edits on the
 * page or return the new HTML, with meta if there is something to tell. Removal is the most
 * involved: it also settles start times, tweens and scripts that depended on what goes. Variable
 * operations meet in declare and removeVariable, which keep the declaration and its mirrored value
 * together. Attribute names and values are checked before anything is written.
 */
import { idSelector, idSelectorPattern } from '@vantora/core/contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as names, freshEditId } from '@vantora/core/contract/names.ts';
import { parseStartExpression } from '@vantora/core/contract/startExpression.ts';
import type { CompositionVariable } from '@vantora/core/contract/variables.ts';
import { parseForWrite } from '@vantora/core/gsap/scriptPatch.ts';
import { removeTweensOf } from '@vantora/core/gsap/writeTweens.ts';
import { sanitizeHtmlFragment } from '@vantora/core/source/sanitizeMarkup.ts';
import { hiddenCopy, scriptReaches } from '@vantora/core/source/standIn.ts';
import { editTimelineScript, findTimelineScript, inlineScripts } from '@vantora/core/source/timelineScript.ts';
import { createRuntimeStartTimeResolver } from '@vantora/core/timing/startTimeResolver.ts';
import { setClassRuleStyles } from '@vantora/parsers/css/classRules.ts';
import { elementsIn, parseHtmlFragment, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { setTagStyleProperty } from '@vantora/parsers/html/patchTag.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import { openPage, type ElementName, type SessionPage } from './elements.ts';
import { targetsOf, type Handlers, type Targeted } from './operationKinds.ts';
import { FIELDS } from './patchPaths.ts';
import { declarationsOf, isDeclaration, mirrorValue, writeDeclaration } from './variables.ts';
import { insertElement, writeMetadata, writeStylesheet, writeText } from './writePatches.ts';

/** Null removes a property. */
type Styles = Readonly<Record<string, string | null>>;

/**
 * Each key is the type of an operation and its value the fields that come with it;
 * elementOperations must have a handler for each.
 */
export interface ElementOperations {
  setStyle: Targeted<{ styles: Styles }>;
  setText: Targeted<{ value: string }>;
  setAttribute: Targeted<{ name: string; value: string | null }>;
  setHold: Targeted<{ hold: { start: number; end: number; fill: string } }>;
  /**
   * The coordinates are the new values themselves, not distances from the old ones.
   */
  moveElement: Targeted<{ x: number; y: number }>;
  /** Tweens that moved nothing but the element go too. */
  removeElement: Targeted<object>;
  /**
   * Only the first element of the markup is used, with all that lies in it.
   */
  addElement: { parent: string | null; index: number; html: string };
  /** One after another, each to its place among its siblings. */
  reorderElements: { entries: readonly { target: ElementName; index: number }[] };
  /**
   * Fields left out keep what the page says.
   */
  setCompositionMetadata: { width?: number; height?: number; duration?: number };
  setVariableValue: { id: string; value: unknown };
  declareVariable: { declaration: CompositionVariable };
  updateVariableDeclaration: { id: string; declaration: CompositionVariable };
  removeVariableDeclaration: { id: string };
  removeVariable: { id: string };
  setClassStyle: { selector: string; styles: Styles };
}

export const elementOperations: Handlers<ElementOperations> = {
  setStyle(page, { target, styles }) {
    for (const element of targetsOf(page, target)) {
      // Every property is a tag edit of its own, so properties not named here are left as they
      // are.
      for (const [name, value] of Object.entries(styles))
        page.editTag(element, (tag) => setTagStyleProperty(tag, propertyName(name), value));
    }
  },
  setText: (page, { target, value }) => writeText(page, targetsOf(page, target), value),

  setAttribute(page, { target, name, value }) {
    // Comes before the loop, so that a refused name or value throws with no target touched.
    checkAttribute(name, value);
    for (const element of targetsOf(page, target)) {
      // The mixer knows a recording by its id: one without is silent in the rendered film.
      const needsId = name === 'src' && value !== null && /^(?:video|audio)$/.test(element.localName) && !element.id;
      // Only media that are given a source and have no id yet get one; an existing id is kept.
      if (needsId) page.setAttribute(element, 'id', freeMediaId(page, element));
      page.setAttribute(element, name, value);
    }
  },

  setHold(page, { target, hold }) {
    for (const element of targetsOf(page, target)) {
      // Writes attributes that setAttribute refuses as reserved, so holds have to come through
      // here.
      for (const field of ['start', 'end', 'fill'] as const)
        page.setAttribute(element, FIELDS.hold[field], String(hold[field]));
    }
  },

  moveElement(page, { target, ...to }) {
    for (const element of targetsOf(page, target)) {
      for (const axis of ['x', 'y'] as const) {
        const base = `data-vna-edit-base-${axis}`;
        // The base is written once, by the first move. With data-x at 40, moves to 100 and then to
        // 70 leave the base at 40; an element without the attribute gets the base 0.
        if (!element.hasAttribute(base)) page.setAttribute(element, base, element.getAttribute(`data-${axis}`) ?? '0');
        page.setAttribute(element, `data-${axis}`, String(to[axis]));
      }
    }
  },

  removeElement(page, { target }) {
    const all = targetsOf(page, target);
    // A target inside another target goes with it; cutting it out separately would edit a range
    // that is itself removed.
    const outermost = all.filter((element) => !all.some((other) => [...elementsIn(other)].includes(element)));
    // Everything inside the targets counts as gone too, because scripts and start times may refer
    // to it.
    const gone = new Set(all.flatMap((element) => [element, ...elementsIn(element)]));
    // A page may give several things one id: what stays goes on moving.
    const left = [...elementsIn(page.page.documentElement)].filter((element) => !gone.has(element));
    // Has to run while the elements are still there, since their ends are needed to work out the
    // seconds.
    stayWithout(gone, left, page);
    const kept = new Set(left.flatMap(ownSelectors));
    // A selector that something remaining also answers to is dropped from the list, so the tweens
    // on it survive.
    const own = [...gone].flatMap(ownSelectors).filter((selector) => !kept.has(selector));
    // Whatever a script finds by way of them, such as "#card h2", is gone with them.
    const ids = [...gone].flatMap(({ id }) => (id && !kept.has(idSelector(id)) ? idSelectorPattern(id) : []));
    // Each part between commas must lead through an id that is gone: with card removed, "#card h2,
    // #card p" is dead, but "#card h2, #title" is not while title stays. Selectors with a
    // parenthesis are left alone, because a comma inside it would split them wrongly.
    const isDead = (selector: string) =>
      !selector.includes('(') && selector.split(',').every((part) => ids.some((id) => id.test(part)));
    // When there is no script, or it cannot be parsed, no aims are collected and only the
    // elements' own selectors are used.
    const tweens = parseForWrite(findTimelineScript(page.html)?.text ?? '')?.located ?? [];
    const aims = tweens.map(({ animation }) => animation.targetSelector);
    const selectors = new Set([...own, ...aims.filter(isDead)]);
    // Used twice: on the page as read, to see which scripts still reach an element once its tweens
    // are gone, and on the edited text for the result.
    const withoutTweens = (script: string) => removeTweensOf(script, selectors);
    const scripts = inlineScripts(editTimelineScript(page.html, withoutTweens));
    for (const element of outermost) {
      // If a remaining script still reaches the element, a hidden copy takes its place, so that
      // the script goes on finding something.
      const standIn = scripts.some(({ text }) => scriptReaches(text, element)) && hiddenCopy(page.outer(element));
      if (standIn) page.insertAfter(element, standIn);
      page.remove(element);
    }
    // The tweens are taken out of the text that already holds the removals and the settled starts.
    return editTimelineScript(page.text(), withoutTweens);
  },

  addElement(page, { parent, index, html }) {
    const [element] = parseHtmlFragment(sanitizeHtmlFragment(html));
    // Markup without an element, or a parent that is not found, leaves the page unchanged and
    // gives no new id.
    if (!element || (parent !== null && !page.lookUp(parent))) return page.html;
    // Edit ids that came with the markup are overwritten, so a pasted copy does not share them
    // with its original.
    for (const part of [element, ...elementsIn(element)])
      part.setAttribute(
        names.editId,
        freshEditId((id) => page.html.includes(id)),
      );
    const written = insertElement(page, { html: element.outerHTML, parentId: parent, siblingIndex: index });
    return { html: written, meta: { newId: element.getAttribute(names.editId)! } };
  },

  reorderElements: (first, { entries }) =>
    entries.reduce((html, { target, index }, at) => {
      // The offsets of a page fit only the text it was read from, so after the first entry each
      // one opens the text the previous entry returned.
      const page = at === 0 ? first : openPage(html);
      const element = page.lookUp(target);
      const siblings = element?.parentElement?.children ?? [];
      // Out-of-range places are brought to the nearest end: among three siblings, 9 becomes 2 and
      // -1 becomes 0.
      const wanted = Math.min(Math.max(0, index), siblings.length - 1);
      if (!element || siblings[wanted] === element) return html;
      // Each takes the text of its neighbour, so the page keeps its lines.
      const order = siblings.filter((sibling) => sibling !== element).toSpliced(wanted, 0, element);
      // All texts are read before the first range is edited. Moving c to the front of a, b, c
      // writes c, a, b into the three old ranges, and the blanks between them stay where they
      // were.
      const texts = order.map((sibling) => page.outer(sibling));
      siblings.forEach((sibling, place) => {
        const { startOffset, endOffset } = sibling.sourceCodeLocation!;
        // Siblings whose place is unchanged are not rewritten.
        if (sibling !== order[place]) page.editRange(startOffset, endOffset, texts[place]!);
      });
      return page.text();
    }, first.html),

  setCompositionMetadata(page, values) {
    for (const field of ['width', 'height', 'duration'] as const)
      if (values[field] !== undefined) writeMetadata(page, field, String(values[field]));
  },

  setVariableValue(page, { id, value }) {
    const declared = declarationsOf(page).find((variable) => variable.id === id);
    // The rest of the declaration is kept and only the default replaced; an id that is not
    // declared changes nothing.
    if (declared) declare(page, { ...declared, default: value }, declared);
  },
  declareVariable(page, { declaration }) {
    // An id that is already declared is left as it is; changing it takes
    // updateVariableDeclaration.
    const isNew = isDeclaration(declaration) && !declarationsOf(page).some(({ id }) => id === declaration.id);
    if (isNew) declare(page, declaration);
  },
  updateVariableDeclaration(page, { id, declaration }) {
    const declared = declarationsOf(page).find((variable) => variable.id === id);
    // The id cannot be changed this way: a declaration with another id is ignored, as is one for
    // an unknown variable.
    if (declared && isDeclaration(declaration) && declaration.id === id) declare(page, declaration, declared);
  },
  removeVariableDeclaration: removeVariable,
  removeVariable,

  setClassStyle(page, { selector, styles }) {
    const named = Object.fromEntries(Object.entries(styles).map(([name, value]) => [propertyName(name), value]));
    // Reads the first style element only; a page without one starts from an empty stylesheet.
    const css = page.page.querySelector('style')?.textContent ?? '';
    const changed = setClassRuleStyles(css, selector, named);
    return changed === css ? page.html : writeStylesheet(page, changed);
  },
};

/** What begins where something ends that is taken out goes on beginning at that second. */
function stayWithout(gone: ReadonlySet<HtmlElement>, left: readonly HtmlElement[], page: SessionPage) {
  // A start may refer to an element by its id or by its composition id, so both are gathered.
  const ended = new Set([...gone].flatMap((element) => [element.id, element.getAttribute(names.compositionId)]));
  const resolver = createRuntimeStartTimeResolver({ documentRef: page.page });
  // All seconds are worked out before any is written, so no result depends on a start that has
  // just been replaced.
  const starts = left.flatMap((element): [HtmlElement, number][] => {
    const start = parseStartExpression(element.getAttribute(names.start));
    if (start?.kind !== 'reference' || !ended.has(start.refId)) return [];
    // Starts are written relative to the host: a clip that resolves to second 7 in a host starting
    // at 2 gets 5.
    return [[element, resolver.resolveStartForElement(element) - resolver.resolveHostStartForElement(element)]];
  });
  for (const [element, start] of starts) page.setAttribute(element, names.start, String(roundForSource(start)));
}

function declare(page: SessionPage, declaration: CompositionVariable, before?: CompositionVariable) {
  if (JSON.stringify(declaration) === JSON.stringify(before)) return;
  writeDeclaration(page, declaration.id, declaration);
  // A change of label or type alone does not touch the mirrored value. For a new variable there is
  // no earlier default, so any default it has is mirrored.
  if (JSON.stringify(declaration.default) !== JSON.stringify(before?.default))
    mirrorValue(page, declaration.id, declaration.default);
}

function removeVariable(page: SessionPage, { id }: { id: string }) {
  // Without a declaration nothing is touched, not even a value that happens to be written under
  // this id.
  if (!declarationsOf(page).some((variable) => variable.id === id)) return;
  writeDeclaration(page, id, null);
  mirrorValue(page, id, null);
}

/** "backgroundColor" as a style attribute says it; a custom property is its author's own word. */
const propertyName = (name: string) =>
  name.startsWith('--') ? name : name.replaceAll(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

/** What a script calls this element and no other. */
export function ownSelectors(element: HtmlElement): string[] {
  // JSON quoting escapes quotes and backslashes in the id, so the selector stays in one piece.
  const editId = element.getAttribute(names.editId);
  return [
    ...(element.id ? [idSelector(element.id)] : []),
    ...(editId ? [`[${names.editId}=${JSON.stringify(editId)}]`] : []),
  ];
}

function freeMediaId({ page }: SessionPage, { localName }: HtmlElement): string {
  let number = 1;
  // Takes the lowest free number: with video-1 and video-2 on the page, the answer is video-3.
  while (page.getElementById(`${localName}-${number}`)) number += 1;
  return `${localName}-${number}`;
}

/**
 * Attributes with operations of their own, or by which elements and compositions are identified; a
 * plain write would go past the rules of those operations.
 */
const RESERVED = new Set<string>([
  ...Object.values(FIELDS).flatMap((fields) => Object.values(fields)),
  names.editId,
  names.compositionId,
]);
const ADDRESSES = new Set('href src srcset poster action formaction data background xlink:href'.split(' '));
/**
 * Looks at the beginning only and ignores case: data:text/html is refused, while data:image/png
 * passes.
 */
const UNSAFE_ADDRESS = /^(?:javascript:|vbscript:|data:(?:text\/html|application\/xhtml))/i;

function checkAttribute(name: string, value: string | null): void {
  // HTML attribute names ignore case, so "OnClick" has to be judged like "onclick".
  const lower = name.toLowerCase();
  if (RESERVED.has(lower)) {
    throw new Error(
      `setAttribute: "${name}" is a reserved composition attribute and cannot be reassigned. Use the appropriate typed method (setTiming, setHold, etc.) instead.`,
    );
  }
  // Goes by the prefix and not by a list of events, so every name beginning with "on" is refused;
  // "data-on" is not.
  if (lower.startsWith('on') || lower === 'srcdoc') {
    throw new Error(
      `setAttribute: event-handler attributes ("${name}") are not permitted: they produce executable HTML that cannot be safely serialized.`,
    );
  }
  // A name is written as it is: with a blank or a quote in it, it would be several.
  if (!/^[^\s"'<>/=]+$/.test(name)) throw new Error(`setAttribute: "${name}" is no name of an attribute.`);
  // Browsers read over blanks and control characters inside a scheme.
  if (ADDRESSES.has(lower) && UNSAFE_ADDRESS.test(value?.replaceAll(/[^!-~]/g, '') ?? ''))
    throw new Error(`setAttribute: unsafe URI value for "${name}".`);
}
