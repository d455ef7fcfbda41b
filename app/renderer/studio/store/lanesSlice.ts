import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { SetSlice } from './setSlice.ts';

type Keys = ReadonlySet<string>;
type Folds = 'expandedClipIds' | 'collapsedGroupIds' | 'expandedLaneOwnerIds';

/** A box of one lane: seconds from `t0` to `t1`, values from `v0` to `v1`. */
type AutomationSelection = { elementKey: string; target: string } & Record<'t0' | 't1' | 'v0' | 'v1', number>;

/** What is unfolded, marked or chosen on the timeline, beside its clips. */
export interface LanesSlice extends Record<Folds, Keys> {
  inPoint: Seconds | null;
  outPoint: Seconds | null;
  automationSelection: AutomationSelection | null;
  /** The part of the timeline that is to get the focus. */
  timelineFocus: { id: string; nonce: number } | null;
  /** What the linter says of each clip, by its key. */
  lintFindingsByElement: ReadonlyMap<string, readonly string[]>;
  /** Raised with each change of what lies in front of what. */
  zEditVersion: number;
  setInPoint: (time: Seconds | null) => void;
  setOutPoint: (time: Seconds | null) => void;
  setFolded: (folds: Folds, keys: Iterable<string>, isIn: boolean) => void;
  setAutomationSelection: (selection: AutomationSelection | null) => void;
  /** Brings a clip into sight and gives it the focus. */
  focusOnTimeline: (key: string) => void;
}

const nothing: Keys = new Set();
export const lanesAtRest = {
  inPoint: null,
  outPoint: null,
  expandedClipIds: nothing,
  collapsedGroupIds: nothing,
  expandedLaneOwnerIds: nothing,
  automationSelection: null,
  timelineFocus: null,
  lintFindingsByElement: new Map(),
  zEditVersion: 0,
};

export const createLanesSlice = (set: SetSlice<LanesSlice>): LanesSlice => ({
  ...lanesAtRest,
  // A point that passes the other one takes its place as the only one.
  setInPoint: (inPoint) =>
    set(({ outPoint }) => ({ inPoint, outPoint: (inPoint ?? -Infinity) < (outPoint ?? Infinity) ? outPoint : null })),
  setOutPoint: (outPoint) =>
    set(({ inPoint }) => ({ outPoint, inPoint: (inPoint ?? -Infinity) < (outPoint ?? Infinity) ? inPoint : null })),
  setFolded: (folds, keys, isIn) =>
    set((slice) => {
      const changed = new Set(slice[folds]);
      for (const key of keys) changed[isIn ? 'add' : 'delete'](key);
      return { [folds]: changed };
    }),
  setAutomationSelection: (automationSelection) => set({ automationSelection }),
  focusOnTimeline: (id) =>
    set(({ timelineFocus }) => ({ timelineFocus: { id, nonce: (timelineFocus?.nonce ?? 0) + 1 } })),
});
