/*
 * Moves the selection through the stacking order of the picture and then brings its timeline clips
 * to rows that agree. `restackChosen` sorts the chosen things with `frontFirst` and sends them one
 * after another through `restack`, which saves the new order, announces the box that was passed to
 * `passedLayers` and moves the clip. A step key shared by the whole call ties these edits
 * together.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { track } from '../frame/reports.ts';
import { createListeners } from '../player/listeners.ts';
import type { PreviewLink } from '../player/previewLink.ts';
import type { ZOrderAction } from '../studio/edits/zOrder.ts';
import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { planMoves } from '../studio/tracks/clipMoves.ts';
import { laneForStacking } from '../studio/tracks/laneForStacking.ts';
import { rowsOf } from '../studio/tracks/trackRows.ts';
import { holdClipsTogether } from './clipsTogether.ts';

/** Where the thing is that another one has just passed. */
export const passedLayers = createListeners<[box: Box]>();

/**
 * Counts up with each restack that is not blocked, so two presses in a row get different step
 * keys.
 */
let steps = 0;

/**
 * Takes what is chosen before or behind others; the rows of its clips tell the same. All of it is one step of the history.
 * `by`: what the person has pressed.
 */
export async function restackChosen(film: Film, action: ZOrderAction, by: 'button' | 'key'): Promise<void> {
  const link = film.player.link();
  if (link) await holdClipsTogether(link);
  const { stageOthers, stageSelection: chosen } = useStudio.getState();
  if (!chosen) return film.edits.onNotice('Choose something on the picture first.');
  const all = [chosen, ...stageOthers];
  const blocked =
    film.edits.timelineBlockReason() ?? all.map(({ capabilities }) => capabilities.reasonIfDisabled).find(Boolean);
  if (blocked) return film.edits.onNotice(blocked);
  steps += 1;
  const step = `z-order:${steps}`;
  // Forward actions take this list as it is, from the front; the others take it reversed, from the
  // back. Without a link to the preview the order of selection has to do.
  const ordered = link ? await frontFirst(link, all) : all;
  const done: Awaited<ReturnType<typeof restack>>[] = [];
  // So they keep their order among themselves.
  for (const one of isForward(action) ? ordered : ordered.toReversed())
    done.push(await restack(film, one, action, step, all));
  if (done.some(({ hasPassed }) => hasPassed)) track(`edit_made:z_order:${by}`);
  const [first] = done;
  // The reason is shown only if every thing was at its end; if one could move, the person has seen
  // a result.
  if (first?.atEnd && done.every(({ atEnd }) => atEnd)) film.edits.onNotice(first.atEnd);
}

/**
 * Tested on the action's name: whatever contains neither word counts as backward.
 */
const isForward = (action: ZOrderAction) => /front|forward/.test(action);

async function frontFirst(link: PreviewLink, all: readonly DomEditSelection[]): Promise<readonly DomEditSelection[]> {
  if (all.length === 1) return all;
  // Places are compared instead of raw z-indexes, because those can be equal. The sort is stable,
  // so siblings with 0, 0 and 5 get places 0, 1 and 2 and the tie keeps the order of the answer.
  const answers = await Promise.all(all.map(({ handle }) => link.request('z-family', handle)));
  const places = new Map(
    answers.flatMap((answer) =>
      (answer?.family ?? [])
        .toSorted((one, other) => one.zIndex - other.zIndex)
        .map(({ handle }, place) => [handle, place] as const),
    ),
  );
  // A thing that no answer mentions counts as rearmost.
  const placeOf = ({ handle }: DomEditSelection) => places.get(handle) ?? 0;
  return all.toSorted((one, other) => placeOf(other) - placeOf(one));
}

/** `atEnd`: why there was nothing to pass. */
async function restack(
  film: Film,
  one: DomEditSelection,
  action: ZOrderAction,
  step: string,
  all: readonly DomEditSelection[],
): Promise<{ hasPassed: boolean; atEnd?: string | undefined }> {
  const along = all.map(({ handle }) => handle);
  const { atEnd, crossed, saved } = await film.edits.onRestack(one, action, step, along);
  // Clips stay where they are if the order was not saved or nothing was crossed.
  if (saved.status !== 'saved' || !crossed) return { hasPassed: false, atEnd };
  passedLayers.tell(crossed.box);

  const { elements } = useStudio.getState();
  // Without the check for undefined, a thing that has no id would match the first element that has
  // none either.
  const clip = elements.find(({ vnaId }) => vnaId !== undefined && vnaId === one.vnaId);
  const passed = elements.find(({ vnaId }) => vnaId !== undefined && vnaId === crossed.vnaId);
  // The picture has changed by now, so this still counts as passed although no clip follows.
  if (!clip || !passed || clip.timelineLocked) return { hasPassed: true };
  const target = laneForStacking(clip, passed, isForward(action), elements);
  // No shift in time: the clip changes its row alone.
  const stay = { delta: 0, passing: null, snapTime: null };
  const moves =
    target && planMoves({ dragged: clip, moving: [clip], elements, rows: rowsOf(elements), ...stay, target });
  // The same key as the restack above, so that one undo takes back both.
  if (moves?.length) await film.edits.onMoveElements(moves, step);
  return { hasPassed: true };
}
