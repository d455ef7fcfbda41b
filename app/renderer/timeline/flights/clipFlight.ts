import { holdStyles } from '@vantora/core/frame/styleHold.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Point, Seconds } from '@vantora/studio-contracts/units.ts';
import type { ClipDifference } from '../../studio/clipDifferences.ts';
import { scaleNow, trackLayout } from '../view/timelineGeometry.ts';

type Timing = Pick<TimelineElement, 'start' | 'duration' | 'track'>;

export type FlightKind =
  | { kind: 'drop'; after: Timing }
  | { kind: 'move'; before: Timing; after: Timing }
  /** `continued`: so much of what it has lost plays on in clips of its own. */
  | { kind: 'trim'; before: Timing; after: Timing; continued?: Seconds };

/** Seconds that are only rounding. */
const isSame = (one: Seconds, other: Seconds) => Math.abs(one - other) < 0.001;

/** How a change of a clip is seen happening; none for one that leaves it where it is, as long as it was. */
export function clipFlightKind(difference: ClipDifference): FlightKind | undefined {
  if (difference.kind === 'removed') return undefined;
  const { after } = difference;
  if (difference.kind === 'added') return { kind: 'drop', after };
  const { before, continued } = difference;
  if (!isSame(before.duration, after.duration)) return { kind: 'trim', before, after, ...(continued && { continued }) };
  const stays = isSame(before.start, after.start) && before.track === after.track;
  return stays ? undefined : { kind: 'move', before, after };
}

/** Pixels and degrees by which a clip is raised while it is carried. */
const [LIFT, TILT] = [9, 1.2];
/** A clip that is new falls from so far above. Pixels. */
const FALL = 38;
const ABOVE = '6';
const HELD = ['transform', 'z-index', 'filter', 'opacity', 'left', 'width'];

export interface ClipFlight {
  /** "leave": a clip that is gone. */
  kind: FlightKind['kind'] | 'leave';
  /** `travel` and `lift` go from 0 to 1. Nothing once it is released. */
  show: (travel: number, lift: number) => void;
  /** Where a hand holds the clip then, in the window. */
  point: (travel: number, lift: number) => Point;
  release: () => void;
}

/** Puts a clip back to where it was, and shows it at any point of its way. It begins at once, before the next picture. */
export function clipFlight(clip: HTMLElement, flight: FlightKind): ClipFlight {
  const hold = holdStyles(clip, HELD);
  const rows = clip.closest<HTMLElement>('[data-timeline-rows]');
  // On its way a clip may be where the timeline has nothing, and would give it more to scroll.
  const around = rows && holdStyles(rows, ['overflow-x']);
  around?.write([['overflow-x', 'clip']]);
  const at = placeBefore(flight);
  let old: HTMLElement | undefined;
  let isOver = false;

  const trimmed = (travel: number): Omit<Timing, 'track'> => {
    if (flight.kind !== 'trim') return flight.after;
    const { after, before, continued = 0 } = flight;
    return {
      start: after.start + (before.start - after.start) * (1 - travel),
      duration: after.duration + (before.duration - continued - after.duration) * (1 - travel),
    };
  };
  const shifted = (travel: number, lift: number): Point => ({
    x: at.x * (1 - travel),
    y: at.y * (1 - travel) - (flight.kind === 'move' ? LIFT * lift : 0),
  });
  const show = (travel: number, lift: number) => {
    if (isOver) return;
    if (flight.kind === 'trim') {
      const { duration, start } = trimmed(travel);
      hold.write([
        ['left', `calc(var(--pps) * ${start} * 1px)`],
        ['width', `max(3px, calc(var(--pps) * ${duration} * 1px))`],
        ['z-index', ABOVE],
      ]);
      return;
    }
    if (flight.kind === 'move' && lift > 0) old ??= markPlace(clip, at);
    const { x, y } = shifted(travel, lift);
    const size = flight.kind === 'drop' ? 0.6 + 0.4 * travel : 1;
    hold.write([
      ['transform', `translate(${x}px, ${y}px) scale(${size}) rotate(${-TILT * lift}deg)`],
      ['z-index', ABOVE],
      ['filter', lift > 0 ? `drop-shadow(0 ${8 * lift}px ${8 * lift}px rgb(0 0 0 / ${0.28 * lift}))` : 'none'],
      ...(flight.kind === 'drop' ? [['opacity', String(Math.min(1, travel * 3))] as [string, string]] : []),
    ]);
  };
  show(0, 0);

  return {
    kind: flight.kind,
    show,
    point(travel, lift) {
      // Where it is drawn now already has the way in it.
      const rest = restPoint(clip.parentElement!, trimmed(travel));
      const { x, y } = shifted(travel, lift);
      return { x: rest.x + x, y: rest.y + y };
    },
    release() {
      if (isOver) return;
      isOver = true;
      old?.remove();
      around?.release();
      hold.release();
    },
  };
}

/** From where it is to where it was. */
function placeBefore(flight: FlightKind): Point {
  if (flight.kind === 'drop') return { x: 0, y: -FALL };
  if (flight.kind === 'trim') return { x: 0, y: 0 };
  const { geometry } = trackLayout();
  const { after, before } = flight;
  return {
    x: (before.start - after.start) * scaleNow(),
    y: before.track === after.track ? 0 : geometry.getRowTop(before.track) - geometry.getRowTop(after.track),
  };
}

/** The place that it leaves stays to be seen until it has landed. */
function markPlace(clip: HTMLElement, { x, y }: Point): HTMLElement {
  const mark = document.createElement('i');
  mark.ariaHidden = 'true';
  mark.dataset.clipLeft = '';
  mark.className = 'pointer-events-none absolute inset-y-0 rounded-clip border border-dashed border-ink-3';
  Object.assign(mark.style, { left: clip.style.left, width: clip.style.width, transform: `translate(${x}px, ${y}px)` });
  clip.before(mark);
  return mark;
}

/** Near its end where it can be seen, so that the hand does not cover its name. */
export function restPoint(lane: HTMLElement, { duration, start }: Omit<Timing, 'track'>): Point {
  const { height, left, top } = lane.getBoundingClientRect();
  const [from, length] = [start * scaleNow(), duration * scaleNow()];
  return { x: left + from + Math.max(length / 2, length - 14), y: top + height * 0.6 };
}

export const clipSelector = (key: string) => `[data-clip][data-timeline-focus-id="${CSS.escape(key)}"]`;

export const clipElement = (key: string) => document.querySelector<HTMLElement>(clipSelector(key));
