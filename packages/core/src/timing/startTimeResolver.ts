/**
 * When each element of a page starts, in seconds of the whole film, and how long it stays. An absolute start counts from
 * the start of the composition the element is in; a reference already names a moment of the film.
 *
 * Answers are kept for the resolver's life: make a new one when the page's timing has changed.
 */
import type { DocumentView, ElementView } from '../contract/elements.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE, HOST_ATTRIBUTES } from '../contract/names.ts';
import { parseNumeric, parseStartExpression } from '../contract/startExpression.ts';
import { FIRST_ID_ATTR, HOST_COMPOSITION_ID_ATTR, ORIGINAL_COMPOSITION_ID_ATTR } from '../marks.ts';
import { isMediaElement, readElementPlaybackRate, readMediaStart } from './mediaTiming.ts';
import { resolveNaturalMediaTimelineDuration } from './mediaTiming.ts';
import { positive, resolveAuthoredTimingWindow } from './timingWindow.ts';

export interface RegisteredTimeline {
  duration?(): unknown;
  totalDuration?(): unknown;
}

export interface StartTimeResolverOptions {
  documentRef: DocumentView;
  /** The page's `__timelines`. */
  timelineRegistry?: Record<string, RegisteredTimeline | undefined>;
  /** Reads the author's length and end that the compiler keeps beside generated ones. */
  includeAuthoredTimingAttrs?: boolean;
}

/** The window of an ancestor that mounts a sub-composition; its end is Infinity where that has no own length. */
interface HostSlot {
  start: number;
  end: number;
}

export interface StartTimeResolver {
  resolveStartForElement(element: ElementView, fallback?: number): number;
  resolveDurationForElement(element: ElementView): number | null;
  resolveMediaStartForElement(element: ElementView): number;
  resolveHostStartForElement(element: ElementView): number;
  /** When a composition's own second 0 is: before its start, where it is entered part of the way through. */
  resolveClockZero(composition: ElementView): number;
  /** Innermost first. */
  resolveHostSlotsForElement(element: ElementView): HostSlot[];
  isRootGlobalMediaStartForElement(element: ElementView): boolean;
}

export function createRuntimeStartTimeResolver(options: StartTimeResolverOptions): StartTimeResolver {
  const { documentRef, timelineRegistry = {}, includeAuthoredTimingAttrs = false } = options;
  const starts = new Map<ElementView, number>();
  const durations = new Map<ElementView, number | null>();
  const resolving = new Set<ElementView>();
  let names: NamedElements | null = null;

  function ownDuration(element: ElementView): number | null {
    const authored = (name: string) => (includeAuthoredTimingAttrs ? element.getAttribute(name) : null);
    const byLength = resolveAuthoredTimingWindow({
      start: 0,
      duration: element.getAttribute(ATTRIBUTE.duration),
      authoredDuration: authored(ATTRIBUTE.authoredDuration),
    });
    if (byLength?.duration) return byLength.duration;

    const end = element.getAttribute(ATTRIBUTE.derivedEnd);
    const authoredEnd = authored(ATTRIBUTE.authoredEnd);
    if (end === null && authoredEnd === null) return null;
    // Ends count from the same zero as absolute starts: that of the element's composition.
    const start = resolveStartForElement(element) - resolveHostStartForElement(element);
    return resolveAuthoredTimingWindow({ start, end, authoredEnd })?.duration ?? null;
  }

  function resolveDurationForElement(element: ElementView): number | null {
    const known = durations.get(element);
    if (known !== undefined) return known;
    const duration = ownDuration(element) ?? intrinsicDuration(element) ?? timelineDuration(element, timelineRegistry);
    durations.set(element, duration);
    return duration;
  }

  function resolveHostStartForElement(element: ElementView): number {
    const composition = compositionAround(element);
    return composition && compositionAround(composition) ? resolveClockZero(composition) : 0;
  }

  function resolveClockZero(composition: ElementView): number {
    const parent = timingParent(composition);
    if (parent) return resolveClockZero(parent);
    return resolveStartForElement(composition) - (isHost(composition) ? readMediaStart(composition) : 0);
  }

  function resolveStartForElement(element: ElementView, fallback = 0): number {
    const safeFallback = Math.max(0, fallback);
    const known = starts.get(element);
    if (known !== undefined) return known;
    if (resolving.has(element)) return safeFallback;

    resolving.add(element);
    const start = computeStart(element, safeFallback);
    resolving.delete(element);
    starts.set(element, start);
    return start;
  }

  function computeStart(element: ElementView, fallback: number): number {
    const expression = parseStartExpression(element.getAttribute(ATTRIBUTE.start));
    if (!expression) {
      const parent = timingParent(element);
      return parent ? resolveStartForElement(parent, fallback) : fallback;
    }
    const hostStart = resolveHostStartForElement(element);
    if (expression.kind === 'absolute') return hostStart + Math.max(0, expression.value);

    names ??= nameElements(documentRef);
    const target = names.find(expression.refId, element);
    if (!target) return fallback;
    const end = resolveStartForElement(target) + (resolveDurationForElement(target) ?? 0);
    return Math.max(Math.min(0, hostStart), end + expression.offset);
  }

  function isRootGlobalMediaStartForElement(element: ElementView): boolean {
    return (
      isMediaElement(element) &&
      element.getAttribute(ATTRIBUTE.mediaStartBasis) === 'global' &&
      !element.hasAttribute(ATTRIBUTE.autoStart)
    );
  }

  return {
    resolveStartForElement,
    resolveDurationForElement,
    resolveHostStartForElement,
    resolveClockZero,
    isRootGlobalMediaStartForElement,
    resolveMediaStartForElement(element) {
      const start = parseNumeric(element.getAttribute(ATTRIBUTE.start));
      if (start !== null && isRootGlobalMediaStartForElement(element)) return Math.max(0, start);
      return resolveStartForElement(element, resolveHostStartForElement(element));
    },
    resolveHostSlotsForElement(element) {
      const slots: HostSlot[] = [];
      for (let host = element.parentElement; host; host = host.parentElement) {
        if (!isHost(host) || timingParent(host) || !compositionAround(host)) continue;
        const start = resolveStartForElement(host);
        slots.push({ start, end: start + (positive(resolveDurationForElement(host)) ?? Infinity) });
      }
      return slots;
    },
  };
}

