import type { SetSlice } from './setSlice.ts';

export interface AnimationSlice {
  /** What the hand does to a moving thing becomes a keyframe; else its whole animation goes along. */
  autoKeyframeEnabled: boolean;
  setAutoKeyframe: (on: boolean) => void;
}

export const createAnimationSlice = (set: SetSlice<AnimationSlice>): AnimationSlice => ({
  autoKeyframeEnabled: true,
  setAutoKeyframe: (autoKeyframeEnabled) => set({ autoKeyframeEnabled }),
});
