import type { ClipMove } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../clipKey.ts';
import { isInsideGroup } from './audioGroups.ts';
import { toMillisecond } from './snapping.ts';
import { isSound } from './clipKind.ts';
import { rowsOf, type TrackRow } from './trackRows.ts';

const EPSILON = 1e-6;
/** Starts are rounded to the millisecond each by itself. */
const ROUNDING = 2e-3;
/** A cut is finer than what a hand moves: the difference between both is no edit. */
export const isSameTime = (one: Seconds, other: Seconds): boolean => Math.abs(one - other) < ROUNDING;
/** Whether a clip goes on behind a time at which it has begun: one that only meets it there does not. */
export const runsOver = ({ start, duration }: Pick<TimelineElement, 'start' | 'duration'>, time: Seconds): boolean =>
  time > start && time < start + duration && !isSameTime(time, start) && !isSameTime(time, start + duration);
const endOf = ({ start, duration }: Pick<TimelineElement, 'start' | 'duration'>) => start + duration;

/** Where a dragged clip would land: on a row, or on a new one that opens above row `insertRow`. */
export interface RowTarget {
  row: number;
  insertRow: number | null;
}

/** Share of a row's height, at both of its edges, in which the hand means the place between two rows. */
const BETWEEN = 0.22;

/** Pictures stay among pictures and sounds among sounds. `riders`: how many clips leave the row together. */
export function rowAtPointer(
  clip: TimelineElement,
  rowFloat: number,
  rows: readonly TrackRow[],
  riders = 1,
): RowTarget {
  const sound = isSound(clip);
  const own = rows.filter((row) => row.sound === sound).map(({ index }) => index);
  const [first, last] = [own[0] ?? 0, own.at(-1) ?? 0];
  const alone = rows[clip.track]?.clips.length === riders;
  const insertRow = proposeInsert(rowFloat, first, last, rows);
  // Beside their own row clips that stand there alone would only open the row that they leave.
  if (insertRow !== null && !(alone && (insertRow === clip.track || insertRow === clip.track + 1))) {
    return { row: clip.track, insertRow };
  }
  return { row: Math.min(last, Math.max(first, Math.floor(rowFloat))), insertRow: null };
}

function proposeInsert(rowFloat: number, first: number, last: number, rows: readonly TrackRow[]): number | null {
  if (rowFloat < first + BETWEEN) return first;
  if (rowFloat > last + 1 - BETWEEN) return last + 1;
  return rowBetween(rowFloat, rows);
}

/**
 * The movement nearest to the wanted one by which no moving clip comes to lie on one that stands still. Of two equally
 * near the later wins. What overlaps already may stay so, but for clips that come to row `entersRow` from another one.
 */
export function nearestFreeDelta(
  moving: readonly TimelineElement[],
  standing: readonly TimelineElement[],
  wanted: Seconds,
  { entersRow }: { entersRow?: number } = {},
): Seconds {
  const floor = -Math.min(...moving.map(({ start }) => start));
  const taken: [from: Seconds, to: Seconds][] = [];
  for (const clip of moving) {
    for (const other of standing) {
      if (other.track !== clip.track) continue;
      if (clip.track !== entersRow && clip.start < endOf(other) - EPSILON && endOf(clip) > other.start + EPSILON)
        continue;
      taken.push([other.start - endOf(clip), endOf(other) - clip.start]);
    }
  }
  const start = Math.max(wanted, floor);
  // Joined where they overlap; the ends of the stretch that the hand is in are the nearest free places.
  let stretch: [from: Seconds, to: Seconds] | undefined;
  const isIn = () => stretch !== undefined && start > stretch[0] + EPSILON && start < stretch[1] - EPSILON;
  for (const [from, to] of taken.sort(([one], [other]) => one - other)) {
    if (stretch && from < stretch[1] - EPSILON) stretch[1] = Math.max(stretch[1], to);
    else if (isIn()) break;
    else stretch = [from, to];
  }
  if (!stretch || !isIn()) return toMillisecond(start);
  const [before, after] = stretch;
  const isBefore = before >= floor - EPSILON && start - before < after - start - EPSILON;
  return toMillisecond(isBefore ? before : after);
}

export interface Passing {
  delta: Seconds;
  /** Where the others begin then, by key. */
  starts: ReadonlyMap<string, Seconds>;
}

/**
 * A clip whose edge is dragged over the middle of its neighbours changes places with them: the space between them stays. What
 * is linked to either goes along. Null where it has passed none, lands in free space, or something would come to lie on another.
 */
export function passNeighbours(
  clip: TimelineElement,
  wanted: Seconds,
  moving: readonly TimelineElement[],
  standing: readonly TimelineElement[],
): Passing | null {
  const row = standing.filter(({ track }) => track === clip.track);
  const end = wanted + clip.duration;
  const isFree = row.every((other) => other.start >= end - EPSILON || endOf(other) <= wanted + EPSILON);
  const middleOf = ({ start, duration }: TimelineElement) => start + duration / 2;
  const later = row.filter((other) => other.start >= endOf(clip) - EPSILON && middleOf(other) < end);
  const earlier = row.filter((other) => endOf(other) <= clip.start + EPSILON && middleOf(other) > wanted);
  const passed = later.length > 0 ? later : earlier;
  if (isFree || passed.length === 0 || moving.some((one) => one !== clip && one.track === clip.track)) return null;
  const [first, last] = [Math.min(...passed.map(({ start }) => start)), Math.max(...passed.map(endOf))];
  const shift = later.length > 0 ? clip.start - first : endOf(clip) - last;
  const delta = toMillisecond(later.length > 0 ? last - endOf(clip) : first - clip.start);
  const links = new Set(passed.flatMap(({ linkId }) => linkId ?? []));
  const making = standing.filter((one) => passed.includes(one) || (one.linkId !== undefined && links.has(one.linkId)));
  if (making.some(({ timelineLocked }) => timelineLocked)) return null;
  const starts = new Map(making.map((other) => [keyOf(other), toMillisecond(other.start + shift)]));
  const after = new Map([...moving.map((one) => [keyOf(one), one.start + delta] as const), ...starts]);
  return bringsOverlap([...moving, ...standing], after) ? null : { delta, starts };
}

