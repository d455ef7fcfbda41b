/**
 * What becomes of a layer that a hand has moved, turned or sized while an animation has a say in it. The tables are the
 * rules; `planHandEdit.ts` reads them.
 */

export type Motion = 'position' | 'rotation' | 'size';

/** What each of them may be called in an animation script. */
export const MOTION_VALUES: Record<Motion, readonly string[]> = {
  position: ['x', 'y', 'xPercent', 'yPercent', 'left', 'top', 'right', 'bottom', 'motionPath'],
  rotation: ['rotation', 'rotate', 'rotationZ'],
  size: ['width', 'height'],
};

/** What decides it at the playhead. */
export type LayerState =
  /** Nothing, at any time. */
  | 'still'
  /** A tween that is under way. */
  | 'moving'
  /** The end of a tween that has brought it here. */
  | 'arrived'
  /** The start of a tween, which it shows before that begins. */
  | 'waiting'
  /** A `set`; or nothing yet, and it is about to travel. */
  | 'placed'
  /** Its own styles: it has made its entrance, or has nothing before it but its exit. */
  | 'at-home';

export type Road =
  /** Into the element's own place, angle or size, and all its tweens go along: it holds at every time. */
  | 'beneath'
  /** Into what decides this moment. At all other keyframes the layer stays where it was. */
  | 'moment';

/** `now`: keyframes are on. `whole`: they are off, Alt is held, or several layers go together. */
export const ROADS: Record<LayerState, Record<'now' | 'whole', Road>> = {
  still: { now: 'beneath', whole: 'beneath' },
  moving: { now: 'moment', whole: 'beneath' },
  arrived: { now: 'moment', whole: 'beneath' },
  waiting: { now: 'moment', whole: 'beneath' },
  placed: { now: 'moment', whole: 'beneath' },
  'at-home': { now: 'beneath', whole: 'beneath' },
};

/** What the history calls it: where no tween is concerned, at one moment of a tween, and with all of them. */
export const LABELS: Record<Motion, Record<'layer' | Road, string>> = {
  position: { layer: 'Move layer', moment: 'Move layer', beneath: 'Move animation path' },
  rotation: { layer: 'Rotate layer', moment: 'Rotate', beneath: 'Rotate animation' },
  size: { layer: 'Resize layer', moment: 'Resize', beneath: 'Resize layer' },
};

const COMPUTED = 'is animated by values that the film’s script works out';
const UNREAD = 'is animated by a part of the film’s script that cannot be edited by hand';
const NO_KEYFRAMES = 'changes in its animation in a way that takes no keyframes';

/** Why a tween cannot take a value for one layer: the kind of reason, and what is told after the layer's name. */
export const REFUSALS = {
  'unroll-required': ['unroll-required', 'is animated in a loop of the film’s script'],
  'provenance-runtime-dynamic': ['source-uneditable', COMPUTED],
  'unresolved-keyframes': ['source-uneditable', COMPUTED],
  'live-position-no-source-tween': ['source-uneditable', UNREAD],
  'live-resize-no-source-tween': ['source-uneditable', UNREAD],
  'unresolved-selector': ['source-uneditable', UNREAD],
  'shared-tween': ['keyframes-uneditable', 'shares its animation with other things'],
  'unknown-ease': ['keyframes-uneditable', 'is animated along a curve of the film’s own, which takes no keyframes'],
  'implicit-end-unknown': ['keyframes-uneditable', NO_KEYFRAMES],
  'relative-values': ['keyframes-uneditable', NO_KEYFRAMES],
  'drawn-path': ['keyframes-uneditable', 'runs along a drawn path'],
} as const;

export type RefusalDetail = keyof typeof REFUSALS;
