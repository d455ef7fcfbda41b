/*
 * Compares two versions of a page element by element and lists the differences as facts: added,
 * removed, moved, recoloured, restyled, retyped, animated and, for a film, its length. Both
 * versions are read first, then elements with a doubled key and rules of shared classes are
 * deleted from both in place, so nothing ambiguous reaches the comparison. What is left is paired
 * by key, or else by `matchRest`; pairs go through `compare`, the others are added or removed. The
 * walk over the new page counts on parents coming before their children, because a child asks
 * whether its parent has already been noted as added or moved.
 */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import type { FileEdit } from '@vantora/studio-contracts/runs/agentJob.ts';
import { pageElements, type PageElement } from './pageElements.ts';

/**
 * The `background` shorthand counts as a colour, but a bare `border` matches none of these
 * patterns and ends up as restyled.
 */
const colours = /^(?:color|fill|stroke|background(?:-color|-image)?|border(?:-\w+)?-color|outline-color|accent-color)$/;
const layout =
  /^(?:left|top|right|bottom|inset.*|width|height|(?:min|max)-(?:width|height)|margin.*|padding.*|position|display|flex.*|grid.*|align-.*|justify-.*|gap|order|transform|translate|rotate|scale|z-index)$/;
/**
 * Open at the end, so `transition-duration` or `animation-name` match as well.
 */
const motion = /^(?:animation|transition|offset)/;
const silent = /^(?:will-change|cursor|pointer-events|user-select|--vna-.*)$/;
/** Told by their own kinds, or of no interest to a person. */
const quietAttributes = new Set(['id', 'style', ATTRIBUTE.editId]);

const nameOf = ({ id, vnaId }: PageElement): FileEdit['name'] => ({ ...(id && { id }), ...(vnaId && { vna: vnaId }) });
const unique = (names: readonly string[]) => [...new Set(names)];

function changedKeys(before: ReadonlyMap<string, string>, after: ReadonlyMap<string, string>): string[] {
  // A key that one side lacks reads as undefined there and so counts as changed.
  return unique([...before.keys(), ...after.keys()]).filter((key) => before.get(key) !== after.get(key));
}

function compare(before: PageElement, after: PageElement, knowsTweens: boolean, parentMoved: boolean): FileEdit[] {
  const name = nameOf(after);
  const keys = changedKeys(before.rules, after.rules);
  // The property follows the first `|` of a rule's key. Without a `|` the whole key is the
  // property, since the search gives −1 and the cut starts at 0.
  const propertyOf = (key: string) => key.slice(key.indexOf('|') + 1);
  const ofClass = (pattern: RegExp) => keys.filter((key) => pattern.test(propertyOf(key)));
  const facts: FileEdit[] = [];

  const recoloured = ofClass(colours);
  if (recoloured.length) {
    // All changed colours are named in `props`, but `from` and `to` are those of the first one
    // alone.
    const [first] = recoloured;
    const props = unique(recoloured.map(propertyOf));
    facts.push({ kind: 'recoloured', props, name, from: before.rules.get(first!), to: after.rules.get(first!) });
  }
  // `layout` stands for a move that came from the parent; `pageChanges` leaves out a fact that has
  // nothing else.
  const moved = [...ofClass(layout).map(propertyOf), ...(parentMoved ? ['layout'] : [])];
  if (moved.length) facts.push({ kind: 'moved', props: unique(moved), name });

  // Tweens are compared by their text: one with `y: 9` that becomes `y: 5` is missing on either
  // side once, and both name `y`. Unless both scripts could be read, every tween of one side would
  // seem new or lost.
  const tweens = knowsTweens
    ? [...before.tweens, ...after.tweens].filter(([text]) => before.tweens.has(text) !== after.tweens.has(text))
    : [];
  const animated = unique([...ofClass(motion).map(propertyOf), ...tweens.flatMap(([, properties]) => properties)]);
  if (animated.length) facts.push({ kind: 'animated', props: animated, name });

  const others = keys
    .map(propertyOf)
    .filter((prop) => ![colours, layout, motion, silent].some((one) => one.test(prop)));
  // Another class is told by what its rules change, unless others have them too.
  const isTold = (key: string) => quietAttributes.has(key) || (key === 'class' && keys.length > 0);
  // A new class that changes no rule here still stays in the list, so the element is told as
  // restyled.
  const attributes = changedKeys(before.attributes, after.attributes).filter((key) => !isTold(key));
  // A page's own length has a kind of its own.
  const restyled = unique([...others, ...attributes.filter((key) => !(after.isRoot && key === ATTRIBUTE.duration))]);
  if (restyled.length) facts.push({ kind: 'restyled', props: restyled, name });

  if (before.ownText !== after.ownText) facts.push({ kind: 'retyped', name, from: before.ownText, to: after.ownText });
  return facts;
}

