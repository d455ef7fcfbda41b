import type { PictureVerb } from '@vantora/studio-contracts/media/pictureCommit.ts';
import type { SelectionPick, SelectionPrompts } from '@vantora/studio-contracts/media/pictureSelection.ts';

/** Pixels of the picture. */
export type PicturePoint = [x: number, y: number];

export interface Stroke {
  mode: 'keep' | 'erase';
  radius: number;
  points: readonly PicturePoint[];
}

/** What the person has done to say which part of a picture they mean. */
export interface Selection {
  prompts: SelectionPrompts;
  pick: SelectionPick;
  /** Somebody else marked it, so only what hangs together with the marks is meant. */
  nib: boolean;
  /** Whole things under a point, added or taken away. */
  extras: readonly { point: PicturePoint; sign: 1 | -1 }[];
  strokes: readonly Stroke[];
}

export type SelectionEdit =
  | { type: 'click'; point: PicturePoint; mode: 'replace' | 'add' | 'subtract' }
  | { type: 'box'; box: NonNullable<SelectionPrompts['box']> }
  | { type: 'stroke'; stroke: Stroke }
  | { type: 'cycle'; step: 1 | -1 }
  | { type: 'load'; prompts: SelectionPrompts; pick?: SelectionPick };

export const noSelection: Selection = {
  prompts: { points: [], labels: [], box: null },
  pick: 0,
  nib: false,
  extras: [],
  strokes: [],
};

export const hasPrompts = ({ prompts: { points, box } }: Selection): boolean => points.length > 0 || box !== null;

/** With a background that is taken off there is a selection from the start. */
export const isEmpty = (selection: Selection): boolean =>
  !hasPrompts(selection) && selection.extras.length === 0 && selection.strokes.length === 0;

/** A single click may mean three things: the whole, a part, or a part of that. */
export const canCycle = ({ prompts: { points, box } }: Selection): boolean => points.length === 1 && box === null;

export function changeSelection(selection: Selection, edit: SelectionEdit, verb: PictureVerb): Selection {
  const { prompts, pick, extras, strokes } = selection;
  const whole = verb === 'removeBackground';
  switch (edit.type) {
    case 'click': {
      const { point, mode } = edit;
      if (whole) return { ...selection, extras: [...extras, { point, sign: mode === 'subtract' ? -1 : 1 }] };
      if (mode === 'replace')
        return { ...selection, prompts: { points: [point], labels: [1], box: null }, pick: 0, nib: false };
      if (mode === 'subtract' && !hasPrompts(selection)) return selection;
      const labels = [...prompts.labels, mode === 'add' ? (1 as const) : (0 as const)];
      return { ...selection, prompts: { ...prompts, points: [...prompts.points, point], labels }, pick: 0 };
    }
    case 'box':
      return whole ? selection : { ...selection, prompts: { ...prompts, box: edit.box }, pick: 0 };
    case 'stroke':
      return { ...selection, strokes: [...strokes, edit.stroke] };
    case 'cycle':
      return canCycle(selection) && !whole
        ? { ...selection, pick: ((pick + edit.step + 3) % 3) as SelectionPick }
        : selection;
    case 'load':
      return { ...noSelection, prompts: edit.prompts, pick: edit.pick ?? 0, nib: true };
  }
}
