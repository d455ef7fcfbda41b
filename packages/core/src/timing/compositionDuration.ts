/** How long a composition is, from whatever is known of it: its own word, its timeline, or the ends of its clips. */
import type { DocumentView, ElementView } from '../contract/elements.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseNumeric, parsePixels } from '../contract/startExpression.ts';
import { LONGEST_TIMELINE_SECONDS } from '../limits.ts';
import { CANONICAL_FRAMES_PER_SECOND } from '../marks.ts';
import { isMediaElement, resolveNaturalMediaTimelineDuration } from './mediaTiming.ts';
import { compositionAround, createRuntimeStartTimeResolver, type StartTimeResolver } from './startTimeResolver.ts';
import { positive } from './timingWindow.ts';

const IMAGE_SECONDS = 3;
/**
 * A fallback has to be longer than this to count at all.
 */
const SHORTEST_FALLBACK_SECONDS = 0.001;

/**
 * Either a number with its origin, or null with the reason why it is not known yet.
 */
type ElementDuration =
  | { source: 'authored' | 'default' | 'media'; seconds: number }
  | { source: 'pending'; seconds: null; reason: string };

/**
 * An authored length comes first, then the fixed length of an image, then what the source file has
 * left. A source of 10 seconds entered at 4 and played at rate 2 gives (10 - 4) / 2 = 3.
 */
function resolveElementDuration(facts: {
  tag: string;
  authoredDurationSeconds?: number | null;
  sourceDurationSeconds?: number | null;
  mediaStartSeconds?: number;
  playbackRate?: number;
}): ElementDuration {
  const authored = positive(facts.authoredDurationSeconds);
  if (authored !== null) return { source: 'authored', seconds: authored };
  if (facts.tag.toLowerCase() === 'img') return { source: 'default', seconds: IMAGE_SECONDS };

  const source = facts.sourceDurationSeconds ?? null;
  if (source === null) return { source: 'pending', seconds: null, reason: 'source duration not yet probed' };
  const seconds = resolveNaturalMediaTimelineDuration(source, facts.mediaStartSeconds ?? 0, facts.playbackRate ?? 1);
  return seconds === null
    ? { source: 'pending', seconds, reason: 'source reported a non-finite duration' }
    : { source: 'media', seconds };
}

/**
 * Even a known length may come with pending clips, so a caller that needs the final length has to
 * look at the count too.
 */
export interface ClipEndsDuration {
  seconds: number | null;
  source: 'authored' | 'derived' | 'unresolved';
  pendingClips: number;
  reason?: string;
}

/**
 * Takes the authored length or else the latest known end. Ends of 4, null and 6 give 6 with one
 * clip pending.
 */
export function clipEndsDuration(facts: {
  authoredDurationSeconds?: number | null;
  /** Null for an end that is not known yet. */
  clipEndsSeconds: (number | null)[];
}): ClipEndsDuration {
  const pendingClips = facts.clipEndsSeconds.filter((end) => end === null).length;
  const authored = positive(facts.authoredDurationSeconds);
  if (authored !== null) return { seconds: authored, source: 'authored', pendingClips };

  // Unknown ends count as 0 here, so they neither win nor spoil the maximum; a maximum of 0 is
  // treated as no length.
  const longest = positive(facts.clipEndsSeconds.reduce<number>((most, end) => Math.max(most, end ?? 0), 0));
  if (longest !== null) return { seconds: longest, source: 'derived', pendingClips };
  const reason =
    pendingClips > 0 ? "every clip's length is still pending" : 'no authored duration and no clip with a length';
  return { seconds: null, source: 'unresolved', pendingClips, reason };
}

export interface CompositionDurationChoice {
  seconds: number;
  from: 'declared' | 'timeline' | 'floor' | 'fallback' | 'derived';
  /**
   * Position of the winning floor in the caller's list; null when something other than a floor
   * decided.
   */
  floorIndex: number | null;
}

/**
 * A declared length wins outright. After it comes the timeline, provided that it is finite in
 * practice and no shorter than the highest floor or fallback, then that bar itself, and last the
 * derived length. A timeline of 4 with a floor of 6 gives 6 from 'floor'.
 */
export function chooseCompositionDuration(sources: {
  declared: number | null;
  timeline: () => number | null;
  floors: () => (number | null)[];
  fallback?: number | null;
  derived: () => number | null;
}): CompositionDurationChoice {
  const declared = positive(sources.declared);
  // The timeline and the floors are asked even when a declared length will win; only `derived`
  // waits until it is needed.
  const timeline = positive(sources.timeline());
  // Unknown floors become 0 instead of being dropped, which keeps `floorIndex` in step with the
  // caller's list.
  const floors = sources.floors().map((floor) => positive(floor) ?? 0);
  if (declared !== null) return { seconds: declared, from: 'declared', floorIndex: null };

  const floor = Math.max(0, ...floors);
  const given = positive(sources.fallback) ?? 0;
  const fallback = given > SHORTEST_FALLBACK_SECONDS ? given : 0;
  const bar = Math.max(floor, fallback);

  // An endless timeline (a repeat without end) says nothing about a film that has clips.
  const isEndless = timeline !== null && timeline >= LONGEST_TIMELINE_SECONDS;
  if (timeline !== null && !isEndless && timeline >= bar)
    return { seconds: timeline, from: 'timeline', floorIndex: null };
  if (bar === 0) {
    const derived = positive(sources.derived());
    // With no bar, a usable timeline has already been returned, so one that is left here is
    // endless. It is taken only when the clips give no length either.
    if (derived === null && timeline !== null) return { seconds: timeline, from: 'timeline', floorIndex: null };
    // Zero with the source 'derived' means that no length was found anywhere.
    return { seconds: derived ?? 0, from: 'derived', floorIndex: null };
  }
  // On a tie the floor is named rather than the fallback, and of equal floors the first.
  return floor >= fallback
    ? { seconds: bar, from: 'floor', floorIndex: floors.indexOf(floor) }
    : { seconds: bar, from: 'fallback', floorIndex: null };
}

