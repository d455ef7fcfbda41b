/*
 * Turns a point of the picture, a clip of the timeline or an edit id into a Found: the selection
 * of one element, and the clip it belongs to. The exported finders differ in how they come by a
 * handle; readElement then asks the film over the link for ancestors, descriptions and styles, and
 * describeSelection shapes the answers without asking again. Nothing is kept between calls. Where
 * the film gives no answer, the result is null or an empty default.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { ElementDescription } from '@vantora/studio-contracts/preview/requests.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Point, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { PreviewLink } from '../player/previewLink.ts';
import { FILM_PAGE } from '../studio/clipKey.ts';
import { readInlineStyles, readTextFields } from '../studio/layers/textFields.ts';

/**
 * Child elements with these tags still leave an element's text open to retyping. A single child
 * with another tag, such as img, is enough to make textContent null.
 */
const TEXT_MARKUP = new Set('a b br em i mark small span strong sub sup u wbr'.split(' '));

/** An element of the film, and the clip that it is or lies in. */
export interface Found {
  selection: DomEditSelection;
  clip: TimelineElement | undefined;
}

/** What lies on top at a point of the picture. */
export async function elementAt(
  link: PreviewLink,
  { x, y }: Point,
  elements: readonly TimelineElement[],
): Promise<Found | null> {
  // One point goes in, so the first list of the answer belongs to it, and the first handle in that
  // list is taken as the topmost. No answer and an empty list both end in null.
  const [handles = []] = (await link.request('at', [[x, y]])) ?? [];
  return handles[0] === undefined ? null : readElement(link, handles[0], elements);
}

/** The element that a clip of the timeline stands for. */
export async function elementOfClip(
  link: PreviewLink,
  clip: TimelineElement,
  elements: readonly TimelineElement[],
): Promise<Found | null> {
  // CSS.escape keeps a quote or backslash in the id from breaking the selector. Without an id the
  // clip's own selector has to do.
  const selector = clip.vnaId ? `[${names.editId}="${CSS.escape(clip.vnaId)}"]` : clip.selector;
  if (!selector) return null;
  const found = await link.request('query', selector);
  // A selector may match in several source files, so the match must come from the clip's own file.
  // A clip that names none is looked for in the film page.
  const match = found?.matches.find(({ source }) => source === (clip.sourceFile ?? FILM_PAGE));
  return match ? readElement(link, match.handle, elements) : null;
}

async function readElement(
  link: PreviewLink,
  handle: Handle,
  elements: readonly TimelineElement[],
): Promise<Found | null> {
  const [above = []] = (await link.request('ancestors', [handle])) ?? [];
  const [described, matches] = await Promise.all([
    link.request('describe', [handle, ...above]),
    link.request('computed-styles', handle, ['font-family', 'font-size', 'font-weight', 'color', 'display']),
  ]);
  // The handle was asked for first, so its description comes first, and the ancestors follow in
  // the order they were given.
  const [own, ...around] = described ?? [];
  if (!own) return null;
  // What a script has built out of something (words cut out of a title) goes with that.
  const authored = around.find((element) => attribute(element, names.editId) !== null);
  // Goes up to the nearest listed ancestor with an edit id, unless that is a composition's root:
  // then the element stands for itself, since otherwise the whole frame would be selected. The
  // second call cannot climb further, because its element has an edit id.
  if (attribute(own, names.editId) === null && authored && attribute(authored, names.compositionId) === null) {
    return readElement(link, authored.handle, elements);
  }
  // The handle does not tell which file the element comes from, so its selector is queried again
  // and the match with the same handle gives the source.
  const source = (await link.request('query', own.selector))?.matches.find((match) => match.handle === handle)?.source;
  const parts = own.children.flatMap((child) => ('handle' in child ? [child.handle] : []));
  // Children are described only when there are words beside or in them; otherwise the list stays
  // empty and a request is saved.
  const inside = parts.length && own.text.trim() ? ((await link.request('describe', parts)) ?? []) : [];
  // Without child elements, text alone is enough, as every holds for an empty list. A title with a
  // plain strong in it passes; one with a div in it does not.
  const holdsWords = own.text.trim() !== '' && inside.every((part) => TEXT_MARKUP.has(part.tag) && !isBuilt(part));
  // Looks at the element first and then outwards, so the innermost clip wins.
  const clip = [own, ...around]
    .map((element) => elements.find(({ vnaId }) => vnaId !== undefined && vnaId === attribute(element, names.editId)))
    .find((found) => found !== undefined);
  // Presence alone counts, so a lock attribute with an empty value on an ancestor locks too.
  const locked = around.some((element) => attribute(element, names.locked) !== null) || clip?.timelineLocked === true;
  return {
    clip,
    selection: describeSelection(own, {
      sourceFile: source ?? FILM_PAGE,
      computedStyles: matches ?? {},
      locked,
      holdsWords,
      inside,
    }),
  };
}

