/*
 * Answers questions about the elements of the composition: what they are, where they lie, what is
 * under a point, and which scenes there are. Elements leave here as handles, and later requests
 * bring those back to be resolved again. Lists are cut to `MOST_HANDLES` and long texts shortened,
 * with `truncated` telling of it in `query` and `describe`. Most answers only read the page, but
 * `at` adds a style sheet that stays for good.
 */
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import {
  MOST_HANDLES,
  MOST_MATCHES_BEFORE,
  type ElementDescription,
  type Place,
  type PreviewRequests,
} from '@vantora/studio-contracts/preview/requests.ts';
import { selectorInPage } from '../contract/idSelector.ts';
import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { HOST_COMPOSITION_ID_ATTR } from '../marks.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { ROOMLESS_ATTR } from '../runtime/contract.ts';
import { withRoomForAll } from '../runtime/rooms.ts';
import { isVisible, layoutOf, paintsItself, seenBox, seenPart, type Geometry } from './geometry.ts';
import type { Handles } from './handles.ts';
import { isStyledRun } from './styledRuns.ts';
import { zIndexOf } from './zIndex.ts';
import { authoredAttributes, createTargetFinder, fileScope, sourceOf } from './sources.ts';

const LONGEST_TEXT = 2_000;
const NO_LAYER =
  'script, style, link, meta, template, source, track, br, defs, defs *, vna-audio-group, vna-color-group, vna-picture, vna-picture *, audio';
const PART_OF_TEXT = new Set(['B', 'I', 'U', 'S', 'EM', 'STRONG', 'SMALL', 'MARK', 'SUB', 'SUP', 'A', 'WBR']);

/** A slide names its scene by the id of its element, or by that of the composition in it. */
const SCENE_NAMES = ['id', names.compositionId, HOST_COMPOSITION_ID_ATTR];

interface Parts {
  page: Document;
  runtime: Runtime;
  handles: Handles;
  geometry: Geometry;
}

