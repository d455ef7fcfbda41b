/** Values for one place of one tween, written so that the rest of it stays as it was. */
import { isRelativeValue } from '@vantora/core/gsap/keyframes.ts';
import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { DEFAULT_TWEEN_EASE, KEYFRAME_TOLERANCE, type TweenValues } from '@vantora/core/gsap/types.ts';
import { unknownValues } from '@vantora/core/gsap/writeKeyframes.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { RefusalDetail } from './handEditRules.data.ts';
import { valuesNamedBy, type LayerTween } from './layerTweens.ts';
import { computedIn, type RunningTween } from './scriptedLayer.ts';

export type Numbers = Readonly<Record<string, number>>;
export type WrittenTween = RunningTween & { source: LayerTween };

export const isNear = (one: number, other: number): boolean => Math.abs(one - other) < KEYFRAME_TOLERANCE;

/** Whether a plain tween says its values at this end itself. */
const writesEnd = ({ method, keyframes }: LayerTween, at: number) =>
  !keyframes && ((isNear(at, 0) && method !== 'to') || (isNear(at, 100) && method !== 'from'));

/** Why a tween would move otherwise with a keyframe at this place, in per cent; null where it would not. */
export function whyNoKeyframe(tween: WrittenTween, at: number): RefusalDetail | null {
  const { source, properties, ease, to } = tween;
  if (source.arcPath) return 'drawn-path';
  if (writesEnd(source, at)) return null;
  const isRelative = (values: TweenValues) => Object.keys(values).filter((name) => isRelativeValue(values[name]!));
  if (source.keyframes)
    return source.keyframes.keyframes.some((frame) => isRelative(frame.properties).length > 0)
      ? 'relative-values'
      : null;
  if (ease === null) return 'unknown-ease';
  if (computedIn(source, properties).length > 0) return 'provenance-runtime-dynamic';
  // The running tween tells where a "+=" leads.
  const first = source.method === 'from' ? source.properties : (source.fromProperties ?? {});
  if (isRelative(first).length > 0 || isRelative(source.properties).some((name) => valueIn(to, name) === undefined))
    return 'relative-values';
  const isOpen = source.method === 'from' && unknownValues(source, baseOf(tween, {})).length > 0;
  return isOpen ? 'implicit-end-unknown' : null;
}

/** What the element is without the tween: where a "to" begins, where a "from" leads. */
function baseOf({ source: { method, properties }, from, to }: WrittenTween, now: Numbers): TweenValues {
  // One that has never run has not looked yet.
  const known = method === 'from' ? to : method === 'to' ? from : undefined;
  return Object.fromEntries(
    Object.entries(known ? properties : {}).flatMap(([name, written]) => {
      const value = valueIn(known!, name);
      if (value === undefined) return method === 'to' && name in now ? [[name, roundForSource(now[name]!)]] : [];
      // The library counts in the unit that is written.
      const unit = /^[+-]?=?[\d.]+([a-z%]+)$/.exec(String(written))?.[1];
      return [[name, unit ? `${roundForSource(value)}${unit}` : roundForSource(value)]];
    }),
  );
}

const valueIn = (known: Numbers, name: string) => known[name] ?? known[ALIASES[name] ?? name];

/** What the library makes of a name. */
const ALIASES: Partial<Record<string, string>> = {
  scale: 'scaleX',
  autoAlpha: 'opacity',
  alpha: 'opacity',
  rotate: 'rotation',
  rotationZ: 'rotation',
};

/** Gives a plain tween a keyframe at each end. It moves as before. */
export function withKeyframes(tween: WrittenTween, now: Numbers): GsapMutation[] {
  const { source, ease, to } = tween;
  if (source.keyframes) return [];
  const animationId = source.id;
  const reached = Object.entries(source.properties).flatMap(([name, value]) =>
    isRelativeValue(value) ? [[name, roundForSource(valueIn(to, name)!)]] : [],
  );
  const isEasedElsewhere = ease !== null && ease !== (source.ease ?? DEFAULT_TWEEN_EASE);
  return [
    ...(isEasedElsewhere ? [{ type: 'update-meta', animationId, updates: { ease } } as const] : []),
    ...(reached.length > 0
      ? [{ type: 'update-properties', animationId, properties: Object.fromEntries(reached) } as const]
      : []),
    { type: 'convert-to-keyframes', animationId, base: baseOf(tween, now) },
  ];
}

/** Gives a tween values at a place, in per cent. What it has not changed so far keeps its value of `now` everywhere else. */
export function setAtMoment(tween: WrittenTween, at: number, values: Numbers, now: Numbers): GsapMutation[] {
  const { source } = tween;
  const { id: animationId, method, keyframes } = source;
  const properties = rounded(values);
  const kept = keptBeside(source, values, now);
  if (writesEnd(source, at)) {
    const isStart = method === 'fromTo' && isNear(at, 0);
    const ends = isStart ? { fromProperties: properties, properties: kept } : { properties };
    return [{ type: 'update-properties', animationId, ...ends }];
  }
  const others = (keyframes?.keyframes.map((frame) => frame.percentage) ?? [0, 100]).filter(
    (place) => !isNear(place, at),
  );
  return [
    ...withKeyframes(tween, now),
    ...(Object.keys(kept).length > 0 ? others : []).map(
      (percentage) => ({ type: 'update-keyframe', animationId, percentage, properties: kept }) as const,
    ),
    { type: 'add-keyframe', animationId, percentage: roundForSource(at), properties },
  ];
}

/** Those of `values` that a tween does not change, as they are now. */
export function keptBeside(source: LayerTween, values: Numbers, now: Numbers): Numbers {
  const named = valuesNamedBy(source);
  return rounded(
    Object.fromEntries(Object.keys(values).flatMap((name) => (named.has(name) ? [] : [[name, now[name] ?? 0]]))),
  );
}

export const rounded = (values: Numbers): Record<string, number> =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, roundForSource(value)]));

/** As a tween says that it goes so far from wherever it is. */
export const relative = (amount: number): string => `${amount < 0 ? '-' : '+'}=${roundForSource(Math.abs(amount))}`;
