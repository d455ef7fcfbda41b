import type { ClipTiming } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../clipKey.ts';
import { isSound } from './clipKind.ts';
import { bringsOverlap, isSameTime } from './clipMoves.ts';
import { toMillisecond } from './snapping.ts';

export type TrimEdge = 'start' | 'end';
export type Trim = ClipTiming & { element: TimelineElement };

const SHORTEST: Seconds = 0.1;
const EPSILON = 1e-3;

const isMedia = ({ tag }: TimelineElement) => tag === 'video' || tag === 'audio';
export const endOf = ({ start, duration }: Pick<TimelineElement, 'start' | 'duration'>) => start + duration;

const canTrimEdge = ({ timelineLocked }: TimelineElement): boolean => !timelineLocked;

/** Who is trimmed by a grab of this clip: all chosen clips if it is one of them and all can be, else itself. */
export function trimMembers(
  elements: readonly TimelineElement[],
  selected: ReadonlySet<string>,
  grabbed: TimelineElement,
): TimelineElement[] {
  const chosen = elements.filter((element) => selected.has(keyOf(element)));
  return selected.has(keyOf(grabbed)) && chosen.every(canTrimEdge) ? chosen : [grabbed];
}

/** Moves one edge by `delta`, as far as the recording, the clips beside it and the shortest length allow. */
export function trimClip(
  element: TimelineElement,
  edge: TrimEdge,
  delta: Seconds,
  others: readonly TimelineElement[],
): Trim {
  const beside = others.filter((other) => other.track === element.track && keyOf(other) !== keyOf(element));
  const rate = element.playbackRate ?? 1;
  const played = element.playbackStart ?? 0;

  if (edge === 'start') {
    const before = beside.map(endOf).filter((end) => end <= element.start + EPSILON);
    const playsOn = isMedia(element) || element.playbackStart !== undefined;
    const earliest = Math.max(0, ...before, playsOn ? element.start - played / rate : 0);
    const start = toMillisecond(clamp(element.start + delta, earliest, endOf(element) - SHORTEST));
    const moved = start - element.start;
    return {
      element,
      start,
      duration: toMillisecond(element.duration - moved),
      // What is seen of the recording stays at its time.
      ...(playsOn && { playbackStart: toMillisecond(played + moved * rate) }),
    };
  }
  const after = beside.map(({ start }) => start).filter((start) => start >= endOf(element) - EPSILON);
  const recorded = isMedia(element) && element.sourceDuration ? (element.sourceDuration - played) / rate : Infinity;
  const latest = Math.min(...after, element.start + Math.max(recorded, element.duration));
  const end = clamp(endOf(element) + delta, element.start + SHORTEST, latest);
  return { element, start: element.start, duration: toMillisecond(end - element.start) };
}

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value));

export function hasChanged({ element, start, duration, playbackStart = element.playbackStart }: Trim): boolean {
  const isSame =
    isSameTime(start, element.start) &&
    isSameTime(duration, element.duration) &&
    isSameTime(playbackStart ?? 0, element.playbackStart ?? 0);
  return !isSame;
}

/**
 * The cut at this edge moves, with those of `members` that stand at the same time: what a clip gives up its neighbour takes, so
 * that nothing else moves. All go as far as each of them can. Nothing for a clip that no other adjoins.
 */
export function rollCuts(
  grabbed: TimelineElement,
  members: readonly TimelineElement[],
  edge: TrimEdge,
  delta: Seconds,
  elements: readonly TimelineElement[],
): Trim[] {
  const other = edge === 'start' ? 'end' : 'start';
  const cutOf = (clip: TimelineElement, at: TrimEdge) => (at === 'start' ? clip.start : endOf(clip));
  const isHere = (clip: TimelineElement) => Math.abs(cutOf(clip, edge) - cutOf(grabbed, edge)) < EPSILON;
  const pairs = members.filter(isHere).flatMap((clip): [TimelineElement, TrimEdge][] => {
    const neighbour = elements.find(
      (one) => one !== clip && one.track === clip.track && Math.abs(cutOf(one, other) - cutOf(clip, edge)) < EPSILON,
    );
    return neighbour && canTrimEdge(neighbour)
      ? [
          [clip, edge],
          [neighbour, other],
        ]
      : [];
  });
  const trimAll = (by: Seconds) => pairs.map(([clip, at]) => trimClip(clip, at, by, []));
  const ways = trimAll(delta).map((trim, place) => {
    const at = pairs[place]![1];
    return (at === 'start' ? trim.start : endOf(trim)) - cutOf(trim.element, at);
  });
  return trimAll(ways.reduce((least, way) => (Math.abs(way) < Math.abs(least) ? way : least), delta));
}

/** Another part of the recording plays in the same place. Nothing for what is no recording. */
export function slipClips(members: readonly TimelineElement[], by: Seconds): Trim[] {
  const recordings = members.filter(isMedia);
  const roomOf = ({
    duration,
    playbackRate: rate = 1,
    playbackStart: played = 0,
    sourceDuration,
  }: TimelineElement) => ({
    back: played / rate,
    on: sourceDuration ? Math.max(0, (sourceDuration - played) / rate - duration) : Infinity,
  });
  const rooms = recordings.map(roomOf);
  const way = clamp(by, -Math.min(...rooms.map(({ back }) => back)), Math.min(...rooms.map(({ on }) => on)));
  return recordings.map((element) => ({
    element,
    start: element.start,
    duration: element.duration,
    playbackStart: toMillisecond((element.playbackStart ?? 0) + way * (element.playbackRate ?? 1)),
  }));
}

const timesOf = (trim: Trim | undefined) => trim && { start: trim.start, duration: trim.duration };

/** Locked clips and sounds stay where they are; music runs under a cut, it does not close up with it. */
const ripples = (element: TimelineElement) => !element.timelineLocked && !isSound(element);

/**
 * Clips that move up by what trims have freed before them, with their new starts. Null where one would come to lie on another
 * that began before the gap, and so stays.
 */
export function planRippleAfterTrim(
  elements: readonly TimelineElement[],
  trims: readonly Trim[],
): { element: TimelineElement; start: Seconds }[] | null {
  const trimmed = new Map(trims.map((trim) => [keyOf(trim.element), trim]));
  const freed = trims
    .filter(({ element }) => ripples(element))
    .flatMap((trim) => [
      { at: trim.element.start, seconds: trim.start - trim.element.start },
      { at: endOf(trim), seconds: endOf(trim.element) - endOf(trim) },
    ])
    .filter(({ seconds }) => seconds > EPSILON);
  const moved = elements.filter(ripples).flatMap((element) => {
    const { start } = trimmed.get(keyOf(element)) ?? element;
    const shift = freed.filter(({ at }) => at < start).reduce((sum, { seconds }) => sum + seconds, 0);
    return shift > EPSILON ? [{ element, start: Math.max(0, toMillisecond(start - shift)), shift }] : [];
  });
  // What is linked to a clip keeps in step with it.
  const partners = elements.flatMap((element) => {
    if (ripples(element) || element.timelineLocked || !element.linkId) return [];
    const leader = moved.find((one) => one.element.linkId === element.linkId);
    const start = trimmed.get(keyOf(element))?.start ?? element.start;
    return leader ? [{ element, start: Math.max(0, toMillisecond(start - leader.shift)) }] : [];
  });
  const all = [...moved.map(({ element, start }) => ({ element, start })), ...partners];
  const timed = elements.map((element) => ({ ...element, ...timesOf(trimmed.get(keyOf(element))) }));
  return bringsOverlap(timed, new Map(all.map(({ element, start }) => [keyOf(element), start]))) ? null : all;
}