/** Whether new starts would lay clips on others of their row that they do not lie on yet, or before the film's beginning. */
export function bringsOverlap(elements: readonly TimelineElement[], starts: ReadonlyMap<string, Seconds>): boolean {
  const startOf = (clip: TimelineElement) => starts.get(keyOf(clip)) ?? clip.start;
  return elements.some((one) => {
    if (!starts.has(keyOf(one))) return false;
    const [start, end] = [startOf(one), startOf(one) + one.duration];
    const meets = (other: TimelineElement) =>
      startOf(other) < end - ROUNDING && startOf(other) + other.duration > start + ROUNDING;
    const met = (other: TimelineElement) => other.start < endOf(one) - ROUNDING && endOf(other) > one.start + ROUNDING;
    return (
      start < -ROUNDING ||
      elements.some((other) => other !== one && other.track === one.track && meets(other) && !met(other))
    );
  });
}

interface MovePlan {
  dragged: TimelineElement;
  /** All that move with it, itself among them. Those of its row change the row with it. */
  moving: readonly TimelineElement[];
  delta: Seconds;
  target: RowTarget;
  elements: readonly TimelineElement[];
  rows: readonly TrackRow[];
  /** The neighbours with which the dragged one changes places. */
  passing?: Passing | null;
}

/** The moves to write; null where a locked clip would have to make room. */
export function planMoves({ dragged, moving, delta, target, elements, rows, passing }: MovePlan): ClipMove[] | null {
  const starts = new Map([
    ...(passing?.starts ?? []),
    ...moving.map((clip) => [keyOf(clip), toMillisecond(clip.start + delta)] as const),
  ]);
  const isNewRow = target.insertRow !== null;
  const numbers = isNewRow ? openRow(target.insertRow!, isSound(dragged), rows) : new Map<number, number>();
  const changesRow = isNewRow || target.row !== dragged.track;
  const riders = new Set(changesRow ? moving.filter(({ track }) => track === dragged.track) : []);
  const number = isNewRow ? numbers.get(-1) : rows[target.row]?.authored;
  // What sounds on a group's row goes through the group's fader, and nothing else does.
  const group = isNewRow ? undefined : rows[target.row]?.group;
  const moves: ClipMove[] = [];
  for (const element of elements) {
    const isRider = riders.has(element);
    const start = starts.get(keyOf(element));
    const track = isRider ? number : numbers.get(element.track);
    const movesRow = track !== undefined && track !== element.authoredTrack;
    if (start === undefined && !movesRow) continue;
    if (element.timelineLocked) {
      console.warn('[Timeline] Track insert refused: locked clip', keyOf(element), 'would need renumbering');
      return null;
    }
    moves.push({
      element,
      updates: {
        ...(start !== undefined && !isSameTime(start, element.start) && { start }),
        ...(movesRow && { track }),
        ...(isRider && element.audioGroup !== group && { audioGroup: group ?? null }),
      },
    });
  }
  return moves.filter(({ updates }) => Object.keys(updates).length > 0);
}

/**
 * The number of a new row for something that is dropped, and the clips that make room; null where a locked one would
 * have to.
 */
export function planNewTrackRow(elements: readonly TimelineElement[], insertRow: number, sound: boolean) {
  const numbers = openRow(insertRow, sound, rowsOf(elements));
  const renumbers = elements.flatMap((clip) =>
    numbers.has(clip.track) ? [{ clip, track: numbers.get(clip.track)! }] : [],
  );
  return renumbers.some(({ clip }) => clip.timelineLocked) ? null : { track: numbers.get(-1)!, renumbers };
}

/** The row above which a new one would open, where the hand is between two. Groups are not torn apart. */
export function rowBetween(rowFloat: number, rows: readonly TrackRow[]): number | null {
  const boundary = Math.round(rowFloat);
  return Math.abs(rowFloat - boundary) < BETWEEN / 2 && !isInsideGroup(boundary, rows) ? boundary : null;
}

/**
 * Numbers for the rows once a new one has opened above `insertRow`; the new row's stands under -1. Only rows that must
 * make room change, and no number is used that the other kind has.
 */
function openRow(insertRow: number, sound: boolean, rows: readonly TrackRow[]): Map<number, number> {
  const foreign = new Set(rows.filter((row) => row.sound !== sound).map(({ authored }) => authored));
  const own = rows.filter((row) => row.sound === sound);
  // From the lowest number up: pictures count from the bottom row, sounds from the top one.
  const below = own.filter(({ index }) => (sound ? index < insertRow : index >= insertRow));
  const above = own.filter((row) => !below.includes(row)).sort((one, other) => one.authored - other.authored);
  const free = (from: number) => {
    let number = from;
    while (foreign.has(number)) number += 1;
    return number;
  };

  let number = free(below.length ? Math.max(...below.map(({ authored }) => authored)) + 1 : (above[0]?.authored ?? 0));
  const numbers = new Map([[-1, number]]);
  for (const { index, authored } of above) {
    if (authored > number) break;
    number = free(number + 1);
    numbers.set(index, number);
  }
  return numbers;
}