/** Elements whose key has changed with their text: the only ones of their tag under the same parent on both sides. */
function matchRest(before: ReadonlyMap<string, PageElement>, after: ReadonlyMap<string, PageElement>) {
  const places = (here: ReadonlyMap<string, PageElement>, there: ReadonlyMap<string, PageElement>) => {
    const found = new Map<string, PageElement | null>();
    for (const element of here.values()) {
      if (element.isTimed || !element.key.startsWith('text:') || there.has(element.key)) continue;
      const place = `${element.parent}\n${element.tag}`;
      // A second element of the same tag under the same parent makes the place null for good: with
      // two headings retyped, nobody can tell which was which.
      found.set(place, found.has(place) ? null : element);
    }
    return found;
  };
  const old = places(before, after);
  const matched = new Map<string, PageElement>();
  for (const [place, element] of places(after, before)) {
    const was = old.get(place);
    if (element && was) matched.set(element.key, was);
  }
  const rootOf = (here: ReadonlyMap<string, PageElement>) => [...here.values()].find(({ isRoot }) => isRoot);
  const [oldRoot, root] = [rootOf(before), rootOf(after)];
  // A root whose key has changed is still the same film, not one removed and another added.
  if (oldRoot && root && !before.has(root.key) && !after.has(oldRoot.key)) matched.set(root.key, oldRoot);
  return matched;
}

/** An agent that writes a page anew leaves the app's edit ids out: then they tell nothing, on either side. */
function readBoth(beforeHtml: string, afterHtml: string) {
  const read = (byEditId: boolean) =>
    [pageElements(beforeHtml, { byEditId }), pageElements(afterHtml, { byEditId })] as const;
  const both = read(true);
  const stamped = [...both[0].elements.keys()].filter((key) => key.startsWith('vna:'));
  // One lost edit id may be just a removed element. Several, with none found again, mean a
  // rewritten page, and both sides are then read without them.
  return stamped.length > 1 && !stamped.some((key) => both[1].elements.has(key)) ? read(false) : both;
}

/** What a person would say has changed between two versions of a page. `isFilm`: its length counts too. */
export function pageChanges(beforeHtml: string, afterHtml: string, { isFilm = false } = {}): FileEdit[] {
  const [before, after] = readBoth(beforeHtml, afterHtml);
  const knowsTweens = before.knowsTweens && after.knowsTweens;
  // A key doubled on one side goes from both; otherwise its single counterpart would look added or
  // removed.
  for (const key of [...before.doubled, ...after.doubled])
    for (const side of [before, after]) side.elements.delete(key);
  // The first to have a class is no other thing once a second one has it too.
  const shared = new Set([...before.shared, ...after.shared]);
  for (const { rules } of [...before.elements.values(), ...after.elements.values()])
    for (const key of rules.keys()) if (shared.has(key.slice(0, key.indexOf('|')))) rules.delete(key);
  // Must follow the deletions, or a doubled element could be paired after all.
  const matched = matchRest(before.elements, after.elements);
  const facts: FileEdit[] = [];
  const moved = new Set<string>();
  const added = new Set<string>();
  for (const element of after.elements.values()) {
    const was = before.elements.get(element.key) ?? matched.get(element.key);
    const { parent } = element;
    if (!was) {
      // Noted even when not told, so that what lies deeper inside a new element stays silent too.
      added.add(element.key);
      // What it says is all the name that an element without an id has.
      const says = !element.id && element.ownText && { to: element.ownText.slice(0, 80) };
      if (parent === null || !added.has(parent)) facts.push({ kind: 'added', name: nameOf(element), ...says });
      continue;
    }
    const own = compare(was, element, knowsTweens, parent !== null && moved.has(parent) && !element.isRoot);
    // What goes along with its parent is not told again.
    facts.push(...own.filter(({ kind, props }) => kind !== 'moved' || props!.some((prop) => prop !== 'layout')));
    // Looks at the unfiltered facts: a child that only went along passes the move on to its own
    // children.
    if (own.some(({ kind }) => kind === 'moved')) moved.add(element.key);
    if (isFilm && element.isRoot && beforeHtml !== afterHtml) {
      const [from, to] = [beforeHtml, afterHtml].map((html) => compositionFactsOf(html)?.duration ?? null);
      // A length that is unknown on either side is no change of length.
      if (from !== to && from !== null && to !== null) facts.push({ kind: 'length', name: nameOf(element), from, to });
    }
  }
  // Paired elements have a key that the new page lacks, so without this a retyped heading would
  // also be told as removed.
  const stillThere = new Set([...matched.values()].map(({ key }) => key));
  const removed = [...before.elements.values()].filter(({ key }) => !after.elements.has(key) && !stillThere.has(key));
  const gone = new Set(removed.map(({ key }) => key));
  // Only the outermost removed element is told. `gone` is complete before this loop, so order
  // plays no part here.
  for (const element of removed)
    if (element.parent === null || !gone.has(element.parent)) facts.push({ kind: 'removed', name: nameOf(element) });
  return facts;
}
