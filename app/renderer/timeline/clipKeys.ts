import type { KeyActionId } from '@vantora/kit/keys/keyActions.data.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../studio/clipKey.ts';
import { chosenClips, withLinked } from '../studio/edits/clipSteps.ts';
import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { planDrag } from '../studio/tracks/planDrag.ts';
import { rowsOf } from '../studio/tracks/trackRows.ts';
import {
  endOf,
  hasChanged,
  rollCuts,
  slipClips,
  trimClip,
  trimMembers,
  type Trim,
  type TrimEdge,
} from '../studio/tracks/trims.ts';
import { nextStep, saveMove, saveTrims } from './saveClips.ts';

/** Presses that follow each other this fast are undone together. Milliseconds. */
const ONE_STEP = 1000;

/** The chosen clip; where none is, the one that the keys have reached. No clip gets the focus by the loss of another. */
export function clipMeant(): TimelineElement | undefined {
  const { elements, selectedElementId } = useStudio.getState();
  const focused = document.activeElement?.closest<HTMLElement>('[data-clip]')?.dataset.timelineFocusId;
  return elements.find((element) => keyOf(element) === (selectedElementId ?? focused));
}

/** What a hand could drag now, or a word why not. */
function clipInHand({ edits }: Film, what: string): TimelineElement | undefined {
  const clip = clipMeant();
  if (!clip) edits.onNotice(`Choose a clip to ${what}.`);
  else if (clip.timelineLocked || edits.timelineBlockReason() !== null)
    edits.onBlockedEditAttempt(clip, what, new DOMRect());
  else return clip;
  return undefined;
}

let latest = { step: '', keys: '', at: -Infinity };

/** The chosen clips go where a hand would take them: to a start, or to the next row up or down that has room. */
function move(
  film: Film,
  clip: TimelineElement,
  to: { start: Seconds } | { down: number },
  /** When the key was pressed, for a press that joins the one before. */
  pressedAt?: number,
): void {
  const { elements, linkedSelection } = useStudio.getState();
  const chosen = chosenClips().includes(clip) ? chosenClips() : [clip];
  const moving = (linkedSelection ? withLinked(chosen) : chosen).filter((one) => !one.timelineLocked);
  const standing = elements.filter((one) => !moving.includes(one));
  const rows = rowsOf(elements);
  const plan = (start: Seconds, row: number) =>
    planDrag({ clip, moving, standing, rows, targets: [], pixelsPerSecond: 1 }, { start, row: row + 0.5 });
  let planned = plan('start' in to ? to.start : clip.start, clip.track);
  if ('down' in to) {
    const isHome = () => planned.target.insertRow === null && planned.target.row === clip.track;
    for (let row = clip.track + to.down; isHome() && row >= -1 && row <= rows.length; row += to.down)
      planned = plan(clip.start, row);
    if (isHome()) return;
  }
  const keys = moving.map(keyOf).join('\n');
  const isOneStep = pressedAt !== undefined && latest.keys === keys && pressedAt - latest.at < ONE_STEP;
  latest = { step: isOneStep ? latest.step : nextStep(), keys, at: pressedAt ?? -Infinity };
  saveMove(film, clip, moving, planned, latest.step);
}

/** Times are written to the millisecond: what stands on a frame is taken to another one, also after many presses. */
function framesFrom(film: Film, time: Seconds, frames: number): Seconds {
  const { framesPerSecond } = film.player.store.getState();
  const frame = Math.round(time * framesPerSecond);
  const isOnFrame = Math.abs(frame / framesPerSecond - time) < 0.001;
  return isOnFrame ? (frame + frames) / framesPerSecond - time : frames / framesPerSecond;
}

