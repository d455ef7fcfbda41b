/** What the reader of animation scripts finds, and what every writer and editor of tweens works on. */
import type { AnyNode, CallExpression, Program } from 'acorn';

export type TweenMethod = 'to' | 'from' | 'fromTo' | 'set';
export type TweenValue = number | string;
export type TweenValues = Record<string, TweenValue>;

/** Begins the text of a value that the reader could not evaluate; its source follows, and is written back as it was. */
export const RAW_PREFIX = '__raw:';
export const UNRESOLVED_SELECTOR = '__unresolved__';
/** How near, in per cent of its tween, a place must lie to a keyframe to mean it: wherever keyframes are shown or changed. */
export const KEYFRAME_TOLERANCE = 0.5;
/** Begins the selector of a tween that moves a plain object; its name follows. No element has such a tag. */
export const PROXY_PREFIX = '__proxy_';
/** Marks an end keyframe that was filled in, and follows its neighbour until someone sets it. */
export const FOLLOWS = '_auto';
/** The `data` of a set that keeps an element at its first keyframe until that comes. Every edit may write it anew. */
export const HOLD = 'vna-hold';

/** Seconds that a tween without a duration is timed with. */
export const DEFAULT_TWEEN_SECONDS = 0.5;
/** How a tween without an ease moves. */
export const DEFAULT_TWEEN_EASE = 'power1.out';
/** How it goes from one keyframe to the next, but in a list of steps, where it runs evenly. */
export const DEFAULT_KEYFRAME_EASE = 'power1.inOut';

export interface GsapKeyframe {
  /** 0 to 100. */
  percentage: number;
  properties: TweenValues;
  ease?: string;
}

export interface GsapKeyframes {
  format: 'percentage' | 'object-array' | 'simple-array';
  keyframes: GsapKeyframe[];
  ease?: string;
  easeEach?: string;
  fromMotionPath?: true;
}

export interface Point {
  x: number;
  y: number;
}

export interface ArcSegment {
  curviness: number;
  cp1?: Point;
  cp2?: Point;
}

/** The way between waypoints; these themselves are the x and y of the tween's keyframes. */
export interface ArcPath {
  enabled: boolean;
  autoRotate: boolean | number;
  segments: ArcSegment[];
}

export interface InspectionTiming {
  repeat: number | null;
  repeatDelay: number | null;
  delay: number | null;
  stagger: { each: number } | { amount: number } | null;
}

export interface Provenance {
  kind: 'loop' | 'helper';
  callSite: number;
  iteration: number;
  sourceRange: { start: number; end: number };
}

export interface GsapAnimation {
  /**
   * `SELECTOR-METHOD-NUMBER`, the number being the tween's place among those of its target, from 1: unique in one parse,
   * and unmoved by a change of times or values. Copies out of a loop or a helper have their number behind a "~". Holds
   * ({@link HOLD}) are counted apart.
   */
  id: string;
  targetSelector: string;
  method: TweenMethod;
  /** As written: seconds, a relative position or label, or a raw expression. 0 where the call has none. */
  position: number | string;
  implicitPosition?: true;
  /** Seconds from the timeline's start. */
  resolvedStart?: number;
  duration?: number;
  durationUnresolved?: true;
  ease?: string;
  properties: TweenValues;
  fromProperties?: TweenValues;
  /** Option entries such as `repeat`, each as {@link RAW_PREFIX} and its source. */
  extras?: TweenValues;
  inspectionTiming?: InspectionTiming;
  keyframes?: GsapKeyframes;
  hasUnresolvedKeyframes?: true;
  arcPath?: ArcPath;
  propertyGroup?: string;
  /** A `gsap.set` outside the timeline. */
  global?: true;
  /** What sets outside the timeline have given its target, before anything moves. Only where the script is shown. */
  baseValues?: TweenValues;
  /** Tells plain objects of the same name apart. */
  targetIdentity?: string;
  hasUnresolvedSelector?: true;
  hasPartialSelector?: true;
  provenance?: Provenance;
}