/** Whatever is in a scene is there no sooner and no longer than the scene. */
export function withinSlots(start: number, end: number, slots: readonly HostSlot[]): HostSlot {
  return {
    start: Math.max(start, ...slots.map((slot) => slot.start)),
    end: Math.min(end, ...slots.map((slot) => slot.end)),
  };
}

/** The composition root that the element is in; a root is in the one above it. */
export function compositionAround(element: ElementView): ElementView | null {
  let around = element.parentElement;
  while (around && !around.hasAttribute(ATTRIBUTE.compositionId)) around = around.parentElement;
  return around;
}

export function isHost(element: ElementView): boolean {
  return HOST_ATTRIBUTES.some((name) => element.hasAttribute(name));
}

/** A mounted root without a start of its own begins with whatever mounts it. */
function timingParent(element: ElementView): ElementView | null {
  if (!element.hasAttribute(ATTRIBUTE.compositionId)) return null;
  if (parseStartExpression(element.getAttribute(ATTRIBUTE.start))) return null;
  let parent = element.parentElement;
  while (parent && !parent.hasAttribute(ATTRIBUTE.start) && !isHost(parent)) parent = parent.parentElement;
  return parent;
}

function intrinsicDuration(element: ElementView): number | null {
  const reported = 'duration' in element && typeof element.duration === 'number' ? positive(element.duration) : null;
  if (reported === null || !isMediaElement(element)) return reported;
  return positive(
    resolveNaturalMediaTimelineDuration(reported, readMediaStart(element), readElementPlaybackRate(element)),
  );
}

function timelineDuration(element: ElementView, registry: StartTimeResolverOptions['timelineRegistry']): number | null {
  const id = element.getAttribute(ATTRIBUTE.compositionId);
  return id === null || !registry || !Object.hasOwn(registry, id) ? null : lengthOfTimeline(registry[id]);
}

/** The positive length that a timeline of the registry reports. */
export function lengthOfTimeline(timeline: RegisteredTimeline | undefined): number | null {
  const length = timeline?.totalDuration?.() ?? timeline?.duration?.();
  return typeof length === 'number' ? positive(length) : null;
}

interface NamedElements {
  find(name: string, from: ElementView): ElementView | null;
}

/** References are looked up by the ids that authors wrote, in the element's own composition first. */
function nameElements(page: DocumentView): NamedElements {
  const byId = new Map<string, ElementView[]>();
  const byComposition = new Map<string, ElementView>();
  for (const element of page.querySelectorAll('[id]')) {
    const id = element.getAttribute(FIRST_ID_ATTR) ?? element.id;
    byId.set(id, [...(byId.get(id) ?? []), element]);
  }
  for (const attribute of [HOST_COMPOSITION_ID_ATTR, ATTRIBUTE.compositionId, ORIGINAL_COMPOSITION_ID_ATTR]) {
    for (const element of page.querySelectorAll(`[${attribute}]`)) {
      const id = element.getAttribute(attribute)!;
      if (!byComposition.has(id)) byComposition.set(id, element);
    }
  }
  return {
    find(name, from) {
      const candidates = byId.get(name) ?? [];
      const scope = compositionAround(from);
      const near = candidates.find((candidate) => compositionAround(candidate) === scope);
      return near ?? candidates[0] ?? byComposition.get(name) ?? null;
    },
  };
}
