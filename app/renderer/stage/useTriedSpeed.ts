/*
 * Keeps a speed that is being tried and puts the resulting clip lengths into a store shared with
 * the timeline. Saving shows the rate first and takes the trial back once the save has ended,
 * whether it succeeded or failed.
 */
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useEffect, useState } from 'react';
import { keyOf } from '../studio/clipKey.ts';
import { withLinked } from '../studio/edits/clipSteps.ts';
import { lengthAtSpeed } from '../studio/edits/lengthAtSpeed.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { useTriedLengths } from '../studio/tracks/triedLengths.ts';

const leaveTimeline = () => useTriedLengths.setState({ lengths: new Map() });

/** The speed in the hand: the timeline shows how long the clip would be, and nothing is written. */
export function useTriedSpeed(clip: TimelineElement) {
  const { quickEdit } = useFilm().edits;
  const [tried, setTried] = useState<number | null>(null);
  // The lengths live outside the component, so they have to be cleared when it goes.
  useEffect(() => leaveTimeline, []);

  function show(rate: number | null) {
    setTried(rate);
    if (rate === null) return leaveTimeline();
    const { elements } = useStudio.getState();
    // Clips linked to this one get a trial length too, each by its own key.
    const lengths = withLinked([clip]).map((one) => [keyOf(one), lengthAtSpeed(one, rate, elements)] as const);
    useTriedLengths.setState({ lengths: new Map(lengths) });
  }

  return {
    shown: tried ?? clip.playbackRate ?? 1,
    show,
    save(rate: number) {
      show(rate);
      // Every show and every clearing puts a new Map in the store, so the same Map afterwards
      // means that nothing else was tried meanwhile. If 1.5 is being saved and 2 is shown before
      // that ends, the Maps differ and 2 stays.
      const { lengths } = useTriedLengths.getState();
      // Another speed may be in the hand by then.
      void quickEdit.saveSpeed(clip, rate).finally(() => lengths === useTriedLengths.getState().lengths && show(null));
    },
  };
}
