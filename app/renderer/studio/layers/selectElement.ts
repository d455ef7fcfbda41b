import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { ElementDescription } from '@vantora/studio-contracts/preview/requests.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Point, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { PreviewLink } from '../../player/previewLink.ts';
import { capabilitiesOf } from './dragVerdict.ts';
import { attributeOf as attribute, layerLabelOf, readableLabel } from './layerLabel.ts';
import { readInlineStyles, readTextFields } from './textFields.ts';

const TEXT_MARKUP = new Set('a b br em i mark small span strong sub sup u wbr'.split(' '));

/** What tools and agents are told of an element's looks. */
const STYLES = (
  'display position opacity z-index color background-color border-radius object-fit clip-path ' +
  'font-family font-size font-weight font-style line-height letter-spacing text-align'
).split(' ');

/** The looks are asked for of no more texts than these in one element. */
const MOST_TEXTS = 24;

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
  const [handles = []] = (await link.request('at', [[x, y]])) ?? [];
  return handles[0] === undefined ? null : readElement(link, handles[0], elements);
}

/** The element that a clip of the timeline stands for. */
export async function elementOfClip(
  link: PreviewLink,
  clip: TimelineElement,
  elements: readonly TimelineElement[],
): Promise<Found | null> {
  // A scene without timed parts is one clip on its own timeline, which stands for all of it.
  const named = clip.vnaId ? `[${names.editId}="${CSS.escape(clip.vnaId)}"]` : clip.selector;
  const selector = named || (clip.compositionSrc === clip.sourceFile && `[${names.compositionId}]`);
  if (!selector) return null;
  const found = await link.request('query', selector);
  const match = found?.matches.find(({ source }) => source === (clip.sourceFile ?? FILM_PAGE));
  return match ? readElement(link, match.handle, elements) : null;
}

/** The outermost group that an element lies in, leaving out those that `inside` is part of: one is in them already. */
export async function groupAround(
  link: PreviewLink,
  found: Found,
  inside: Handle | undefined,
  elements: readonly TimelineElement[],
) {
  const groups = new Set((await link.request('query', `[${names.group}]`))?.matches.map(({ handle }) => handle));
  if (groups.size === 0) return found;
  const [above = [], entered = []] =
    (await link.request('ancestors', [found.selection.handle, ...(inside ? [inside] : [])])) ?? [];
  const group = above.findLast((handle) => groups.has(handle) && !entered.includes(handle));
  return (group && (await readElement(link, group, elements))) || found;
}

export async function readElement(
  link: PreviewLink,
  handle: Handle,
  elements: readonly TimelineElement[],
): Promise<Found | null> {
  const [above = []] = (await link.request('ancestors', [handle])) ?? [];
  const [described, matches] = await Promise.all([
    link.request('describe', [handle, ...above]),
    link.request('computed-styles', handle, STYLES),
  ]);
  const [own, ...around] = described ?? [];
  if (!own) return null;
  // What a script has built out of something (words cut out of a title) goes with that.
  const authored = around.find((element) => attribute(element, names.editId) !== null);
  if (attribute(own, names.editId) === null && authored && attribute(authored, names.compositionId) === null) {
    return readElement(link, authored.handle, elements);
  }
  const clipOf = (element: ElementDescription) =>
    elements.find(({ vnaId }) => vnaId !== undefined && vnaId === attribute(element, names.editId));
  // A scene that is a thing in the film is taken hold of as its clip. Of one that fills it, the ground is meant.
  const [mount] = around;
  const isMounted =
    attribute(own, names.compositionFile) !== null && mount !== undefined && clipOf(mount) !== undefined;
  const film = around.findLast((element) => attribute(element, names.compositionId) !== null);
  if (isMounted && film && areaOf(own) < areaOf(film) * 0.9) return readElement(link, mount.handle, elements);
  const source = (await link.request('query', own.selector))?.matches.find((match) => match.handle === handle)?.source;
  const parts = own.children.flatMap((child) => ('handle' in child ? [child.handle] : []));
  const inside = parts.length && own.text.trim() ? ((await link.request('describe', parts)) ?? []) : [];
  const worded = inside.filter(({ text }) => text.trim() !== '').slice(0, MOST_TEXTS);
  const looks = await Promise.all(worded.map((part) => link.request('computed-styles', part.handle, STYLES)));
  const stylesOf = (part: ElementDescription) => (part === own ? matches : looks[worded.indexOf(part)]) ?? {};
  const holdsWords = own.text.trim() !== '' && inside.every((part) => TEXT_MARKUP.has(part.tag) && !isBuilt(part));
  const clip = [own, ...around].map(clipOf).find((found) => found !== undefined);
  const locked =
    [own, ...around].some((element) => attribute(element, names.locked) !== null) || clip?.timelineLocked === true;
  return {
    clip,
    selection: describeSelection(own, {
      sourceFile: source ?? FILM_PAGE,
      computedStyles: matches ?? {},
      locked,
      isFrame: isFrame(own, around, matches ?? {}),
      holdsWords,
      textFields: readTextFields(own, inside, stylesOf),
    }),
  };
}

