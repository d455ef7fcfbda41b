/*
 * Turns a drag on something immovable into an arrow for the agent's prompt. The caller feeds
 * pointer events to `move`, which shows the arrow through `drawn` in the prompt store, and
 * finishes with `end`, which wipes it and, if it was kept and long enough, passes it to
 * `promptToEdit`. The arrow lives in the closure, so one call serves one gesture.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Point, Size } from '@vantora/studio-contracts/units.ts';
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { selectorOf } from '../../composer/staged/chosenThing.ts';
import { track } from '../../frame/reports.ts';
import type { Film } from '../../studio/film.ts';
import { keepPromptDraft, promptToEdit, useStagePrompt, type Arrow } from './stagePrompt.ts';

/** Screen pixels: a shorter one shows no place. */
const SHORTEST = 24;

interface ArrowParts {
  film: Film;
  selection: DomEditSelection;
  size: Size;
  scale: number;
  from: Point;
  pointOf: (event: Pick<PointerEvent, 'clientX' | 'clientY'>) => Point;
}

/** The hand shows where a thing should go that it cannot move, and the agent takes it there. Null: nobody would. */
export function beginArrow({ film, from, pointOf, scale, selection, size }: ArrowParts) {
  if (!engineInUse(useAgentChoice.getState(), film.path)) return null;
  let arrow: Arrow | null = null;
  const draw = (next: Arrow | null) => useStagePrompt.setState({ drawn: next });
  return {
    move(event: PointerEvent) {
      const { x, y } = pointOf(event);
      const to = { x: Math.min(Math.max(x, 0), size.width), y: Math.min(Math.max(y, 0), size.height) };
      // Film pixels times `scale` are screen pixels: at scale 0.5, 40 film pixels are 20 on the
      // screen, too short, and 48 are 24, just enough.
      const isLong = Math.hypot(to.x - from.x, to.y - from.y) * scale >= SHORTEST;
      arrow = isLong ? { from: [from.x, from.y], to: [to.x, to.y] } : null;
      draw(arrow);
    },
    end(kept: boolean) {
      draw(null);
      if (!kept || !arrow) return;
      track('preview_drawn:arrow');
      // Empty words remove the draft kept for this selector.
      keepPromptDraft(film.path, selectorOf(selection) ?? '', '');
      promptToEdit(arrow);
    },
  };
}
