/**
 * Operations change the text; what they did is read from the page before and after. So no operation can tell of something
 * other than it has done, and each has its inverse without a line of its own.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { isText, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { inlineStylesOf, ownTextOf, type SessionPage } from './elements.ts';
import { FIELDS, pathOf, type ElementRecord, type PatchPlace, type SessionPatch } from './patchPaths.ts';
import { declarationsOf } from './variables.ts';

/** Values by their paths. */
type Values = Map<string, unknown>;

/** All that patches can speak of, taken before the page is changed. */
export interface PageState {
  /**
   * Keeps the order of page.named; leaving() relies on a parent coming before what lies in it.
   */
  elements: Map<string, { record: ElementRecord; values: Values }>;
  values: Values;
}

export interface Change {
  /**
   * Removed elements come first, then added ones, then single values of elements, then those of
   * the whole page.
   */
  forward: SessionPatch[];
  /** For each of them the patch that takes it back, in the same order. */
  inverse: SessionPatch[];
}

/**
 * Works in two passes: the places of all children are noted parent by parent, then each named
 * element gets its record from its source text and its place. Unnamed siblings count towards the
 * index too.
 */
export function readState(page: SessionPage): PageState {
  const places = new Map<HtmlElement, Omit<ElementRecord, 'html'>>();
  for (const parent of new Set([...page.named.values()].map(({ parentElement }) => parentElement))) {
    // Blank text between tags does not count as words, so indented markup gets no node index.
    const hasWords = parent?.childNodes.some((node) => isText(node) && node.value.trim() !== '');
    parent?.children.forEach((child, siblingIndex) => {
      const place = { parentId: page.nameOf(parent) ?? null, siblingIndex };
      places.set(child, { ...place, ...(hasWords && placeAmongWords(page, parent, child)) });
    });
  }
  const elements: PageState['elements'] = new Map();
  for (const [id, element] of page.named) {
    const { startOffset = 0, endOffset = 0 } = element.sourceCodeLocation ?? {};
    // An element without a parent element, such as the root of the document, falls back to this
    // place.
    const place = places.get(element) ?? { parentId: null, siblingIndex: 0 };
    const record = { html: page.html.slice(startOffset, endOffset), ...place };
    elements.set(id, { record, values: valuesOf(id, element, element === page.root) });
  }
  return { elements, values: valuesOfWhole(page) };
}

function placeAmongWords({ html }: SessionPage, { childNodes }: HtmlElement, child: HtmlElement) {
  const childNodeIndex = childNodes.indexOf(child);
  const before = childNodes[childNodeIndex - 1];
  // Cut from the source and not taken from the node's value, so entities keep the spelling they
  // were written with.
  const written = before && isText(before) ? before.sourceCodeLocation : undefined;
  return { childNodeIndex, ...(written && { wordsBefore: html.slice(written.startOffset, written.endOffset) }) };
}

/**
 * The inverses are meant to be applied from last to first. Each pair is added together, which
 * keeps both lists equally long and in step.
 */
export function describeChange(before: PageState, after: PageState): Change {
  const change: Change = { forward: [], inverse: [] };
  const add = (forward: SessionPatch, inverse: SessionPatch) => {
    change.forward.push(forward);
    change.inverse.push(inverse);
  };
  const compare = (was: Values, now: Values) => {
    // A path missing on one side becomes a removal there: a style that is new gives replace
    // forward and remove as its inverse.
    const to = (path: string, values: Values): SessionPatch =>
      values.has(path) ? { op: 'replace', path, value: values.get(path) } : { op: 'remove', path };
    for (const path of new Set([...was.keys(), ...now.keys()])) {
      if (!isSame(was.get(path), now.get(path))) add(to(path, now), to(path, was));
    }
  };

  // What has changed its place goes, and comes again; what lies in it goes along.
  const moved = movedIds(before, after);
  const [gone, come] = [leaving(before, after, moved), leaving(after, before, moved)];
  // Removed back to front, so that the inverses, read backwards, put siblings in again from first
  // to last.
  for (const [path, value] of gone.outermost.toReversed()) add({ op: 'remove', path }, { op: 'add', path, value });
  for (const [path, value] of come.outermost) add({ op: 'add', path, value }, { op: 'remove', path });
  for (const [id, { values }] of after.elements) {
    // Elements that came as a whole bring their values with them. Any id unknown to the earlier
    // state is among those, so this lookup finds its element.
    if (!come.all.has(id)) compare(before.elements.get(id)!.values, values);
  }
  compare(before.values, after.values);
  return change;
}

/**
 * Objects are compared by their JSON, so the same keys in another order count as a change.
 */
