import type { Box } from '@vantora/studio-contracts/units.ts';
import { track } from '../frame/reports.ts';
import { createListeners } from '../player/listeners.ts';
import type { ZOrderAction } from '../studio/edits/zOrder.ts';
import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { planMoves } from '../studio/tracks/clipMoves.ts';
import { laneForStacking } from '../studio/tracks/laneForStacking.ts';
import { rowsOf } from '../studio/tracks/trackRows.ts';

/** Where the thing is that another one has just passed. */
export const passedLayers = createListeners<[box: Box]>();

let steps = 0;

/**
 * Takes the chosen thing before or behind others; its clip's row tells the same. Both are one step of the history.
 * `by`: what the person has pressed.
 */
export async function restackChosen(film: Film, action: ZOrderAction, by: 'button' | 'key'): Promise<void> {
  const { stageSelection: chosen } = useStudio.getState();
  const blocked = film.edits.timelineBlockReason() ?? (chosen ? chosen.capabilities.reasonIfDisabled : undefined);
  if (!chosen) return film.edits.onNotice('Choose something on the picture first.');
  if (blocked !== undefined) return film.edits.onNotice(blocked);
  steps += 1;
  const step = `z-order:${steps}`;
  const { saved, crossed } = await film.edits.onRestack(chosen, action, step);
  if (saved.status !== 'saved' || !crossed) return;
  track(`edit_made:z_order:${by}`);
  passedLayers.tell(crossed.box);

  const { elements } = useStudio.getState();
  const clip = elements.find(({ vnaId }) => vnaId !== undefined && vnaId === chosen.vnaId);
  const passed = elements.find(({ vnaId }) => vnaId !== undefined && vnaId === crossed.vnaId);
  if (!clip || !passed || clip.timelineLocked) return;
  const target = laneForStacking(clip, passed, /front|forward/.test(action), elements);
  const stay = { delta: 0, passing: null, snapTime: null };
  const moves =
    target && planMoves({ dragged: clip, moving: [clip], elements, rows: rowsOf(elements), ...stay, target });
  if (moves?.length) await film.edits.onMoveElements(moves, step);
}
