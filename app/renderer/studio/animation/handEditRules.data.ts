/**
 * What becomes of a layer that a hand has moved, turned or sized while an animation has a say in it. The tables are the
 * rules; `planHandEdit.ts` reads them.
 */

export type Motion = 'position' | 'rotation' | 'size';

/** What each of them is called in an animation script. */
export const MOTION_VALUES = {
  position: ['x', 'y'],
  rotation: ['rotation'],
  size: ['width', 'height'],
} as const satisfies Record<Motion, readonly string[]>;

/** What the script does to it at the playhead. */
export type LayerState =
  /** Nothing, at any time. */
  | 'still'
  /** It was put somewhere, at one instant. */
  | 'placed'
  /** A tween is under way. */
  | 'moving'
  /** It runs along a drawn path, whose points have handles of their own. */
  | 'on-path'
  /** It moves at other times. */
  | 'resting';

export type Road =
  /** Into the element's own place, angle or size, which lies beneath all that the script does: it holds at every time. */
  | 'beneath'
  /** Into the values that put it there. */
  | 'set'
  /** Into a keyframe at the playhead: before and after the tween all is as it was. */
  | 'keyframe';

/** `now`: keyframes are on. `whole`: they are off, Alt is held, or several layers go together. */
export const ROADS: Record<LayerState, Record<'now' | 'whole', Road>> = {
  still: { now: 'beneath', whole: 'beneath' },
  placed: { now: 'set', whole: 'beneath' },
  moving: { now: 'keyframe', whole: 'beneath' },
  'on-path': { now: 'beneath', whole: 'beneath' },
  resting: { now: 'beneath', whole: 'beneath' },
};

/** Why a tween cannot take a value for one layer at one moment; the first that applies is told. */
export type Reason = 'source-uneditable' | 'unroll-required' | 'shared-tween' | 'implicit-end-unknown';

export const REASONS: Record<Reason, string> = {
  'source-uneditable': 'is animated by values that the film’s script works out',
  'unroll-required': 'is animated in a loop of the film’s script',
  'shared-tween': 'shares its animation with other things',
  'implicit-end-unknown': 'changes in its animation in a way that takes no keyframes',
};

/** What the person can do instead. */
export const REMEDIES: Record<Motion, string> = {
  position: 'Hold Alt to move it with its whole animation, or ask the agent.',
  rotation: 'Ask the agent to change it.',
  size: 'Ask the agent to change it.',
};
