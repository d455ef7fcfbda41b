/*
 * Draws nothing: it plans cuts from the Script, publishes them as a queue in `useTabEdits` and
 * lets the keyboard decide on them. A press inside the area arms the keys and wakes the predictor,
 * and a key then runs one of the steps. The steps are made once and outlive many renders, so they
 * and the key handler read the stores at the moment of use, while `know` hands them the latest
 * blocks and retakes.
 */
import { planCuts } from '@vantora/core/words/script/planCuts.ts';
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import type { RetakeGroup, ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import { useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import type { Film } from '../../studio/film.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useScriptSpans } from '../../studio/words/scriptSpans.ts';
import { useTabEdits } from '../../studio/words/tabEdits.ts';
import { createTabPredictor } from './tabPredictor.ts';
import { createTabSteps } from './tabSteps.ts';
import { trailOf } from './tabTrail.ts';

/** Where the person cuts by words: the keys are theirs only after a press there. */
const AREA = '[data-tab-edits]';

/** The steps, and what they need to know of the Script as it is by then. */
function createTabDesk(film: Film) {
  // The predictor and the steps reach this through closures, so replacing it is enough for them to
  // see the new Script. Until the first `know` they see an empty one.
  let known: Pick<TabEditsProps, 'blocks' | 'retakes'> = { blocks: [], retakes: [] };
  const ask = createTabPredictor(film.path, () => known.blocks);
  const wake = () => void ask();
  // Planned afresh at each call, so a decision just written to the trail counts before React has
  // rendered again.
  const plan = () => planCuts(known.blocks, { ...trailOf(film.path).getState(), retakes: known.retakes });
  return {
    know(now: typeof known): void {
      known = now;
    },
    steps: createTabSteps({ film, plan, decided: wake }),
    wake,
  };
}

interface TabEditsProps {
  blocks: readonly ScriptBlock[];
  retakes: readonly RetakeGroup[];
}

/** Offers the next cuts one at a time: Tab cuts, Esc keeps, Shift+Tab takes the last decision back. */
export function TabEdits({ blocks, retakes }: TabEditsProps) {
  const film = useFilm();
  const isBlocked = useFilmState(({ locks, scene }) => locks.refused !== null || scene !== null);
  const { rules, batch, writing, decisions } = useStore(trailOf(film.path));
  const planned = useMemo(() => planCuts(blocks, { rules, batch, retakes }), [blocks, rules, batch, retakes]);
  // The initializer runs once per mount, so `steps` and `wake` keep their identity and the effects
  // below are not set up again on each render.
  const [{ know, steps, wake }] = useState(() => createTabDesk(film));
  // Stands before the effect that publishes the queue, since effects run in order: the desk knows
  // the blocks before anyone can accept a cut of them.
  useEffect(() => know({ blocks, retakes }), [know, blocks, retakes]);

  useEffect(() => {
    // With cuts A and B planned and A still being written, the queue is B alone, so a second Tab
    // goes on to B. While blocked it is empty, and Tab and Esc keep their usual work.
    const queue = isBlocked ? [] : planned.filter(({ id }) => !writing.includes(id));
    useTabEdits.setState({ queue, done: decisions.length, accept: steps.accept, keep: steps.keep });
  }, [planned, writing, decisions, isBlocked, steps]);
  // Kept apart with no dependencies, so the queue is emptied when this unmounts and not between
  // two updates.
  useEffect(() => () => useTabEdits.setState({ queue: [] }), []);

  useEffect(() => {
    // The press that has just opened the Script counts as well.
    let isInside = document.activeElement?.matches('[data-folds="script"]:not(:focus-visible)') ?? false;
    const press = ({ target }: PointerEvent) => {
      isInside = (target as Element).closest(AREA) !== null;
      if (isInside) wake();
    };
    const key = (event: KeyboardEvent) => {
      const act = isInside && actOf(event);
      if (!act) return;
      event.preventDefault();
      event.stopPropagation();
      // A held key is still swallowed, or the focus would wander off, but it decides just once.
      if (!event.repeat) steps[act]();
    };
    const actOf = ({ key: name, shiftKey, altKey, ctrlKey, metaKey }: KeyboardEvent): keyof typeof steps | false => {
      if (altKey || ctrlKey || metaKey || keyboardTaken() || isWriting()) return false;
      const hasQueue = useTabEdits.getState().queue.length > 0;
      const { decisions, writing } = trailOf(film.path).getState();
      const { locks, scene } = film.store.getState();
      // A cut can be taken back while it is still being written.
      if (name === 'Tab' && shiftKey)
        return decisions.length + writing.length > 0 && locks.refused === null && scene === null && 'back';
      // Shift+Tab has returned by now either way, so with nothing to take back it does not turn
      // into a cut.
      if (name === 'Tab') return hasQueue && 'accept';
      return name === 'Escape' && hasQueue && !hasChosen() && 'keep';
    };
    // Capturing on the window comes before handlers on the elements, so a key taken here does not
    // reach them. The removal has to pass `true` as well, or the listeners would stay.
    window.addEventListener('pointerdown', press, true);
    window.addEventListener('keydown', key, true);
    return () => {
      window.removeEventListener('pointerdown', press, true);
      window.removeEventListener('keydown', key, true);
    };
  }, [film, steps, wake]);
  return null;
}

const isWriting = () => document.activeElement?.matches('input, textarea, [contenteditable]') ?? false;

/** Esc lets go of these first. */
function hasChosen(): boolean {
  // One chosen word, or a tool other than select, is enough to let Esc pass on untouched.
  const { activeTool, previewTool, rangeSelection, selectedElementId, stageSelection } = useStudio.getState();
  return (
    useScriptSpans.getState().words > 0 ||
    activeTool !== 'select' ||
    previewTool !== 'select' ||
    Boolean(rangeSelection ?? selectedElementId ?? stageSelection)
  );
}
