import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { arrangeClips } from '../tracks/trackRows.ts';
import { keyOf } from '../clipKey.ts';
import type { SetSlice } from './setSlice.ts';

export interface ClipsSlice {
  /** The film has told its clips at least once. */
  timelineReady: boolean;
  elements: TimelineElement[];
  setElements: (elements: TimelineElement[]) => void;
  /** Fields to overwrite, by clip key. All in one write, so that nothing is drawn half moved. */
  updateElements: (changes: ReadonlyMap<string, Partial<TimelineElement>>) => void;
}

export const clipsAtRest = { timelineReady: false, elements: [] };

export const createClipsSlice = (set: SetSlice<ClipsSlice>): ClipsSlice => ({
  ...clipsAtRest,
  setElements: (elements) => set({ elements: arrangeClips(elements), timelineReady: true }),
  updateElements: (changes) =>
    set(({ elements }) => ({
      elements: arrangeClips(
        elements.map((element) => {
          const change = changes.get(keyOf(element));
          return change ? { ...element, ...change } : element;
        }),
      ),
    })),
});
