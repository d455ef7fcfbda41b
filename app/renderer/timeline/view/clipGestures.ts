import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { PointerEvent as ReactPointerEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { withLinked } from '../../studio/edits/clipSteps.ts';
import type { Film } from '../../studio/film.ts';
import { beatsOf } from '../../studio/media/clipBeats.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import {
  nearestFreeDelta,
  passNeighbours,
  planMoves,
  rowAtPointer,
  type RowTarget,
} from '../../studio/tracks/clipMoves.ts';
import { collectSnapTargets, nearestTarget, snapClipStart, typeOfTarget } from '../../studio/tracks/snapping.ts';
import { stackingAfterMove } from '../../studio/tracks/stacking.ts';
import {
  hasChanged,
  planRippleAfterTrim,
  trimClip,
  trimMembers,
  type Trim,
  type TrimEdge,
} from '../../studio/tracks/trims.ts';
import { pinScale } from '../../studio/tracks/timelineScale.ts';
import { endDrag, showDrag, type DraggedClip } from './dragPreview.ts';
import { forgetPlaces, rowAt, scaleNow, timeAt, timelineViewport, trackLayout } from './timelineGeometry.ts';

/** Pixels that a press may move and still be a press. */
const DRAG_THRESHOLD = 4;
/** Pixels at a clip's ends by which it is trimmed; a short clip keeps its middle for moving. */
const HANDLE_WIDTH = 8;
/** Pixels from the edges of the view in which a drag scrolls it, and how far each frame. */
const SCROLL_EDGE = 28;
const SCROLL_STEP = 14;

type Press = ReactPointerEvent<HTMLElement>;

/** The row and what lies in front of what change as one step of the history. */
let laneMoves = 0;

export function edgeAt(clientX: number, { left, width }: DOMRect): TrimEdge | null {
  const handle = Math.min(HANDLE_WIDTH, width / 4);
  if (clientX - left < handle) return 'start';
  return left + width - clientX < handle ? 'end' : null;
}

/** A press on a clip: chooses it, and becomes a movement or a trim once the hand moves on. */
export function pressClip(press: Press, clip: TimelineElement, film: Film): void {
  if (press.button !== 0) return;
  const key = keyOf(clip);
  const { activeTool, selectedElementIds, select, linkedSelection } = useStudio.getState();
  if (activeTool === 'razor') {
    const time = snappedTimeAt(press, film, key);
    void (press.shiftKey ? film.edits.onSplitAll(time) : film.edits.onSplitElement(clip, time));
    return;
  }
  const adds = press.shiftKey || press.metaKey || press.ctrlKey;
  const wasChosen = selectedElementIds.has(key);
  // With Alt a clip goes without those that are linked to it.
  const together = linkedSelection && !press.altKey ? withLinked([clip]).map(keyOf) : [key];
  if (adds)
    select([...selectedElementIds].filter((one) => !together.includes(one)).concat(wasChosen ? [] : together), key);
  else if (!wasChosen || press.altKey) select(together, key);
  else select(selectedElementIds, key);

  const box = press.currentTarget.getBoundingClientRect();
  const edge = edgeAt(press.clientX, box);
  const isRefused = film.edits.timelineBlockReason() !== null || clip.timelineLocked;
  let drag: Drag | undefined;
  let told = false;
  followPointer(press, {
    onMove(moved, event) {
      if (!drag && Math.hypot(moved.x, moved.y) < DRAG_THRESHOLD) return;
      if (isRefused) {
        if (!told) film.edits.onBlockedEditAttempt(clip, edge ? 'trim' : 'move', box);
        told = true;
        return;
      }
      // The film may have told its clips anew since the press.
      const held = useStudio.getState().elements.find((one) => keyOf(one) === key);
      if (!drag && held) drag = edge ? beginTrim(held, edge, film) : beginMove(held, film, press);
      drag?.follow(event);
    },
    onEnd(kept) {
      drag?.end(kept);
      // A press on one of several chosen clips means that one.
      if (!drag && kept && wasChosen && !adds) select(together, key);
    },
  });
}