const areaOf = ({ rect }: ElementDescription) => rect.width * rect.height;

/** By this an author lets the film's own frame be moved. */
const MAY_MOVE_FRAME = 'data-vna-allow-root-edit';

/** Whether it is what the film is drawn in, though it has another name: all of the page's body, and not placed in it. */
function isFrame(own: ElementDescription, [parent, ...above]: ElementDescription[], styles: Record<string, string>) {
  if (parent?.tag !== 'body' || attribute(own, MAY_MOVE_FRAME) !== null) return false;
  const film = [parent, ...above].find((element) => attribute(element, names.compositionId) !== null) ?? parent;
  const isWhole = (['x', 'y', 'width', 'height'] as const).every(
    (side) => Math.abs(own.rect[side] - film.rect[side]) <= 1,
  );
  return isWhole && !/absolute|fixed/.test(styles.position ?? '');
}

/** Cut out of the words by a script, which would cut what it has cut before. What was typed here has no class of its own. */
const isBuilt = (element: ElementDescription): boolean =>
  attribute(element, names.editId) === null &&
  (attribute(element, 'class') !== null || /transform|opacity/.test(attribute(element, 'style') ?? ''));

interface SelectionFacts extends Pick<DomEditSelection, 'computedStyles' | 'textFields'> {
  sourceFile: ProjectPath;
  locked: boolean;
  isFrame: boolean;
  /** Nothing but words and their looks stands in it. */
  holdsWords: boolean;
}

function describeSelection(
  element: ElementDescription,
  { sourceFile, computedStyles, locked, isFrame, holdsWords, textFields }: SelectionFacts,
): DomEditSelection {
  const id = attribute(element, 'id');
  const vnaId = attribute(element, names.editId);
  const before = element.matchesBefore?.find(({ source }) => source === sourceFile)?.count ?? 0;
  const label = readableLabel({ label: layerLabelOf(element), tagName: element.tag });
  const compositionSrc = attribute(element, names.compositionSrc);
  // Everything that a file holds has its edit id in the preview.
  const existsInSource = vnaId !== null;
  const isCompositionRoot = isFrame || (attribute(element, names.compositionId) !== null && compositionSrc === null);
  const isSilent = attribute(element, 'muted') !== null || attribute(element, names.hasAudio) === 'false';
  return {
    handle: element.handle,
    ...(id && { id }),
    ...(vnaId && { vnaId }),
    selector: element.selector,
    selectorIndex: before,
    sourceFile,
    compositionPath: sourceFile,
    ...(compositionSrc && { compositionSrc }),
    ...((element.tag === 'video' || element.tag === 'audio') && { hasAudio: !isSilent }),
    label,
    tagName: element.tag,
    boundingBox: element.rect,
    textContent: holdsWords ? element.text : null,
    textFields,
    dataAttributes: Object.fromEntries(
      element.attributes.filter(([name]) => name.startsWith('data-')).map(([name, value]) => [name.slice(5), value]),
    ),
    inlineStyles: readInlineStyles(element.attributes),
    computedStyles,
    isCompositionHost: compositionSrc !== null,
    isCompositionRoot,
    isInsideLockedComposition: locked,
    existsInSource,
    capabilities: capabilitiesOf({
      label,
      existsInSource,
      isCompositionRoot,
      isInsideLockedComposition: locked,
      path: sourceFile,
    }),
  };
}

/** Only words can be typed over in the picture. */
export const canRetype = ({ textContent }: DomEditSelection): boolean => textContent !== null;

/** The captions of a recording, which show one line at a time. */
export const areCaptions = ({ dataAttributes }: DomEditSelection): boolean =>
  CAPTION_ATTRIBUTES.recording.slice('data-'.length) in dataAttributes;

export const elementWithId = (link: PreviewLink, vnaId: string, elements: readonly TimelineElement[]) =>
  elementWithSelector(link, `[${names.editId}="${CSS.escape(vnaId)}"]`, elements);

export async function elementWithSelector(
  link: PreviewLink,
  selector: string,
  elements: readonly TimelineElement[],
): Promise<Found | null> {
  const [match] = (await link.request('query', selector))?.matches ?? [];
  return match ? readElement(link, match.handle, elements) : null;
}
