/*
 * Turns a drag over the picture into a selection. `beginSweep` takes the press and gives back
 * `move` and `end`; the first move asks the page once for the candidates, and later moves only
 * compare their rectangles with the box. `end` waits for that answer if need be, then
 * `chooseTaken` reads the touched elements and sets the selection in the store. All boxes are in
 * composition pixels, so `pointOf` has to answer in them.
 */
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { Box, Point, Size } from '@vantora/studio-contracts/units.ts';
import type { PointerEvent as ReactPointerEvent } from 'react';
import type { PreviewLink } from '../player/previewLink.ts';
import { keyOf } from '../studio/clipKey.ts';
import { overlap } from '../studio/edits/zOrder.ts';
import { readElement } from '../studio/layers/selectElement.ts';
import { useStudio } from '../studio/store/studioStore.ts';

export type MarqueeMode = 'replace' | 'add' | 'subtract';

/** What a rectangle drawn over the picture would take, in composition pixels. */
export interface MarqueeDrawing {
  box: Box;
  mode: MarqueeMode;
  taken: readonly Box[];
}

/**
 * Alt wins where both keys are held.
 */
const marqueeModeOf = ({ shiftKey, altKey }: { shiftKey: boolean; altKey: boolean }): MarqueeMode =>
  altKey ? 'subtract' : shiftKey ? 'add' : 'replace';

/** The things that stand freely in the picture: of what lies in one another the outermost that does not fill it. */
async function readCandidates(link: PreviewLink, film: Size): Promise<{ handle: Handle; rect: Box }[]> {
  const handles = (await link.request('layers')) ?? [];
  const [places, above] = await Promise.all([link.request('probe', handles), link.request('ancestors', handles)]);
  const seen = new Map(
    (places?.elements ?? [])
      .filter(({ visible, rect: { width, height } }) => {
        // In a film of 1920 × 1080 a thing may cover up to 1,866,240 square pixels. Larger ones
        // count as background, and those of one pixel or less could not be aimed at.
        const area = width * height;
        return visible && area > 1 && area <= film.width * film.height * 0.9;
      })
      .map(({ handle, rect }) => [handle, rect]),
  );
  // The ancestors are matched by position, so `at` has to be the index in `handles`. A thing is
  // left out if something around it is a candidate itself; a background that was sorted out above
  // does not hide what lies in it.
  return handles.flatMap((handle, at) => {
    const rect = seen.get(handle);
    return rect && !above?.[at]?.some((around) => seen.has(around)) ? [{ handle, rect }] : [];
  });
}

const touched = <One extends { rect: Box }>(candidates: readonly One[], box: Box): One[] =>
  candidates.filter(({ rect }) => overlap(rect, box));

function boxBetween(from: Point, to: Point): Box {
  return {
    x: Math.min(from.x, to.x),
    y: Math.min(from.y, to.y),
    width: Math.abs(from.x - to.x),
    height: Math.abs(from.y - to.y),
  };
}

/** Chooses what was taken, adds it to what is chosen, or lets go of it. */
async function chooseTaken(link: PreviewLink, handles: readonly Handle[], mode: MarqueeMode): Promise<void> {
  const { elements, stageSelection, stageClip, stageOthers, selectOnStage } = useStudio.getState();
  const before = mode !== 'replace' && stageSelection ? [stageSelection, ...stageOthers] : [];
  // Elements that could not be read, or that cannot be moved by hand, drop out here.
  const found = (await Promise.all(handles.map((handle) => readElement(link, handle, elements)))).filter(
    (one) => one?.selection.capabilities.canApplyManualOffset,
  );
  const taken = new Map(found.map((one) => [one!.selection.handle, one!]));
  // A handle that comes again keeps its place but gets the newer reading: A and B chosen, B and C
  // taken, gives A, B, C with B read anew.
  const added = new Map(
    [...before, ...[...taken.values()].map(({ selection }) => selection)].map((one) => [one.handle, one]),
  );
  const [first = null, ...others] =
    mode === 'subtract' ? before.filter(({ handle }) => !taken.has(handle)) : [...added.values()];
  const around = first && taken.get(first.handle)?.clip;
  const clips = elements.filter(({ vnaId }) => vnaId !== undefined && others.some((other) => other.vnaId === vnaId));
  // The same object as before means that the main element was neither replaced nor read anew, so
  // its clip stays. Otherwise the clip comes from the new reading.
  const isKept = first !== null && first === stageSelection;
  selectOnStage(first, isKept ? stageClip : around ? keyOf(around) : null, others, clips.map(keyOf));
}

interface SweepParts {
  press: ReactPointerEvent;
  link: () => PreviewLink | undefined;
  film: Size;
  pointOf: (event: Pick<PointerEvent, 'clientX' | 'clientY'>) => Point;
  draw: (drawing: MarqueeDrawing | null) => void;
}

/** The hand draws a rectangle over the picture, and chooses what it touches. */
export function beginSweep({ press, link, film, pointOf, draw }: SweepParts) {
  // Start and mode are fixed at the press; letting go of a key during the drag changes neither.
  const [from, mode] = [pointOf(press), marqueeModeOf(press)];
  let box: Box | undefined;
  let candidates: Awaited<ReturnType<typeof readCandidates>> = [];
  let reading: Promise<unknown> | undefined;
  const show = () => box && draw({ box, mode, taken: touched(candidates, box).map(({ rect }) => rect) });
  return {
    move(event: PointerEvent) {
      box = boxBetween(from, pointOf(event));
      const page = link();
      // Asked at the first move and not at the press, so a mere click neither reads the page nor
      // clears the selection.
      if (!reading && page) {
        if (mode === 'replace') useStudio.getState().selectOnStage(null, null);
        reading = readCandidates(page, film).then((found) => {
          candidates = found;
          show();
        });
      }
      show();
    },
    end(kept: boolean) {
      const [drawn, page] = [box, link()];
      // Emptied before the drawing is cleared: an answer that arrives later finds no box and draws
      // nothing.
      box = undefined;
      draw(null);
      // A quick drag may end before the candidates are known, so the choice waits for them and
      // uses the box as it was at release.
      if (kept && drawn && page && reading)
        void reading.then(() => {
          const taken = touched(candidates, drawn).map(({ handle }) => handle);
          return chooseTaken(page, taken, mode);
        });
    },
  };
}