interface Drag {
  follow: (event: PointerEvent) => void;
  end: (kept: boolean) => void;
}

const beats = (film: Film) => (clip: TimelineElement) => beatsOf(film.id, clip);

/** Jumps onto the playhead, onto beats and the ends of clips, but not of the one that is to be cut. */
export function snappedTimeAt(pointer: Pick<PointerEvent, 'clientX'>, film: Film, cut?: string): number {
  const { elements, snapping } = useStudio.getState();
  const time = timeAt(pointer);
  const standing = new Set(cut === undefined ? [] : [cut]);
  const targets = snapping ? collectSnapTargets(elements, standing, film.player.playhead.time(), beats(film)) : [];
  return nearestTarget(time, targets, scaleNow()) ?? time;
}

/** Calls `follow` with the newest pointer place, once a frame, also while the view scrolls below a resting hand. */
export function eachFrame(follow: (pointer: PointerEvent) => void) {
  const viewport = timelineViewport()!;
  const { left, right } = viewport.getBoundingClientRect();
  const from = Number(viewport.dataset.timelineAutoScrollLeftInset) + left;
  let pointer: PointerEvent | undefined;
  let request = 0;
  const run = () => {
    request = 0;
    if (!pointer) return;
    const step = pointer.clientX < from + SCROLL_EDGE ? -1 : pointer.clientX > right - SCROLL_EDGE ? 1 : 0;
    const before = viewport.scrollLeft;
    if (step) viewport.scrollLeft += step * SCROLL_STEP;
    forgetPlaces();
    follow(pointer);
    if (viewport.scrollLeft !== before) request = requestAnimationFrame(run);
  };
  return {
    to(event: PointerEvent) {
      pointer = event;
      request ||= requestAnimationFrame(run);
    },
    stop() {
      if (request) cancelAnimationFrame(request);
      // The last place counts, also where no frame has shown it.
      if (pointer) follow(pointer);
    },
  };
}

function beginMove(clip: TimelineElement, film: Film, press: Press): Drag {
  const { elements, selectedElementIds, snapping } = useStudio.getState();
  const group = elements.filter((element) => selectedElementIds.has(keyOf(element)) && !element.timelineLocked);
  const moving = group.includes(clip) ? group : [clip];
  const keys = new Set(moving.map(keyOf));
  const standing = elements.filter((element) => !keys.has(keyOf(element)));
  const { rows } = trackLayout();
  const targets = snapping ? collectSnapTargets(standing, keys, film.player.playhead.time(), beats(film)) : [];
  const grabbed = timeAt(press) - clip.start;
  let delta = 0;
  let target: RowTarget = { row: clip.track, insertRow: null };
  let passing: ReturnType<typeof passNeighbours> = null;

  const frames = eachFrame((pointer) => {
    const lift = pointer.clientY - press.clientY;
    const wanted = Math.max(0, timeAt(pointer) - grabbed);
    const snapped = snapClipStart(wanted, clip.duration, targets, scaleNow());
    // Several clips keep their rows: only their times move.
    if (moving.length === 1) target = rowAtPointer(clip, rowAt(pointer), rows);
    const by = snapped.start - clip.start;
    const goesIn = target.insertRow === null && target.row !== clip.track;
    const inRow = goesIn ? nearestFreeDelta([{ ...clip, track: target.row }], standing, by, { entersRow: true }) : null;
    // A row without room near the hand does not take it.
    if (inRow !== null && Math.abs(inRow - by) > clip.duration / 2) target = { row: clip.track, insertRow: null };
    const staysInRow = target.insertRow === null && target.row === clip.track;
    passing = moving.length === 1 && staysInRow ? passNeighbours(clip, wanted, standing) : null;
    delta = passing?.delta ?? (staysInRow ? nearestFreeDelta(moving, standing, by) : (inRow ?? by));
    const snapTime = Math.abs(clip.start + delta - snapped.start) < 0.001 ? snapped.snapTime : null;
    const makingRoom = standing.filter((element) => passing?.starts.has(keyOf(element)));
    showDrag({
      clips: new Map([
        ...moving.map((element): [string, DraggedClip] => [
          keyOf(element),
          { start: element.start + delta, duration: element.duration, ...(moving.length === 1 && { lift }) },
        ]),
        ...makingRoom.map((element): [string, DraggedClip] => [
          keyOf(element),
          { start: passing!.starts.get(keyOf(element))!, duration: element.duration },
        ]),
      ]),
      snapTime,
      snapType: typeOfTarget(snapTime, targets),
      row: target.insertRow === null && target.row !== clip.track ? target.row : null,
      insertRow: target.insertRow,
    });
  });

  return {
    follow: frames.to,
    end(kept) {
      frames.stop();
      const moves = kept && planMoves({ dragged: clip, moving, delta, target, elements, rows, passing });
      if (moves === null) film.edits.onNotice('A locked clip would have to make room. Unlock it first.');
      else if (moves && moves.length > 0) {
        pinScale(film.player.store.getState().duration);
        const order =
          moving.length === 1 ? stackingAfterMove(elements, clip, { start: clip.start + delta, target }) : [];
        const together = order.length > 0 ? `clip-lane-move:${(laneMoves += 1)}` : undefined;
        void film.edits.onMoveElements(moves, together);
        if (together) void film.edits.onStackingPatches(order, together);
      }
      endDrag();
    },
  };
}

