import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Span } from '@vantora/studio-contracts/units.ts';
import type { SetSlice } from './setSlice.ts';

export interface SelectionSlice {
  selectedElementIds: ReadonlySet<string>;
  /** The primary one: what the tools speak of. */
  selectedElementId: string | null;
  /** What is chosen on the picture; it may lie inside the chosen clip. */
  stageSelection: DomEditSelection | null;
  /** Chosen together with it, to be moved as one. */
  stageOthers: readonly DomEditSelection[];
  /** The clip that `stageSelection` is or lies in. */
  stageClip: string | null;
  /** The hand has taken it from the picture, not from the timeline. */
  isPicked: boolean;
  /** A stretch of the film, chosen on the ruler: never together with things. */
  rangeSelection: Span | null;
  select: (keys: Iterable<string>, primary?: string | null) => void;
  selectOnStage: (
    selection: DomEditSelection | null,
    clip: string | null,
    others?: readonly DomEditSelection[],
    /** The clips that the others are. */
    otherClips?: readonly string[],
  ) => void;
  selectRange: (range: Span | null) => void;
}

const nothing: ReadonlySet<string> = new Set();
export const selectionAtRest = {
  selectedElementIds: nothing,
  selectedElementId: null,
  stageSelection: null,
  stageOthers: [],
  stageClip: null,
  isPicked: false,
  rangeSelection: null,
};

export const createSelectionSlice = (set: SetSlice<SelectionSlice>): SelectionSlice => ({
  ...selectionAtRest,
  select: (keys, primary) =>
    set(({ stageClip }) => {
      const chosen = chooseClips(new Set(keys), primary);
      // Now the clip itself is meant, and no longer a part of it that was chosen on the picture.
      const isSame = stageClip === chosen.selectedElementId;
      return { ...chosen, rangeSelection: null, isPicked: false, stageClip: isSame ? null : stageClip };
    }),
  // One write: whoever follows one of both must never see them apart.
  selectOnStage: (stageSelection, stageClip, stageOthers = [], otherClips = []) =>
    set({
      stageSelection,
      stageOthers,
      stageClip,
      isPicked: stageSelection !== null,
      rangeSelection: null,
      ...chooseClips(new Set(stageClip === null ? otherClips : [stageClip, ...otherClips]), stageClip),
    }),
  selectRange: (rangeSelection) => set({ ...selectionAtRest, rangeSelection }),
});

/** A wished primary clip must be among the chosen; else the first of them is. */
function chooseClips(keys: ReadonlySet<string>, primary: string | null = null) {
  const [first = null] = keys;
  return { selectedElementIds: keys, selectedElementId: primary !== null && keys.has(primary) ? primary : first };
}
