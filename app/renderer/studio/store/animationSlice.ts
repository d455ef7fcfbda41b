import type { SetSlice } from './setSlice.ts';

export interface AnimationSlice {
  /** What the hand does to a moving thing becomes a keyframe; else its whole animation goes along. */
  autoKeyframeEnabled: boolean;
  /** The keyframe that an edit is meant for, rather than the playhead; in per cent of its tween. */
  activeKeyframePct: number | null;
  /** Names of keyframes: the clip's key, a colon, and the place in per cent of the clip. */
  selectedKeyframes: ReadonlySet<string>;
  /** The next press on the picture draws a path; and whether what is chosen could have one. */
  motionPathArmed: boolean;
  motionPathCreateAvailable: boolean;
  setAutoKeyframe: (on: boolean) => void;
  /** `active` is the one among them that edits go to. */
  selectKeyframes: (keys: Iterable<string>, active?: number | null) => void;
}

export const animationAtRest = {
  activeKeyframePct: null,
  selectedKeyframes: new Set<string>(),
  motionPathArmed: false,
  motionPathCreateAvailable: false,
};

export const createAnimationSlice = (set: SetSlice<AnimationSlice>): AnimationSlice => ({
  ...animationAtRest,
  autoKeyframeEnabled: true,
  setAutoKeyframe: (autoKeyframeEnabled) => set({ autoKeyframeEnabled }),
  selectKeyframes: (keys, activeKeyframePct = null) => set({ selectedKeyframes: new Set(keys), activeKeyframePct }),
});