/** Cut out of the words by a script, which would cut what it has cut before. What was typed here has no class of its own. */
const isBuilt = (element: ElementDescription): boolean =>
  attribute(element, names.editId) === null &&
  (attribute(element, 'class') !== null || /transform|opacity/.test(attribute(element, 'style') ?? ''));

/**
 * Null means absent, while an attribute without a value gives an empty string. Callers therefore
 * compare with null instead of testing for truth.
 */
const attribute = ({ attributes }: ElementDescription, wanted: string) =>
  attributes.find(([name]) => name === wanted)?.[1] ?? null;

interface SelectionFacts extends Pick<DomEditSelection, 'computedStyles'> {
  sourceFile: ProjectPath;
  locked: boolean;
  /** Nothing but words and their looks stands in it. */
  holdsWords: boolean;
  inside: readonly ElementDescription[];
}

function describeSelection(
  element: ElementDescription,
  { sourceFile, computedStyles, locked, holdsWords, inside }: SelectionFacts,
): DomEditSelection {
  const id = attribute(element, 'id');
  const vnaId = attribute(element, names.editId);
  // Counted within the element's own source file, and zero if that file has no entry.
  const before = element.matchesBefore?.find(({ source }) => source === sourceFile)?.count ?? 0;
  const label = attribute(element, names.label) ?? nameOf(element, id);
  const isOwnFrame =
    attribute(element, names.compositionId) !== null && attribute(element, names.compositionSrc) === null;
  // Either a sentence to show or false. The lock is named first when both reasons hold.
  const reason = locked
    ? 'This is locked. Unlock it on the timeline first.'
    : isOwnFrame && `${label} is the video’s own frame, so it has nowhere to move.`;
  // The video's own frame cannot be moved or sized, but its styles stay editable, since
  // canEditStyles depends on the lock alone.
  const moves = reason === false;
  return {
    handle: element.handle,
    ...(id && { id }),
    ...(vnaId && { vnaId }),
    selector: element.selector,
    selectorIndex: before,
    sourceFile,
    label,
    tagName: element.tag,
    boundingBox: element.rect,
    textContent: holdsWords ? element.text : null,
    textFields: readTextFields(element, inside, computedStyles),
    dataAttributes: Object.fromEntries(
      element.attributes.filter(([name]) => name.startsWith('data-')).map(([name, value]) => [name.slice(5), value]),
    ),
    inlineStyles: readInlineStyles(element.attributes),
    computedStyles,
    isCompositionHost: attribute(element, names.compositionSrc) !== null,
    isInsideLockedComposition: locked,
    existsInSource: vnaId === null ? null : true,
    capabilities: {
      canEditStyles: !locked,
      canMove: moves,
      canApplyManualOffset: moves,
      canResize: moves,
      canApplyManualSize: moves,
      canApplyManualRotation: moves,
      canCrop: moves,
      ...(reason !== false && { reasonIfDisabled: reason }),
    },
  };
}

function nameOf({ tag, text }: ElementDescription, id: string | null): string {
  const words = text.replaceAll(/\s+/g, ' ').trim();
  if (words && words.length <= 40) return words;
  // An id of "main-title" becomes "Main title"; without an id the tag is used in the same way.
  return (id ?? tag).replaceAll(/[-_]+/g, ' ').replace(/^./, (letter) => letter.toUpperCase());
}

/** Only words can be typed over in the picture. */
export const canRetype = ({ textContent }: DomEditSelection): boolean => textContent !== null;

export async function elementWithId(
  link: PreviewLink,
  vnaId: string,
  elements: readonly TimelineElement[],
): Promise<Found | null> {
  // Takes the first match from whatever source file, unlike elementOfClip, which insists on the
  // clip's own.
  const [match] = (await link.request('query', `[${names.editId}="${CSS.escape(vnaId)}"]`))?.matches ?? [];
  return match ? readElement(link, match.handle, elements) : null;
}