function beginTrim(clip: TimelineElement, edge: TrimEdge, film: Film): Drag {
  const { elements, selectedElementIds, snapping, rippleEditEnabled } = useStudio.getState();
  const members = trimMembers(elements, selectedElementIds, clip);
  const keys = new Set(members.map(keyOf));
  const targets = snapping ? collectSnapTargets(elements, keys, film.player.playhead.time(), beats(film)) : [];
  const edgeTime = edge === 'start' ? clip.start : clip.start + clip.duration;
  let trims: Trim[] = [];
  const showEdge = showEdgeOf(clip, edge, film);

  const frames = eachFrame((pointer) => {
    const wanted = timeAt(pointer);
    const near = nearestTarget(wanted, targets, scaleNow());
    trims = members.map((member) => trimClip(member, edge, (near ?? wanted) - edgeTime, elements));
    const own = trims[members.indexOf(clip)]!;
    const reached = edge === 'start' ? own.start : own.start + own.duration;
    const snapTime = near !== undefined && Math.abs(reached - near) < 0.001 ? near : null;
    showDrag({
      clips: new Map(trims.map(({ element, start, duration }) => [keyOf(element), { start, duration }])),
      snapTime,
      snapType: typeOfTarget(snapTime, targets),
      trim: { clip, edge, duration: own.duration },
    });
    showEdge.at(reached);
  });

  return {
    follow: frames.to,
    end(kept) {
      frames.stop();
      showEdge.end();
      const changed = trims.filter(hasChanged);
      if (kept && changed.length) {
        const closing = rippleEditEnabled ? planRippleAfterTrim(elements, changed) : [];
        const starts = new Map(closing.map(({ element, start }) => [keyOf(element), start]));
        pinScale(film.player.store.getState().duration);
        const others = closing.filter(({ element }) => !changed.some((trim) => trim.element === element));
        void film.edits.onResizeElements([
          ...changed.map((trim) => ({ ...trim, start: starts.get(keyOf(trim.element)) ?? trim.start })),
          ...others.map(({ element, start }) => ({ element, start, duration: element.duration })),
        ]);
      }
      endDrag();
    },
  };
}

/** The stage shows the first or last picture that the clip will have, as far as the film has it already. */
function showEdgeOf({ start, duration, tag }: TimelineElement, edge: TrimEdge, { player }: Film) {
  const { playing, framesPerSecond } = player.store.getState();
  const before = player.playhead.time();
  const isShown = !playing && tag !== 'audio';
  const last = start + duration - 1 / framesPerSecond;
  return {
    at(time: number) {
      if (isShown) player.seek(Math.min(Math.max(edge === 'start' ? time : time - 1 / framesPerSecond, start), last));
    },
    end: () => isShown && player.seek(before),
  };
}
