import type { SetSlice } from './setSlice.ts';

/** A keyframe, or the stretch that leads to it. */
interface KeyframePlace {
  animationId: string;
  /** In per cent of its tween. */
  percentage: number;
}

export interface AnimationSlice {
  /** What the hand does to a moving thing becomes a keyframe; else its whole animation goes along. */
  autoKeyframeEnabled: boolean;
  /** The keyframe that an edit is meant for, rather than the playhead; in per cent of its tween. */
  activeKeyframePct: number | null;
  /** Names of keyframes: the clip's key, a colon, and the place in per cent of the clip. */
  selectedKeyframes: ReadonlySet<string>;
  /** The keyframe whose ease the inspector shows. */
  focusedEaseSegment: KeyframePlace | null;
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
  focusedEaseSegment: null,
  motionPathArmed: false,
  motionPathCreateAvailable: false,
};

export const createAnimationSlice = (set: SetSlice<AnimationSlice>): AnimationSlice => ({
  ...animationAtRest,
  autoKeyframeEnabled: true,
  setAutoKeyframe: (autoKeyframeEnabled) => set({ autoKeyframeEnabled }),
  selectKeyframes: (keys, activeKeyframePct = null) => set({ selectedKeyframes: new Set(keys), activeKeyframePct }),
});
