import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { PAGE_GLOBALS, type MediaSourceFacts } from '../marks.ts';
import { projectPath, withoutCopy } from './previewCopies.ts';

/** Clips that begin this soon are loaded and put to their first picture, so many at a time. Seconds. */
export const LOADED_AHEAD = 2;
export const MOST_AHEAD = 3;
/** A clip is let go when the film has gone this far from it. Seconds. */
export const KEPT_WITHIN = 10;

const hasWrittenLength = (element: Element) =>
  element.hasAttribute(names.duration) || element.hasAttribute(names.derivedEnd);

/**
 * A film of a hundred cuts has a hundred players. Loading them all at once holds up the ones that are seen, and each that
 * is loaded keeps a decoder and its pictures. `element` has only just come into the page.
 */
export function holdBack(element: HTMLMediaElement) {
  if (hasWrittenLength(element)) element.preload = 'none';
}

export function load(element: HTMLMediaElement) {
  if (element.preload !== 'auto') element.preload = 'auto';
}

/** Frees the player; the element keeps its place and its address. */
export function letGo(element: HTMLMediaElement) {
  if (element.preload !== 'auto' || !hasWrittenLength(element)) return;
  rememberSeconds(element);
  element.preload = 'none';
  element.load();
}

/** With the file's address: an element may be given another file. */
const known = new WeakMap<HTMLMediaElement, { src: string; seconds: number }>();

export function rememberSeconds(element: HTMLMediaElement, seconds = element.duration): void {
  if (seconds > 0 && seconds < Infinity) known.set(element, { src: withoutCopy(element.src), seconds });
}

/** What the app has read of its file; nothing where that could not be read. */
export function sourceFacts(element: HTMLMediaElement): MediaSourceFacts | undefined {
  const page = element.ownerDocument.defaultView as unknown as Record<
    string,
    Record<string, MediaSourceFacts> | undefined
  >;
  return page[PAGE_GLOBALS.sourceFacts]?.[projectPath(withoutCopy(element.getAttribute('src') ?? ''))];
}

/** Length of the whole file, also while it is not loaded. */
export function sourceSeconds(element: HTMLMediaElement): number | undefined {
  rememberSeconds(element);
  const last = known.get(element);
  return last?.src === withoutCopy(element.src) ? last.seconds : (sourceFacts(element)?.duration ?? undefined);
}
