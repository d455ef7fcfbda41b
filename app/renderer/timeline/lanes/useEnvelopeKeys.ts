/*
 * Listens for key presses on the window and applies them to the box selected in an envelope lane:
 * cancel, delete, copy and paste. A press first has to pass the checks for text fields and open
 * surfaces; then runKey finds the box's owner and lane in the current stores and answers whether
 * the key was used. Copied points stay in a module variable, so they outlive the component and can
 * be pasted into another lane of the same project.
 */
import type { LanePoint } from '@vantora/core/lanes/automation.ts';
import { pressMatches } from '@vantora/kit/keys/pressMatches.ts';
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { keysNow } from '../../frame/personKeys.ts';
import { belongsToWriting } from '../../frame/writingPlace.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { groupsOf } from '../../studio/tracks/audioGroups.ts';
import { groupKey } from '../../studio/tracks/clipLanes.ts';
import { rowsOf } from '../../studio/tracks/trackRows.ts';
import { copySpan, replaceSpan, shareOf, valueAt } from './envelope.ts';
import { ownerOfClip, ownerOfGroup } from './laneOwner.ts';
import { useOpenLanes } from './openLanes.ts';

/** Points of a project's lane, their heights as shares: another lane may measure in another unit. */
let copied: { project: string; points: LanePoint[]; length: Seconds } | undefined;
let pastes = 0;

/** What the keys do to a box that is drawn in a lane. They come before the film's own. */
export function useEnvelopeKeys(): void {
  const film = useFilm();
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const { target } = event;
      const isWriting = target instanceof HTMLElement && target.matches('input, textarea, [contenteditable]');
      if (event.defaultPrevented || keyboardTaken() || isWriting || belongsToWriting(event)) return;
      // A press that runKey did not use is left untouched and travels on to the other listeners.
      if (!runKey(event, film)) return;
      event.preventDefault();
      event.stopPropagation();
    };
    // Capturing on the window lets this run before handlers further down the page. The removal has
    // to name the same capture flag, or the listener would stay.
    window.addEventListener('keydown', press, { capture: true });
    return () => window.removeEventListener('keydown', press, { capture: true });
  }, [film]);
}

function runKey(event: KeyboardEvent, film: Film): boolean {
  const keys = keysNow();
  const { automationSelection: box, elements, setAutomationSelection } = useStudio.getState();
  const clip = box && elements.find((one) => keyOf(one) === box.elementKey);
  const group = box && !clip && groupsOf(rowsOf(elements)).find(({ id }) => groupKey(id) === box.elementKey);
  const owner = clip ? ownerOfClip(film, clip) : group ? ownerOfGroup(film, group) : undefined;
  const lane =
    box &&
    useOpenLanes
      .getState()
      .lanes.get(box.elementKey)
      ?.find(({ id, kind }) => kind === 'envelope' && id === box.target);
  // A box whose lane is not among the open ones, for instance after folding, takes no keys.
  if (!box || !owner || lane?.kind !== 'envelope') return false;
  if (pressMatches(event, keys.cancel)) {
    setAutomationSelection(null);
    return true;
  }
  const span = { from: box.t0, to: box.t1 };
  const write = (points: LanePoint[]) => owner.write(lane.id, points, `${lane.name} of ${owner.label}`);
  const isIn = ({ t, v }: LanePoint) => t >= box.t0 && t <= box.t1 && v >= box.v0 && v <= box.v1;

  // The key counts as used even when the owner is locked, so it does not go on to other handlers.
  if (event.key === 'Delete' || event.key === 'Backspace') {
    // The clip itself is not meant either.
    if (!owner.isLocked) void write(lane.points.filter((point) => !isIn(point)));
    return true;
  }
  // Copying changes nothing in the film and so works on a locked owner as well. A box without
  // points leaves the earlier copy in place and lets the key pass.
  if (pressMatches(event, keys.copy)) {
    const points = copySpan(lane.points.filter(isIn), span);
    if (points.length === 0) return false;
    copied = {
      project: film.id,
      points: points.map((point) => ({ ...point, v: shareOf(point.v, lane.range) })),
      length: box.t1 - box.t0,
    };
    return true;
  }
  if (!pressMatches(event, keys.paste) || copied?.project !== film.id || owner.isLocked) return false;
  // At the playhead where that is in the clip, else where the box begins.
  const playhead = film.player.playhead.time() - owner.start;
  const from = playhead >= 0 && playhead < owner.duration ? playhead : box.t0;
  // The end is cut at the owner's duration: with a duration of 10 s, a start at 8 and a copied
  // length of 5, the span is 8 to 10 and points later than 2 s into the copy are dropped.
  const to = Math.min(owner.duration, from + copied.length);
  const points = copied.points
    .filter(({ t }) => from + t <= owner.duration)
    .map((point) => ({ ...point, t: from + point.t, v: valueAt(point.v, lane.range) }));
  // Saves take time, so each paste gets a number. When a second paste follows before the first is
  // saved, the first finds 1 against 2 and leaves the box alone.
  const mine = (pastes += 1);
  void write(replaceSpan(lane.points, points, { from, to })).then(({ status }) => {
    // Whoever has gone on meanwhile keeps what is chosen now.
    if (status !== 'saved' || mine !== pastes || useStudio.getState().automationSelection !== box) return;
    // The box moves to where the points now lie and spans the lane's full height, so that all
    // pasted heights fall within it.
    setAutomationSelection({ ...box, t0: from, t1: to, v0: lane.range.min, v1: lane.range.max });
  });
  return true;
}
