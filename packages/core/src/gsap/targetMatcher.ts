import type { DocumentView, ElementView } from '../contract/elements.ts';
import { UNRESOLVED_SELECTOR, type GsapAnimation } from './types.ts';

export type ElementCache = Map<string, readonly ElementView[]>;

/**
 * Whether a tween belongs to the named elements (selectors). With a document, whatever moves only inside a named clip
 * belongs to that clip.
 */
export function targetMatcher(
  names: string | readonly string[],
  page?: DocumentView,
  cache: ElementCache = new Map(),
): (animation: GsapAnimation) => boolean {
  const wanted = new Set(typeof names === 'string' ? [names] : names);
  const elementsOf = elementsFoundBy(page, cache);
  const clips = new Set([...wanted].flatMap((name) => elementsOf(name)));

  return ({ targetSelector, hasPartialSelector }) => {
    if (hasPartialSelector || targetSelector === UNRESOLVED_SELECTOR) return false;
    if (wanted.has(targetSelector)) return true;
    if (clips.size === 0) return false;
    const targets = elementsOf(targetSelector);
    return targets.length > 0 && targets.every((element) => clips.has(element) || clips.has(clipAround(element)!));
  };
}

/** Each selector is looked up once. One that cannot be read finds nothing. */
export function elementsFoundBy(page: DocumentView | undefined, cache: ElementCache = new Map()) {
  return (selector: string): readonly ElementView[] => {
    const known = cache.get(selector) ?? (page ? find(page, selector) : []);
    cache.set(selector, known);
    return known;
  };
}

function clipAround(element: ElementView): ElementView | null {
  let clip: ElementView | null = element;
  while (clip && !clip.hasAttribute('data-start')) clip = clip.parentElement;
  return clip;
}

function find(page: DocumentView, selector: string): ElementView[] {
  try {
    return [...page.querySelectorAll(selector)];
  } catch {
    return [];
  }
}
