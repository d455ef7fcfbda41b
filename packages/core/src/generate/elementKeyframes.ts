/** An element's motion as editors show it, from its own start and resting place, and as the tweens that it is stored in. */
import { idSelector } from '../contract/idSelector.ts';
import type { GsapAnimation, TweenValues } from '../gsap/types.ts';

export interface ElementKeyframe {
  id: string;
  /** Seconds from the element's start. */
  time: number;
  /** `x` and `y` count from the element's place, `scale` is a factor of its size. */
  properties: Record<string, number>;
  ease?: string;
}

export interface ElementBase {
  x?: number;
  y?: number;
  scale?: number;
}

const ID_JOINT = '-kf-';
const SAME_TIME = 0.001;
const SAME_VALUE = 0.00001;

function convert(values: TweenValues, change: Record<string, (value: number) => number> = {}): Record<string, number> {
  return Object.fromEntries(
    Object.entries(values).flatMap(([name, value]) =>
      typeof value === 'number' ? [[name, Object.hasOwn(change, name) ? change[name]!(value) : value]] : [],
    ),
  );
}

const toRelative = (values: TweenValues, { x = 0, y = 0, scale = 1 }: ElementBase) =>
  convert(values, { x: (value) => value - x, y: (value) => value - y, scale: (value) => value / (scale || 1) });

/** Each tween runs from the keyframe before to its own. */
export function keyframesToGsapAnimations(
  elementId: string,
  keyframes: readonly ElementKeyframe[],
  start: number,
  { x = 0, y = 0, scale = 1 }: ElementBase = {},
): GsapAnimation[] {
  return keyframes
    .toSorted((a, b) => a.time - b.time)
    .map(({ id, time, properties, ease }, at, sorted) => {
      const before = sorted[at - 1]?.time;
      return {
        id: elementId + ID_JOINT + id,
        targetSelector: idSelector(elementId),
        position: start + (before ?? time),
        ...(before === undefined ? { method: 'set' } : { method: 'to', duration: time - before }),
        properties: convert(properties, {
          x: (value) => x + value,
          y: (value) => y + value,
          scale: (value) => scale * value,
        }),
        ...(ease === undefined ? {} : { ease }),
      };
    });
}

/** A keyframe's time is where its tween begins: this is no way back from {@link keyframesToGsapAnimations}. */
export function gsapAnimationsToKeyframes(
  tweens: readonly GsapAnimation[],
  start: number,
  options: {
    baseX?: number;
    baseY?: number;
    baseScale?: number;
    clampTimeToZero?: boolean;
    skipBaseSet?: boolean;
  } = {},
): ElementKeyframe[] {
  const { baseX, baseY, baseScale, clampTimeToZero = true, skipBaseSet = false } = options;
  return tweens.flatMap(({ id, method, position, properties: values, ease }) => {
    if (typeof position !== 'number') return [];
    const time = clampTimeToZero ? Math.max(0, position - start) : position - start;
    const properties = toRelative(values, { x: baseX, y: baseY, scale: baseScale });
    const numbers = Object.values(properties);
    const isBase = numbers.length === 0 || (time < SAME_TIME && numbers.every((value) => Math.abs(value) < SAME_VALUE));
    if (skipBaseSet && method === 'set' && isBase) return [];
    return [{ id: id.split(ID_JOINT).at(-1)!, time, properties, ...(ease === undefined ? {} : { ease }) }];
  });
}

/** Keyframes that begin with the element's own place were written as places in the film. */
export function rebaseKeyframes(keyframes: readonly ElementKeyframe[], base: ElementBase): ElementKeyframe[] {
  const { x = 0, y = 0, scale = 1 } = base;
  const meets = (value: number | undefined, own: number) =>
    value !== undefined && Math.abs(own) > SAME_VALUE && Math.abs(value - own) <= SAME_VALUE;
  const isAbsolute = keyframes.some(
    ({ time, properties }) =>
      Math.abs(time) <= SAME_TIME &&
      (meets(properties.x, x) || meets(properties.y, y) || (scale !== 1 && meets(properties.scale, scale))),
  );
  return keyframes.map((keyframe) => ({
    ...keyframe,
    time: Math.max(0, keyframe.time),
    properties: toRelative(keyframe.properties, isAbsolute ? base : {}),
  }));
}

export function getAnimationsForElementId(tweens: readonly GsapAnimation[], elementId: string): GsapAnimation[] {
  return tweens.filter(({ targetSelector }) => targetSelector === idSelector(elementId));
}
