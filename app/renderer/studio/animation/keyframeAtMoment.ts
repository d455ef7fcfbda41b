import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { KEYFRAME_TOLERANCE, type TweenValues } from '@vantora/core/gsap/types.ts';
import { unknownValues } from '@vantora/core/gsap/writeKeyframes.ts';
import type { LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Reason } from './handEditRules.data.ts';
import { valuesNamedBy, type LayerTween } from './layerTweens.ts';

/** Why a tween takes no keyframe with these values; null if it does. */
export function whyNoKeyframe(
  tween: LayerTween | undefined,
  names: readonly string[],
  live?: LiveTween,
): Reason | null {
  if (!tween) return 'source-uneditable';
  if (tween.provenance) return 'unroll-required';
  if (tween.isShared) return 'shared-tween';
  const { properties, fromProperties = {}, keyframes } = tween;
  const named = valuesNamedBy(tween);
  const written = [properties, fromProperties, ...(keyframes?.keyframes.map((frame) => frame.properties) ?? [])];
  const isComputed = names.some(
    (name) => !named.has(name) || written.some((values) => name in values && typeof values[name] !== 'number'),
  );
  if (tween.hasUnresolvedKeyframes || isComputed) return 'source-uneditable';
  const isOpen = !keyframes && tween.method === 'from' && unknownValues(tween, baseOf(tween, live)).length > 0;
  return isOpen ? 'implicit-end-unknown' : null;
}

/** What the element is without the tween: where a "to" began, where a "from" leads. */
export function baseOf({ method, properties }: LayerTween, live: LiveTween | undefined): TweenValues {
  const known = method === 'to' ? live?.from : method === 'from' ? live?.to : undefined;
  const valueOf = (name: string) => known?.[name] ?? (name === 'scale' ? known?.scaleX : undefined);
  return Object.fromEntries(
    Object.keys(properties).flatMap((name) => {
      const value = valueOf(name);
      return value === undefined ? [] : [[name, roundForSource(value)]];
    }),
  );
}

/**
 * Gives a running tween values for this moment. What it has not changed so far keeps its value of now at both ends, so that
 * nothing else of the motion is lost.
 */
export function setAtMoment(
  tween: LayerTween,
  live: LiveTween,
  values: Readonly<Record<string, number>>,
  now: Readonly<Record<string, number>>,
): GsapMutation[] {
  const animationId = tween.id;
  const percentage = roundForSource(live.at ?? 0);
  const properties = Object.fromEntries(Object.entries(values).map(([name, value]) => [name, roundForSource(value)]));
  const isAt = (place: number) => Math.abs(place - percentage) < KEYFRAME_TOLERANCE;
  // An end of a plain tween is written where it stands already.
  const writtenEnd = tween.method === 'from' ? 0 : 100;
  if (!tween.keyframes && isAt(writtenEnd)) return [{ type: 'update-properties', animationId, properties }];

  const named = valuesNamedBy(tween);
  const added = Object.keys(values).filter((name) => !named.has(name));
  const kept = Object.fromEntries(added.map((name) => [name, roundForSource(now[name] ?? 0)]));
  const places = tween.keyframes?.keyframes.map((frame) => frame.percentage) ?? [0, 100];
  const ends = added.length > 0 ? [...new Set([places[0]!, places.at(-1)!])].filter((place) => !isAt(place)) : [];
  return [
    ...(tween.keyframes ? [] : [{ type: 'convert-to-keyframes', animationId, base: baseOf(tween, live) } as const]),
    ...ends.map((place) => ({ type: 'update-keyframe', animationId, percentage: place, properties: kept }) as const),
    { type: 'add-keyframe', animationId, percentage, properties },
  ];
}
