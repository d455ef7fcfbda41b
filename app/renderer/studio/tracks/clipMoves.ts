import type { ClipMove } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../clipKey.ts';
import { isInsideGroup } from './audioGroups.ts';
import { toMillisecond } from './snapping.ts';
import { isSound } from './clipKind.ts';
import { rowsOf, type TrackRow } from './trackRows.ts';

const EPSILON = 1e-6;
const endOf = ({ start, duration }: Pick<TimelineElement, 'start' | 'duration'>) => start + duration;

/** Where a dragged clip would land: on a row, or on a new one that opens above row `insertRow`. */
export interface RowTarget {
  row: number;
  insertRow: number | null;
}

/** Share of a row's height, at both of its edges, in which the hand means the place between two rows. */
const BETWEEN = 0.22;

/** Pictures stay among pictures and sounds among sounds. */
export function rowAtPointer(clip: TimelineElement, rowFloat: number, rows: readonly TrackRow[]): RowTarget {
  const sound = isSound(clip);
  const own = rows.filter((row) => row.sound === sound).map(({ index }) => index);
  const [first, last] = [own[0] ?? 0, own.at(-1) ?? 0];
  const alone = rows[clip.track]?.clips.length === 1;
  const insertRow = proposeInsert(rowFloat, first, last, rows);
  // Beside its own row a clip that stands there alone would only open the row that it leaves.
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
 * near the later wins. What overlaps already may stay so, but for one that comes from another row.
 */
export function nearestFreeDelta(
  moving: readonly TimelineElement[],
  standing: readonly TimelineElement[],
  wanted: Seconds,
  { entersRow = false } = {},
): Seconds {
  const floor = -Math.min(...moving.map(({ start }) => start));
  const taken: [from: Seconds, to: Seconds][] = [];
  for (const clip of moving) {
    for (const other of standing) {
      if (other.track !== clip.track) continue;
      if (!entersRow && clip.start < endOf(other) - EPSILON && endOf(clip) > other.start + EPSILON) continue;
      taken.push([other.start - endOf(clip), endOf(other) - clip.start]);
    }
  }
  const isFree = (delta: Seconds) =>
    delta >= floor - EPSILON && !taken.some(([from, to]) => delta > from + EPSILON && delta < to - EPSILON);
  const candidates = [Math.max(wanted, floor), floor, ...taken.flat()].filter(isFree);
  return toMillisecond(
    candidates.reduce((best, delta) => {
      const [near, nearest] = [Math.abs(delta - wanted), Math.abs(best - wanted)];
      return near < nearest - EPSILON || (near < nearest + EPSILON && delta > best) ? delta : best;
    }, candidates[0] ?? 0),
  );
}

interface Passing {
  delta: Seconds;
  /** Where the others begin then, by key. */
  starts: ReadonlyMap<string, Seconds>;
}

/**
 * A clip whose edge is dragged over the middle of its neighbours changes places with them: the space between them stays. Null
 * where it has passed none, or lands in free space.
 */
export function passNeighbours(
  clip: TimelineElement,
  wanted: Seconds,
  standing: readonly TimelineElement[],
): Passing | null {
  const row = standing.filter(({ track }) => track === clip.track);
  const end = wanted + clip.duration;
  const isFree = row.every((other) => other.start >= end - EPSILON || endOf(other) <= wanted + EPSILON);
  const middleOf = ({ start, duration }: TimelineElement) => start + duration / 2;
  const later = row.filter((other) => other.start >= endOf(clip) - EPSILON && middleOf(other) < end);
  const earlier = row.filter((other) => endOf(other) <= clip.start + EPSILON && middleOf(other) > wanted);
  const passed = later.length > 0 ? later : earlier;
  if (isFree || passed.length === 0 || passed.some(({ timelineLocked }) => timelineLocked)) return null;
  const [first, last] = [Math.min(...passed.map(({ start }) => start)), Math.max(...passed.map(endOf))];
  const shift = later.length > 0 ? clip.start - first : endOf(clip) - last;
  return {
    delta: toMillisecond(later.length > 0 ? last - endOf(clip) : first - clip.start),
    starts: new Map(passed.map((other) => [keyOf(other), toMillisecond(other.start + shift)])),
  };
}

interface MovePlan {
  dragged: TimelineElement;
  /** All that move with it, itself among them. */
  moving: readonly TimelineElement[];
  delta: Seconds;
  target: RowTarget;
  elements: readonly TimelineElement[];
  rows: readonly TrackRow[];
  /** The clip with which the dragged one changes places. */
  passing?: Passing | null;
}

/** The moves to write; null where a locked clip would have to make room. */
export function planMoves({ dragged, moving, delta, target, elements, rows, passing }: MovePlan): ClipMove[] | null {
  const starts = new Map([
    ...(passing?.starts ?? []),
    ...moving.map((clip) => [keyOf(clip), toMillisecond(clip.start + delta)] as const),
  ]);
  const numbers =
    target.insertRow === null ? new Map<number, number>() : openRow(target.insertRow, isSound(dragged), rows);
  const number = target.insertRow === null ? rows[target.row]?.authored : numbers.get(-1);
  const moves: ClipMove[] = [];
  for (const element of elements) {
    const isDragged = keyOf(element) === keyOf(dragged);
    const start = starts.get(keyOf(element));
    const track = isDragged ? number : numbers.get(element.track);
    const movesRow = track !== undefined && track !== element.authoredTrack;
    if (start === undefined && !movesRow) continue;
    if (element.timelineLocked) {
      console.warn('[Timeline] Track insert refused: locked clip', keyOf(element), 'would need renumbering');
      return null;
    }
    const leavesGroup = isDragged && target.insertRow !== null && element.audioGroup !== undefined;
    moves.push({
      element,
      updates: {
        ...(start !== undefined && start !== element.start && { start }),
        ...(movesRow && { track }),
        ...(leavesGroup && { audioGroup: null }),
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