/** What there is in the composition, and where. */
export function readingRequests({ page, runtime, handles, geometry }: Parts) {
  const shorten = (text: string) => text.slice(0, LONGEST_TEXT);
  // Handles that no longer find an element drop out, so these answers can be shorter than the list
  // asked for; `ancestors` instead keeps an empty chain in that position.
  const found = (given: Handle[]) => given.slice(0, MOST_HANDLES).flatMap((handle) => handles.element(handle) ?? []);

  const describe = (element: HTMLElement): ElementDescription => {
    const { selector } = createTargetFinder()(element);
    const text = element.textContent;
    const children = [...element.childNodes].flatMap((node): ElementDescription['children'] => {
      if (node instanceof Element) return [{ handle: handles.of(node) }];
      return node.nodeType === Node.TEXT_NODE ? [{ text: shorten(node.nodeValue ?? '') }] : [];
    });
    return {
      handle: handles.of(element),
      selector,
      tag: element.localName,
      attributes: authoredAttributes(element).map(([name, value]) => [name, shorten(value)]),
      rect: geometry.boxOf(seenPart(element) ?? element),
      text: shorten(text),
      children: children.slice(0, MOST_HANDLES),
      matchesBefore: matchesBefore(element, selector),
      truncated: text.length > LONGEST_TEXT || children.length > MOST_HANDLES,
    };
  };

  const place = (element: HTMLElement): Place => {
    const { clipPath } = getComputedStyle(element);
    // With no part to be seen, the element's own box is still told, but `visible` is false.
    const part = seenPart(element);
    const seen = seenBox(part ?? element);
    return {
      handle: handles.of(element),
      rect: geometry.boxOf(part ?? element),
      layout: layoutOf(part ?? element),
      visible: part !== null && isVisible(part),
      ...(clipPath !== 'none' && { clipPath }),
      ...(Math.abs(seen.angle) > 0.01 && seen),
    };
  };

  // The parent has to lie in the root or be it, which leaves out the root itself. An `svg` counts
  // as one layer, while the shapes inside it do not.
  const isLayer = (element: Element) =>
    runtime.stage.root()?.contains(element.parentElement) === true &&
    !element.matches(NO_LAYER) &&
    !PART_OF_TEXT.has(element.tagName) &&
    !isStyledRun(element) &&
    !element.parentElement?.closest('svg');

  /**
   * A large holder that shows nothing itself, as that of captions, or a drawing that has none of its lines there: a press
   * means what is seen through it.
   */
  const isGlass = (element: Element, hit: readonly Element[]) => {
    const scene = element.closest(`[${names.compositionId}]`) ?? element;
    const [own, whole] = [element, scene].map((one) => one.getBoundingClientRect());
    // In a scene of 1920 by 1080, half the area is 1,036,800: a holder of 1920 by 600 is large,
    // one of 1920 by 500 is not.
    const isLarge = own!.width * own!.height > (whole!.width * whole!.height) / 2;
    const shows = element.matches('svg')
      ? hit.some((one) => one !== element && element.contains(one))
      : paintsItself(element);
    return isLarge && !element.hasAttribute(names.group) && !shows;
  };

  /** A line of captions is there for a moment: a press on it means the captions, and one beside it does not. */
  const meant = (element: Element): Element | [] => {
    const captions = element.closest<HTMLElement>(`[${CAPTION_ATTRIBUTES.recording}]`);
    // The empty list lets `flatMap` drop the press altogether.
    return !captions ? element : seenPart(captions)?.contains(element) ? captions : [];
  };

  /** Elements that let the pointer through are as good a target as others. Set once: each change styles the page anew. */
  const makeTouchable = () => {
    if (touchable) return;
    touchable = new CSSStyleSheet();
    touchable.replaceSync('* { pointer-events: auto !important }');
    page.adoptedStyleSheets = [...page.adoptedStyleSheets, touchable];
  };
  let touchable: CSSStyleSheet | undefined;

  return {
    query(selector) {
      const matches = [...page.querySelectorAll<HTMLElement>(selectorInPage(selector))];
      return {
        matches: matches
          .slice(0, MOST_HANDLES)
          .map((element) => ({ handle: handles.of(element), source: sourceOf(element) })),
        truncated: matches.length > MOST_HANDLES,
      };
    },
    describe: (given) => found(given).map(describe),
    ancestors: (given) =>
      given.slice(0, MOST_HANDLES).map((handle) => {
        const chain: Handle[] = [];
        for (let around = handles.element(handle)?.parentElement; around; around = around.parentElement)
          chain.push(handles.of(around));
        return chain;
      }),
    layers(within) {
      const around = within === undefined ? runtime.stage.root() : handles.element(within);
      return [...(around?.querySelectorAll('*') ?? [])].filter(isLayer).slice(0, MOST_HANDLES).map(handles.of);
    },
    at(points) {
      makeTouchable();
      const { left, top } = geometry.corner();
      return points.slice(0, MOST_HANDLES).map(([x, y]) => {
        const hit = page.elementsFromPoint(x + left, y + top);
        // Shapes are replaced by their drawing, and the set keeps the order from front to back.
        const whole = new Set(hit.map((element) => element.closest('svg') ?? element));
        const seen = [...whole].filter((element) => isLayer(element) && isVisible(element));
        // The sort is stable and only sends glass to the end: a glass holder over a title over an
        // image gives title, image, holder. `hit` is passed unreduced, since `isGlass` looks there
        // for the lines of a drawing.
        const sorted = seen.toSorted((one, other) => Number(isGlass(one, hit)) - Number(isGlass(other, hit)));
        // Repeats are removed once more, as two hits within the same captions both become the
        // captions.
        return [...new Set(sorted.flatMap(meant))].map(handles.of);
      });
    },
    probe(given, selection) {
      const children = selection ? [...(handles.element(selection)?.children ?? [])] : [];
      return {
        elements: found(given).map(place),
        children: children
          .filter((child) => !child.matches(NO_LAYER))
          .slice(0, MOST_HANDLES)
          .map((child) => place(child as HTMLElement)),
      };
    },
    'computed-styles'(handle, properties) {
      const element = handles.element(handle);
      if (!element) return null;
      const styles = getComputedStyle(element);
      // Computed styles are live, so the values must be read inside the callback, while
      // `withRoomForAll` is in effect, and not beforehand.
      const read = () => Object.fromEntries(properties.map((name) => [name, styles.getPropertyValue(name)]));
      return element.hasAttribute(ROOMLESS_ATTR) ? withRoomForAll(element.ownerDocument, read) : read();
    },
    'z-family'(handle) {
      const element = handles.element(handle);
      if (!element?.parentElement) return null;
      const family = [...element.parentElement.children].filter((sibling) => !sibling.matches(NO_LAYER));
      return {
        family: family
          .slice(0, MOST_HANDLES)
          .map((sibling) => ({ handle: handles.of(sibling), zIndex: zIndexOf(sibling) })),
        locked: element.closest(`[${names.locked}]`) !== null,
      };
    },
    scenes: () =>
      runtime.stage.windows().flatMap(({ element, start, end }) => {
        // An element without any of these names yields no scene, so the missing `ids[0]` below is
        // never told.
        const ids = SCENE_NAMES.flatMap((name) => element.getAttribute(name) || []);
        const label = element.getAttribute(names.label) ?? ids[0]!;
        // A window from 8 to 12 in a film of 10 seconds lasts 2.
        const duration = Math.min(end, runtime.duration()) - start;
        // One scene is listed once under each different id, with the same label and times, so
        // either name finds it.
        return [...new Set(ids)].map((id) => ({ id, label, start, duration }));
      }),
  } satisfies Partial<Answers>;
}

/** The answers to a page's requests; null: the frame could not. */
export type Answers = {
  [Name in keyof PreviewRequests]: (
    ...args: Parameters<PreviewRequests[Name]>
  ) => ReturnType<PreviewRequests[Name]> | null | Promise<ReturnType<PreviewRequests[Name]> | null>;
};

/** Counts, file by file, what a search for the selector would come upon before the element. */
function matchesBefore(element: Element, selector: string): ElementDescription['matchesBefore'] {
  const counts = new Map<string, number>();
  const scope = fileScope(element);
  for (const other of element.ownerDocument.querySelectorAll(selectorInPage(selector))) {
    // Matches come in document order, so all counted so far stand before the element.
    if (other === element) break;
    // The same file may be mounted several times; only this copy counts.
    if (sourceOf(other) === sourceOf(element) && fileScope(other) !== scope) continue;
    counts.set(sourceOf(other), (counts.get(sourceOf(other)) ?? 0) + 1);
  }
  // With matches in too many files the answer is null, not a list cut short, which would give a
  // wrong count. Two matches in one file and one in another give two entries, 2 and 1.
  return counts.size > MOST_MATCHES_BEFORE ? null : [...counts].map(([source, count]) => ({ source, count }));
}