export interface GsapScriptParse {
  animations: GsapAnimation[];
  timelineVar: string;
  preamble: string;
  postamble: string;
  multipleTimelines?: true;
  unsupportedTimelinePattern?: true;
}

export interface TweenCall {
  node: CallExpression;
  /** From the program down to the call. */
  ancestors: AnyNode[];
  method: TweenMethod;
  selector: string;
  selectorPartial: boolean;
  /** Where the target is a plain object: its name, and the offset of its declaration. */
  proxy?: { name: string; declaredAt: number };
  fromArg?: AnyNode;
  varsArg: AnyNode;
  positionArg?: AnyNode;
  global: boolean;
}

export interface LocatedTween {
  id: string;
  call: TweenCall;
  animation: GsapAnimation;
}

export interface GsapWriteParse {
  ast: Program;
  timelineVar: string;
  hasTimeline: boolean;
  timelineDeclaration?: { start: number; end: number };
  located: LocatedTween[];
}

/** Which properties belong together when a tween is split or one motion is edited. */
export const PROPERTY_GROUPS: Record<string, readonly string[]> = {
  position: ['x', 'y', 'z', 'xPercent', 'yPercent', 'left', 'top', 'right', 'bottom'],
  size: ['width', 'height', 'minWidth', 'minHeight', 'maxWidth', 'maxHeight'],
  scale: ['scale', 'scaleX', 'scaleY', 'scaleZ'],
  rotation: ['rotation', 'rotate', 'rotationX', 'rotationY', 'rotationZ', 'skewX', 'skewY'],
  opacity: ['opacity', 'autoAlpha', 'alpha', 'visibility'],
  filter: ['filter', 'backdropFilter', 'clipPath', 'mask'],
  color: ['color', 'backgroundColor', 'borderColor', 'fill', 'stroke'],
};

/** Options of a tween, kept apart from what it animates. */
export const TWEEN_OPTION_KEYS: ReadonlySet<string> = new Set([
  'delay',
  'immediateRender',
  'lazy',
  'inherit',
  'id',
  'overwrite',
  'paused',
  'repeat',
  'repeatDelay',
  'repeatRefresh',
  'reversed',
  'runBackwards',
  'smoothOrigin',
  'stagger',
  'startAt',
  'yoyo',
  'yoyoEase',
  'data',
  'force3D',
]);

/** Whether an entry of a tween tells how it runs, and not what it moves. */
export const isTweenSetting = (key: string): boolean =>
  TWEEN_OPTION_KEYS.has(key) || ['duration', 'ease', 'easeEach'].includes(key);

/** Functions that a tween calls; they are neither shown nor rewritten. */
export const TWEEN_CALLBACK_KEYS: ReadonlySet<string> = new Set(
  ['onStart', 'onUpdate', 'onComplete', 'onRepeat', 'onReverseComplete', 'onInterrupt'].flatMap((name) => [
    name,
    `${name}Params`,
  ]),
);

/** The value a property has when no tween sets it; 0 for every other number. */
const NEUTRAL_VALUES: TweenValues = { opacity: 1, autoAlpha: 1, alpha: 1, scale: 1, scaleX: 1, scaleY: 1, scaleZ: 1 };

export function neutralValue(property: string): TweenValue {
  return Object.hasOwn(NEUTRAL_VALUES, property) ? NEUTRAL_VALUES[property]! : 0;
}

/** A tween to be written. */
export interface TweenSpec {
  targetSelector: string;
  method: TweenMethod;
  position?: number | string;
  duration?: number;
  ease?: string;
  properties?: TweenValues;
  fromProperties?: TweenValues;
  extras?: Record<string, TweenValue | boolean>;
  /** A `gsap.set` before the timeline, for what an element is before anything moves. */
  global?: boolean;
}
