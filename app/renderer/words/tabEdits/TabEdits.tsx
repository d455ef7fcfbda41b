import { planCuts } from '@vantora/core/words/script/planCuts.ts';
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import type { RetakeGroup, ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import { useEffect, useMemo, useRef } from 'react';
import { useStore } from 'zustand';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useScriptSpans } from '../../studio/words/scriptSpans.ts';
import { useTabEdits } from '../../studio/words/tabEdits.ts';
import { createTabPredictor } from './tabPredictor.ts';
import { createTabSteps } from './tabSteps.ts';
import { trailOf } from './tabTrail.ts';

/** Where the person cuts by words: the keys are theirs only after a press there. */
const AREA = '[data-tab-edits]';

/** Offers the next cuts one at a time: Tab cuts, Esc keeps, Shift+Tab takes the last decision back. */
export function TabEdits({ blocks, retakes }: { blocks: readonly ScriptBlock[]; retakes: readonly RetakeGroup[] }) {
  const film = useFilm();
  const isBlocked = useFilmState(({ locks, scene }) => locks.refused !== null || scene !== null);
  const { rules, batch, writing, decisions } = useStore(trailOf(film.path));
  const planned = useMemo(() => planCuts(blocks, { rules, batch, retakes }), [blocks, rules, batch, retakes]);
  const latest = useRef({ blocks, retakes });
  latest.current = { blocks, retakes };

  const { steps, wake } = useMemo(() => {
    const ask = createTabPredictor(film.path, () => latest.current.blocks);
    const plan = () => {
      const { blocks: now, ...parts } = latest.current;
      return planCuts(now, { ...trailOf(film.path).getState(), ...parts });
    };
    return { wake: () => void ask(), steps: createTabSteps({ film, plan, decided: () => void ask() }) };
  }, [film]);

  useEffect(() => {
    const queue = isBlocked ? [] : planned.filter(({ id }) => !writing.includes(id));
    useTabEdits.setState({ queue, done: decisions.length, accept: steps.accept, keep: steps.keep });
  }, [planned, writing, decisions, isBlocked, steps]);
  useEffect(() => () => useTabEdits.setState({ queue: [] }), []);

  useEffect(() => {
    let isInside = false;
    const press = ({ target }: PointerEvent) => {
      isInside = (target as Element).closest(AREA) !== null;
      if (isInside) wake();
    };
    const key = (event: KeyboardEvent) => {
      const act = isInside && actOf(event);
      if (!act) return;
      event.preventDefault();
      event.stopPropagation();
      if (!event.repeat) steps[act]();
    };
    const actOf = ({ key: name, shiftKey, altKey, ctrlKey, metaKey }: KeyboardEvent): keyof typeof steps | false => {
      if (altKey || ctrlKey || metaKey || keyboardTaken() || isWriting()) return false;
      const hasQueue = useTabEdits.getState().queue.length > 0;
      if (name === 'Tab' && shiftKey) return trailOf(film.path).getState().decisions.length > 0 && 'back';
      if (name === 'Tab') return hasQueue && 'accept';
      return name === 'Escape' && hasQueue && !hasChosen() && 'keep';
    };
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
  const { activeTool, rangeSelection, selectedElementId, stageSelection } = useStudio.getState();
  return (
    useScriptSpans.getState().spans.length > 0 ||
    activeTool !== 'select' ||
    Boolean(rangeSelection ?? selectedElementId ?? stageSelection)
  );
}
