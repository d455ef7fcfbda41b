/*
 * Moves the chosen elements by arrow keys, with many presses gathered into one gesture and one
 * write. The first press starts `begin`, which waits for the film, opens a gesture in the preview
 * and holds the film; further presses only add to the distance through `underWay`. A pause, a
 * pointer press or a save that is about to settle ends the gesture and commits it.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import type { Film } from '../studio/film.ts';
import { whyImmovable } from '../studio/layers/dragVerdict.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { holdClipsTogether } from './clipsTogether.ts';

const directions: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};
const FAR = 10;
/** Presses that follow each other this fast are one movement, and written as one. Milliseconds. */
const REST = 500;

/**
 * The one movement that further presses join, known by the handle of its main element.
 */
let underWay: { of: Handle; add: (by: Point) => void } | null = null;

/** An arrow with the command key moves what is chosen on the picture. False: it was no such press. */
export function nudgeForKey({ key, shiftKey, altKey, ctrlKey, metaKey }: KeyboardEvent, film: Film): boolean {
  const direction = directions[key];
  const { stageSelection: chosen, stageOthers } = useStudio.getState();
  // Exactly one of control and command has to be held: with neither or with both the two are
  // equal, and the press is left to others.
  if (!direction || !chosen || altKey || ctrlKey === metaKey) return false;
  const reason = film.edits.timelineBlockReason() ?? whyImmovable([chosen, ...stageOthers]);
  if (reason !== null) {
    film.edits.onNotice(reason);
    return true;
  }
  const far = shiftKey ? FAR : 1;
  // A different main element starts a movement of its own; the same one adds to the running one.
  if (underWay?.of !== chosen.handle) underWay = { of: chosen.handle, add: beginNudge(film, [chosen, ...stageOthers]) };
  underWay.add({ x: direction.x * far, y: direction.y * far });
  return true;
}

/** The film follows each press; the file is written once they rest. */
function beginNudge(film: Film, chosen: readonly DomEditSelection[]): (by: Point) => void {
  const { handle: first } = chosen[0]!;
  // The whole way since the start, not the last step. Presses during the waiting in `begin` add up
  // here while `follow` still does nothing, and the first real `follow` sends them together.
  let by: Point = { x: 0, y: 0 };
  let timer: ReturnType<typeof setTimeout> | undefined;
  let follow = () => {};
  const leave = () => {
    if (underWay?.of === first) underWay = null;
  };

  async function begin() {
    film.player.pause();
    await film.caughtUp();
    const link = film.player.link();
    if (link) await holdClipsTogether(link);
    // The selection may have been read anew during the waiting. If its main element is still the
    // same, the newer state is used, otherwise the one from the press.
    const { stageOthers, stageSelection } = useStudio.getState();
    const all = stageSelection?.handle === first ? [stageSelection, ...stageOthers] : chosen;
    const handles = all.map(({ handle }) => handle);
    const start = await link?.request('gesture-begin', handles, 'path-offset');
    if (!link || !start || start.refusal !== undefined)
      return film.edits.onNotice(start?.refusal ?? 'That is not in the picture any more.');
    const letGo = film.player.hold();
    const layers = await film.hold(link, all, 'move');
    const refusal = layers.refusal(false);
    if (refusal !== null) {
      film.edits.onNotice(refusal);
      // A refusal at this point has to undo both steps: the gesture ends without being kept, then
      // the film is let go.
      await link.request('gesture-end', start.token, false);
      return letGo();
    }
    const write = async () => {
      // The full distance is sent once more and awaited, so that the gesture ends at the last
      // place.
      await link.request('gesture-move', start.token, by);
      const ends = await link.request('gesture-end', start.token, true);
      const changed = (ends ?? []).filter(({ changes }) => changes.length > 0);
      const saving = changed.length > 0 ? layers.commit(changed, false) : undefined;
      letGo();
      await saving;
    };
    const over = new AbortController();
    // Reached by the timer, by a pointer press or by the saves. Each of these is switched off
    // first, so that the movement is written once, and `leave` lets the next press begin a new
    // one.
    const end = () => {
      over.abort();
      clearTimeout(timer);
      forget();
      leave();
      return film.saves.expect(write());
    };
    const forget = film.saves.beforeSettling(end);
    // It may be the press that leaves the film, which could not say any more where it was moved to.
    window.addEventListener('pointerdown', () => void end(), { capture: true, signal: over.signal });
    // Each press starts the wait afresh: presses at 0, 300 and 700 ms lead to one write at 1200
    // ms.
    follow = () => {
      void link.requestNewest('gesture', 'gesture-move', start.token, by);
      clearTimeout(timer);
      timer = setTimeout(end, REST);
    };
    follow();
    return undefined;
  }
  void begin().finally(() => {
    // Refused: the next press asks again.
    if (timer === undefined) leave();
  });

  return (step) => {
    by = { x: by.x + step.x, y: by.y + step.y };
    follow();
  };
}
