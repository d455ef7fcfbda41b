import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { PointerEvent as ReactPointerEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { withLinked } from '../../studio/edits/clipSteps.ts';
import type { Film } from '../../studio/film.ts';
import { beatsOf } from '../../studio/media/clipBeats.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { startsAfter, planDrag, type DragPlan } from '../../studio/tracks/planDrag.ts';
import { collectSnapTargets, nearestTarget, typeOfTarget } from '../../studio/tracks/snapping.ts';
import {
  hasChanged,
  rollCuts,
  slipClips,
  trimClip,
  trimMembers,
  type Trim,
  type TrimEdge,
} from '../../studio/tracks/trims.ts';
import { saveMove, saveTrims } from '../saveClips.ts';
import { endDrag, showDrag } from './dragPreview.ts';
import { eachFrame } from './eachFrame.ts';
import { dropRowAt, scaleNow, timeAt, timelineViewport, trackLayout } from './timelineGeometry.ts';

/** Pixels that a press may move and still be a press. */
const DRAG_THRESHOLD = 4;
/** Pixels at a clip's ends by which it is trimmed; a short clip keeps its middle for moving. */
const HANDLE_WIDTH = 8;

type Press = ReactPointerEvent<HTMLElement>;

export function edgeAt(clientX: number, { left, width }: DOMRect): TrimEdge | null {
  const handle = Math.min(HANDLE_WIDTH, width / 4);
  if (clientX - left < handle) return 'start';
  return left + width - clientX < handle ? 'end' : null;
}

/**
 * A press on a clip: chooses it, and becomes a movement or a trim once the hand moves on. `grabbed`: the edge, where something
 * else lies over it.
 */
export function pressClip(press: Press, clip: TimelineElement, film: Film, grabbed?: TrimEdge): void {
  if (press.button !== 0) return;
  const key = keyOf(clip);
  const { activeTool, selectedElementIds, selectedElementId, select, linkedSelection } = useStudio.getState();
  if (activeTool === 'razor') {
    const time = snappedTimeAt(press, film, key);
    void (press.shiftKey ? film.edits.onSplitAll(time) : film.edits.onSplitElement(clip, time));
    return;
  }
  const box = press.currentTarget.getBoundingClientRect();
  const edge = grabbed ?? edgeAt(press.clientX, box);
  // With Alt an edge takes the neighbour's along, and with the command key as well the recording moves within the clip.
  const slips = press.altKey && (press.metaKey || press.ctrlKey);
  const rolls = press.altKey && !slips && edge !== null;
  const adds = !slips && (press.shiftKey || press.metaKey || press.ctrlKey);
  const wasChosen = selectedElementIds.has(key);
  // Otherwise with Alt a clip goes without those that are linked to it.
  const together = linkedSelection && (!press.altKey || slips || rolls) ? withLinked([clip]).map(keyOf) : [key];
  if (adds)
    select(
      [...selectedElementIds].filter((one) => !together.includes(one)).concat(wasChosen ? [] : together),
      wasChosen ? selectedElementId : key,
    );
  else if (!wasChosen || press.altKey) select(together, key);
  else select(selectedElementIds, key);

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
      if (!drag && held && slips) drag = beginSlip(held, film, press);
      else if (!drag && held) drag = edge ? beginTrim(held, edge, film, rolls) : beginMove(held, film, press);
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

/** Pixels that a hand strays up or down on its way along a row. */
const STEADY_HAND = 8;

function beginMove(clip: TimelineElement, film: Film, press: Press): Drag {
  const { elements, selectedElementIds, snapping } = useStudio.getState();
  const group = elements.filter((element) => selectedElementIds.has(keyOf(element)) && !element.timelineLocked);
  const moving = group.includes(clip) ? group : [clip];
  const keys = new Set(moving.map(keyOf));
  const standing = elements.filter((element) => !keys.has(keyOf(element)));
  const { rows } = trackLayout();
  const targets = snapping ? collectSnapTargets(standing, keys, film.player.playhead.time(), beats(film)) : [];
  const grabbed = timeAt(press) - clip.start;
  const viewport = timelineViewport()!;
  const scrolled = viewport.scrollTop;
  let plan: DragPlan | undefined;

  const frames = eachFrame((pointer) => {
    const lift = pointer.clientY - press.clientY + viewport.scrollTop - scrolled;
    // Held at its edge, where the place between two rows is, a clip that goes along its row stays in it.
    const row = Math.abs(lift) < STEADY_HAND ? clip.track + 0.5 : dropRowAt(pointer);
    const wanted = { start: Math.max(0, timeAt(pointer) - grabbed), row };
    plan = planDrag({ clip, moving, standing, rows, targets, pixelsPerSecond: scaleNow() }, wanted);
    const { target, snapTime } = plan;
    const durations = new Map(elements.map((element) => [keyOf(element), element.duration]));
    const rises = new Set(moving.filter(({ track }) => track === clip.track).map(keyOf));
    showDrag({
      clips: new Map(
        [...startsAfter(plan, moving)].map(([one, start]) => [
          one,
          { start, duration: durations.get(one)!, ...(rises.has(one) && { lift }) },
        ]),
      ),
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
      if (kept && plan) saveMove(film, clip, moving, plan);
      endDrag();
    },
  };
}

/** Another part of the recording comes into the clip, which stays where it is. */
function beginSlip(clip: TimelineElement, film: Film, press: Press): Drag {
  const { elements, selectedElementIds } = useStudio.getState();
  const members = trimMembers(elements, selectedElementIds, clip);
  const from = timeAt(press);
  let trims: Trim[] = [];
  const frames = eachFrame((pointer) => {
    trims = slipClips(members, from - timeAt(pointer));
    const clips = trims.map(({ element, duration, playbackStart = 0, start }) => {
      const later = (playbackStart - (element.playbackStart ?? 0)) / (element.playbackRate ?? 1);
      return [keyOf(element), { start, duration, slipped: -later * scaleNow() }] as const;
    });
    showDrag({ clips: new Map(clips) });
  });
  return {
    follow: frames.to,
    end(kept) {
      frames.stop();
      if (kept) saveTrims(film, trims.filter(hasChanged), { isFilled: true });
      endDrag();
    },
  };
}

/** `rolls`: the clip that it adjoins there takes what it gives up. */
function beginTrim(clip: TimelineElement, edge: TrimEdge, film: Film, rolls: boolean): Drag {
  const { elements, selectedElementIds, snapping } = useStudio.getState();
  const members = trimMembers(elements, selectedElementIds, clip);
  const isFilled = rolls && rollCuts(clip, [clip], edge, 0, elements).length > 0;
  const keys = new Set(members.map(keyOf));
  const targets = snapping ? collectSnapTargets(elements, keys, film.player.playhead.time(), beats(film)) : [];
  const edgeTime = edge === 'start' ? clip.start : clip.start + clip.duration;
  let trims: Trim[] = [];
  const showEdge = showEdgeOf(clip, edge, film);

  const frames = eachFrame((pointer) => {
    const wanted = timeAt(pointer);
    const near = nearestTarget(wanted, targets, scaleNow());
    const by = (near ?? wanted) - edgeTime;
    trims = isFilled
      ? rollCuts(clip, members, edge, by, elements)
      : members.map((member) => trimClip(member, edge, by, elements));
    const own = trims.find(({ element }) => element === clip)!;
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
      if (kept) saveTrims(film, trims.filter(hasChanged), { isFilled });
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