const isSame = (one: unknown, other: unknown) =>
  one === other || (typeof one === 'object' && JSON.stringify(one) === JSON.stringify(other));

function leaving(from: PageState, to: PageState, moved: ReadonlySet<string>) {
  const all = new Set<string>();
  const outermost: [path: string, record: ElementRecord][] = [];
  for (const [id, { record }] of from.elements) {
    // What lies in a leaving element is marked as leaving but gets no patch of its own, because
    // its parent's record holds its text.
    const isCarried = record.parentId !== null && all.has(record.parentId);
    if (!isCarried && to.elements.has(id) && !moved.has(id)) continue;
    all.add(id);
    if (!isCarried) outermost.push([pathOf({ kind: 'element', id }), record]);
  }
  return { all, outermost };
}

/** Those in another parent, or at another place among the siblings that have stayed. */
function movedIds(before: PageState, after: PageState): Set<string> {
  // An id found in only one state has no parent in the other, so it does not count as staying.
  const stays = (id: string) => before.elements.get(id)?.record.parentId === after.elements.get(id)?.record.parentId;
  const ranks = ({ elements }: PageState) => {
    const counts = new Map<string | null, number>();
    const ranked = [...elements].filter(([id]) => stays(id));
    return new Map(
      ranked.map(([id, { record }]) => {
        // Ranks count only siblings that stay, so an insertion moves nobody: from a, b to x, a, b
        // the ranks of a and b remain 1 and 2. Taking c to the front of a, b, c changes all three
        // ranks, and all three count as moved.
        counts.set(record.parentId, (counts.get(record.parentId) ?? 0) + 1);
        return [id, counts.get(record.parentId)];
      }),
    );
  };
  const [was, now] = [ranks(before), ranks(after)];
  return new Set([...after.elements.keys()].filter((id) => !stays(id) || was.get(id) !== now.get(id)));
}

/**
 * Turns the field tables round, from attribute name to kind and field, so that timing and hold
 * attributes get their own paths instead of plain attribute paths.
 */
const placesByAttribute = new Map(
  (['timing', 'hold'] as const).flatMap((kind) =>
    Object.entries(FIELDS[kind]).map(([field, attribute]) => [attribute as string, { kind, field }] as const),
  ),
);
const TOLD_OF_THE_WHOLE = new Set<string>(Object.values(FIELDS.metadata));

/**
 * Converts only what reads the same when written back: "2" becomes 2, while "1.50" and "intro + 1"
 * remain text.
 */
const asNumber = (text: string) => (String(Number(text)) === text ? Number(text) : text);

function valuesOf(id: string, element: HtmlElement, isRoot: boolean): Values {
  const values: Values = new Map([[pathOf({ kind: 'text', id }), ownTextOf(element)]]);
  for (const [field, value] of inlineStylesOf(element)) values.set(pathOf({ kind: 'style', id, field }), value);
  for (const { name, value } of element.attrs) {
    // Styles are already recorded property by property, and the edit id is left out of the values.
    if (name === 'style' || name === names.editId) continue;
    // On the root these belong to valuesOfWhole; recorded here as well, one change would be told
    // twice.
    if (isRoot && (TOLD_OF_THE_WHOLE.has(name) || name === names.variables)) continue;
    const place = placesByAttribute.get(name) ?? { kind: 'attribute' as const, field: name };
    values.set(pathOf({ ...place, id }), place.kind === 'timing' ? asNumber(value) : value);
  }
  return values;
}

/**
 * Each variable has two entries, its declaration and its default, so a new default gives two
 * patches. Script and stylesheet are recorded as whole texts, and a change of one tween replaces
 * the full script.
 */
function valuesOfWhole(page: SessionPage): Values {
  const values: Values = new Map();
  const set = (place: PatchPlace, value: unknown) => value !== undefined && values.set(pathOf(place), value);
  for (const [field, attribute] of Object.entries(FIELDS.metadata)) {
    // The attribute wins over the inline style, and parseFloat drops the unit: "1920px" gives
    // 1920.
    const written = page.root && (page.root.getAttribute(attribute) ?? inlineStylesOf(page.root).get(field));
    if (written) set({ kind: 'metadata', field }, Number.parseFloat(written));
  }
  for (const declaration of declarationsOf(page)) {
    set({ kind: 'variableDeclaration', field: declaration.id }, declaration);
    set({ kind: 'variable', field: declaration.id }, declaration.default);
  }
  set({ kind: 'script' }, findTimelineScript(page.html)?.text);
  set({ kind: 'stylesheet' }, page.page.querySelector('style')?.textContent);
  return values;
}
