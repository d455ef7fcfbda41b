import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { arrangeClips } from '../tracks/trackRows.ts';
import { keyOf } from '../clipKey.ts';
import type { SetSlice } from './setSlice.ts';

type Clips = readonly TimelineElement[];

/** What an edit does to the clips. The film may show it already: done a second time, it changes nothing. */
type ClipsChange = (clips: Clips) => Clips;

/** An edit that the timeline shows before the film does. It lies over whatever the film tells, until that has it. */
export interface ClipsAhead {
  /** The film shows it now: what it tells from here on has it. */
  reached: () => void;
  /** The file has it. */
  kept: () => void;
  takenBack: () => void;
}

interface Ahead {
  change: ClipsChange;
  /** How often the film had told its clips when it began to show this. */
  reachedAt: number;
  isKept: boolean;
}

interface ClipsState {
  /** The film has told its clips at least once. */
  timelineReady: boolean;
  /** What the person sees, and what the next edit begins from: the film's clips with all edits that are on their way. */
  elements: TimelineElement[];
  told: Clips;
  timesTold: number;
  ahead: readonly Ahead[];
  /** All clips that were ever seen, by key: some come back. */
  known: ReadonlyMap<string, TimelineElement>;
}

export interface ClipsSlice extends ClipsState {
  /** What the film tells; without clips: that they are as it last said. */
  setElements: (told?: Clips) => void;
  showAhead: (change: ClipsChange) => ClipsAhead;
}

export const clipsAtRest: ClipsState = {
  timelineReady: false,
  elements: [],
  told: [],
  timesTold: 0,
  ahead: [],
  known: new Map(),
};

export const createClipsSlice = (set: SetSlice<ClipsSlice>): ClipsSlice => ({
  ...clipsAtRest,
  setElements: (news) =>
    set((now) =>
      // Nobody need hear that nothing is new.
      news || now.ahead.length > 0
        ? overlay({ ...now, told: news ?? now.told, timesTold: now.timesTold + 1, timelineReady: true })
        : now,
    ),
  showAhead(change) {
    const one: Ahead = { change, reachedAt: Infinity, isKept: false };
    set((now) => overlay({ ...now, ahead: [...now.ahead, one] }));
    return {
      reached: () =>
        set((now) => {
          one.reachedAt = now.timesTold;
          return now;
        }),
      kept() {
        one.isKept = true;
        set(overlay);
      },
      takenBack: () => set((now) => overlay({ ...now, ahead: now.ahead.filter((other) => other !== one) })),
    };
  },
});

function overlay({ timelineReady, told, timesTold, ahead, known }: ClipsState): ClipsState {
  const coming = ahead.filter(({ isKept, reachedAt }) => !isKept || timesTold <= reachedAt);
  const elements = arrangeClips(coming.reduce((clips, { change }) => change(clips), told));
  return {
    timelineReady,
    told,
    timesTold,
    ahead: coming,
    elements,
    known: new Map([...known, ...elements.map((clip) => [keyOf(clip), clip] as const)]),
  };
}

/** Fields to overwrite, by clip key. */
export const changeFields =
  (changes: ReadonlyMap<string, Partial<TimelineElement>>): ClipsChange =>
  (clips) =>
    clips.map((clip) => {
      const change = changes.get(keyOf(clip));
      return change ? { ...clip, ...change } : clip;
    });
