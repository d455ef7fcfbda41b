import type { ClipMove } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { toMillisecond } from './snapping.ts';
import { endOf } from './trims.ts';

/**
 * Moves a row's clips up to where the free room around `time` begins, up to the first locked one. Nothing where there is no
 * room, or nothing after it. What is linked to a clip keeps in step with it.
 */
export function planCloseGap(elements: readonly TimelineElement[], track: number, time: Seconds): ClipMove[] {
  const row = elements.filter((element) => element.track === track);
  const after = row.filter(({ start }) => start >= time).toSorted((one, other) => one.start - other.start);
  const [next] = after;
  if (!next || row.some((element) => element.start < time && time < endOf(element))) return [];

  const shift = next.start - Math.max(0, ...row.map(endOf).filter((end) => end <= time));
  if (shift < 0.001) return [];
  const locked = after.findIndex(({ timelineLocked }) => timelineLocked);
  const moving = locked === -1 ? after : after.slice(0, locked);
  const links = new Set(moving.flatMap(({ linkId }) => linkId ?? []));
  const partners = elements.filter(
    ({ track: own, linkId, timelineLocked }) => own !== track && linkId && links.has(linkId) && !timelineLocked,
  );
  return [...moving, ...partners].map((element) => ({
    element,
    updates: { start: Math.max(0, toMillisecond(element.start - shift)) },
  }));
}

/** Where anything of them is on, as few stretches as there can be. */
export function spansOf(clips: readonly TimelineElement[]): Span[] {
  const spans: Span[] = [];
  for (const { start, duration } of clips.toSorted((one, other) => one.start - other.start)) {
    const last = spans.at(-1);
    if (last && start <= last.end + 0.001) last.end = Math.max(last.end, start + duration);
    else spans.push({ start, end: start + duration });
  }
  return spans;
}

/** Where a row is empty, up to the film's end. */
export function gapsOf(clips: readonly TimelineElement[], duration: Seconds): Span[] {
  const taken = spansOf(clips);
  return [...taken, { start: duration, end: duration }].flatMap(({ start }, at) => {
    const end = taken[at - 1]?.end ?? 0;
    return start - end > 0.01 ? [{ start: end, end: start }] : [];
  });
}

/** Closes every gap of a row, from its start on. */
export function planCloseAllGaps(elements: readonly TimelineElement[], track: number): ClipMove[] {
  const starts = new Map<number, Seconds>();
  let now = elements;
  const order = elements.flatMap(({ track: own }, at) => (own === track ? [at] : []));
  for (const at of order.toSorted((one, other) => elements[one]!.start - elements[other]!.start)) {
    const moves = planCloseGap(now, track, now[at]!.start);
    for (const { element, updates } of moves) starts.set(now.indexOf(element), updates.start!);
    now = elements.map((element, place) => ({ ...element, start: starts.get(place) ?? element.start }));
  }
  return [...starts]
    .filter(([at, start]) => start !== elements[at]!.start)
    .map(([at, start]) => ({ element: elements[at]!, updates: { start } }));
}