/** The arrows with Alt. False: it was no such press. */
export function takeClipAlong(event: KeyboardEvent, film: Film): boolean {
  const { key, altKey, shiftKey, ctrlKey, metaKey } = event;
  const [along, down] = [{ ArrowLeft: -1, ArrowRight: 1 }[key], { ArrowUp: -1, ArrowDown: 1 }[key]];
  if (!altKey || ctrlKey || metaKey || (along === undefined && down === undefined)) return false;
  const clip = clipInHand(film, 'move');
  if (!clip) return true;
  const by = along === undefined ? 0 : shiftKey ? along : framesFrom(film, clip.start, along);
  if (along !== undefined) move(film, clip, { start: Math.max(0, clip.start + by) }, event.timeStamp);
  else move(film, clip, { down: down! });
  useStudio.getState().focusOnTimeline(keyOf(clip));
  return true;
}

function trimTo(film: Film, edge: TrimEdge): void {
  const grabbed = clipInHand(film, 'trim');
  if (!grabbed) return;
  const { elements, selectedElementIds } = useStudio.getState();
  const by = film.player.playhead.time() - (edge === 'start' ? grabbed.start : endOf(grabbed));
  const trims = trimMembers(elements, selectedElementIds, grabbed).map((clip) => trimClip(clip, edge, by, elements));
  const hasClosedUp = saveTrims(film, trims.filter(hasChanged));
  // What was at the playhead is the clip's first frame now, and has gone to where the clip begins.
  if (hasClosedUp && edge === 'start') film.player.seek(grabbed.start);
}

/** A frame at a time: presses that follow each other are undone together. */
function byFrame(plan: (clip: TimelineElement, film: Film) => Trim[], what: string, why: string) {
  return (film: Film, { timeStamp }: KeyboardEvent) => {
    const clip = clipInHand(film, what);
    if (!clip) return;
    const trims = plan(clip, film);
    if (trims.length === 0) return film.edits.onNotice(why);
    const keys = `${what} ${trims.map(({ element }) => keyOf(element)).join('\n')}`;
    const isOneStep = latest.keys === keys && timeStamp - latest.at < ONE_STEP;
    latest = { step: isOneStep ? latest.step : nextStep(), keys, at: timeStamp };
    saveTrims(film, trims.filter(hasChanged), { isFilled: true, step: latest.step });
  };
}
/** As by hand: a locked partner stays, and then the clip goes alone. */
function together(clip: TimelineElement): TimelineElement[] {
  const { elements, linkedSelection } = useStudio.getState();
  return linkedSelection ? trimMembers(elements, new Set(withLinked([clip]).map(keyOf)), clip) : [clip];
}
const slip = (frames: number) =>
  byFrame(
    (clip, film) => slipClips(together(clip), framesFrom(film, clip.playbackStart ?? 0, frames)),
    'slip',
    'Only a video or a sound has another part to show.',
  );
const roll = (frames: number) =>
  byFrame(
    (clip, film) =>
      rollCuts(clip, together(clip), 'end', framesFrom(film, endOf(clip), frames), useStudio.getState().elements),
    'trim',
    'No clip follows at once, so there is no cut to move.',
  );

/** As if it was dragged just over the middle of its neighbour. */
function pass(film: Film, side: 'before' | 'after'): void {
  const clip = clipInHand(film, 'move');
  if (!clip) return;
  const row = useStudio.getState().elements.filter(({ track }) => track === clip.track);
  const order = row.toSorted((one, other) => one.start - other.start);
  const neighbour = order[order.indexOf(clip) + (side === 'before' ? -1 : 1)];
  if (!neighbour) return film.edits.onNotice(`There is no clip ${side} it.`);
  const middle = neighbour.start + neighbour.duration / 2;
  move(film, clip, { start: Math.max(0, side === 'before' ? middle - 0.01 : middle + 0.01 - clip.duration) });
}

export const clipKeys = {
  trimStart: (film) => trimTo(film, 'start'),
  trimEnd: (film) => trimTo(film, 'end'),
  passBefore: (film) => pass(film, 'before'),
  passAfter: (film) => pass(film, 'after'),
  slipBack: slip(-1),
  slipOn: slip(1),
  rollBack: roll(-1),
  rollOn: roll(1),
} satisfies Partial<Record<KeyActionId, (film: Film, press: KeyboardEvent) => unknown>>;