/** The page's own composition: the first one that stands in no other. */
function findCompositionRoot(page: DocumentView): ElementView | null {
  // Nested compositions carry the same attribute, so the first match in the page need not be the
  // root.
  for (const element of page.querySelectorAll(`[${ATTRIBUTE.compositionId}]`)) {
    if (!compositionAround(element)) return element;
  }
  return null;
}

export interface StaticCompositionFacts {
  compositionId: string;
  id: string;
  width: number | null;
  height: number | null;
  fps: number;
  durationSeconds: number;
}

/**
 * What can be told of a composition without running it; null for a page that has none. `timelineSeconds`: the length of
 * its timeline, where somebody has read its script.
 */
export function staticCompositionDuration(
  page: DocumentView,
  timelineSeconds: number | null = null,
): StaticCompositionFacts | null {
  // Everything below is measured from this one root; other compositions at the top level lend it
  // neither id nor size.
  const root = findCompositionRoot(page);
  if (!root) return null;
  const resolver = createRuntimeStartTimeResolver({ documentRef: page, includeAuthoredTimingAttrs: true });
  const choice = chooseCompositionDuration({
    declared: parseNumeric(root.getAttribute(ATTRIBUTE.duration)),
    timeline: () => timelineSeconds,
    // The order fixes the meaning of `floorIndex`: 0 for media, 1 for nested compositions.
    floors: () => [mediaFloor(page, resolver), subCompositionFloor(page, root, resolver)],
    // Runs only if neither floor gives a length. While a clip is pending it yields null, which
    // leads to a duration of 0 unless there is an endless timeline.
    derived: () => derivedDuration(page, root, resolver).seconds,
  });
  return {
    compositionId: root.getAttribute(ATTRIBUTE.compositionId) ?? '',
    id: root.id,
    width: positive(parsePixels(root.getAttribute(ATTRIBUTE.width))),
    height: positive(parsePixels(root.getAttribute(ATTRIBUTE.height))),
    fps: CANONICAL_FRAMES_PER_SECOND,
    durationSeconds: choice.seconds,
  };
}

/** The end of the last media element whose length is known. */
export function mediaFloor(page: DocumentView, resolver: StartTimeResolver): number | null {
  // Looks through the whole page, including media inside nested compositions.
  const ends = [...page.querySelectorAll('video, audio')].map((element) => {
    const duration = resolver.resolveDurationForElement(element);
    return duration === null ? null : resolver.resolveMediaStartForElement(element) + duration;
  });
  return clipEndsDuration({ clipEndsSeconds: ends }).seconds;
}

/**
 * The latest known end among the hosts directly inside this root. Hosts nested deeper are left
 * out, since they belong to another composition.
 */
export function subCompositionFloor(page: DocumentView, root: ElementView, resolver: StartTimeResolver): number | null {
  const hosts = [...page.querySelectorAll(`[${ATTRIBUTE.start}]`)].filter(
    (element) =>
      compositionAround(element) === root &&
      (element.hasAttribute(ATTRIBUTE.compositionId) || element.hasAttribute(ATTRIBUTE.compositionSrc)),
  );
  // Hosts without a known length are dropped, so the floor may rise once more is known.
  const ends = hosts.map((host) => endOf(host, resolver)).filter((end) => end !== null);
  return clipEndsDuration({ clipEndsSeconds: ends }).seconds;
}

/**
 * The latest end of all timed elements but the root, and only when none is pending: a partial
 * maximum could be too short. The floors, in contrast, accept what is known so far.
 */
export function derivedDuration(
  page: DocumentView,
  root: ElementView,
  resolver: StartTimeResolver,
  lottieLoading = false,
): ClipEndsDuration {
  const ends: (number | null)[] = [];
  for (const element of page.querySelectorAll(`[${ATTRIBUTE.start}]`)) {
    if (element === root) continue;
    const end = endOf(element, resolver);
    // Given only the tag, this finds a length for images alone, so an image without its own
    // duration ends 3 seconds after its start.
    const { seconds } = resolveElementDuration({ tag: element.localName });
    // A resolved end goes before the image default. Media without a length holds the result back,
    // while other elements without one are ignored.
    if (end !== null) ends.push(end);
    else if (seconds !== null) ends.push(resolver.resolveStartForElement(element) + seconds);
    else if (isMediaElement(element)) ends.push(null);
  }
  // A Lottie source counts as pending even when every other clip has its end.
  if (lottieLoading || page.querySelector(`[${ATTRIBUTE.lottieSource}]`)) ends.push(null);

  const result = clipEndsDuration({ clipEndsSeconds: ends });
  if (result.pendingClips === 0) return result;
  // Discards the maximum of the known ends but keeps the count of pending clips.
  return { ...result, seconds: null, source: 'unresolved', reason: "a clip's length is pending" };
}

/**
 * A length of 0 counts as unknown, so such a clip adds no end.
 */
function endOf(element: ElementView, resolver: StartTimeResolver): number | null {
  const duration = positive(resolver.resolveDurationForElement(element));
  return duration === null ? null : resolver.resolveStartForElement(element) + duration;
}
