import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { SetSlice } from './setSlice.ts';

/** What a person has made of the beats that were found in a piece of music. */
interface BeatEdits {
  added: readonly { time: Seconds }[];
  removed: readonly Seconds[];
}

/** The beats that were found are with their file: `media/clipBeats.ts`. */
export interface BeatsSlice {
  beatDragging: boolean;
  beatEdits: BeatEdits | null;
  beatUndo: readonly (BeatEdits | null)[];
  beatRedo: readonly (BeatEdits | null)[];
  /** Writes the edits down; set by whoever shows the beats. */
  beatPersist: (() => void) | null;
  setBeatDragging: (on: boolean) => void;
  editBeats: (edits: BeatEdits | null) => void;
  stepBeats: (direction: 'undo' | 'redo') => void;
}

export const beatsAtRest = { beatDragging: false, beatEdits: null, beatUndo: [], beatRedo: [], beatPersist: null };

export const createBeatsSlice = (set: SetSlice<BeatsSlice>): BeatsSlice => ({
  ...beatsAtRest,
  setBeatDragging: (beatDragging) => set({ beatDragging }),
  editBeats: (edits) =>
    set(({ beatEdits, beatUndo }) => ({ beatEdits: edits, beatUndo: [...beatUndo, beatEdits], beatRedo: [] })),
  stepBeats: (direction) =>
    set((slice) => {
      const [from, to] =
        direction === 'undo' ? (['beatUndo', 'beatRedo'] as const) : (['beatRedo', 'beatUndo'] as const);
      const beatEdits = slice[from].at(-1);
      if (beatEdits === undefined) return {};
      return { beatEdits, [from]: slice[from].slice(0, -1), [to]: [...slice[to], slice.beatEdits] };
    }),
});
