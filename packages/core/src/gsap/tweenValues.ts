import type { AnyNode } from 'acorn';
import { keyOf } from './evaluate.ts';
import { isRelativeValue } from './keyframes.ts';
import {
  isTweenSetting,
  neutralValue,
  TWEEN_CALLBACK_KEYS,
  type GsapAnimation,
  type LocatedTween,
  type TweenValues,
} from './types.ts';

/** The values that a tween begins and ends with; `base` holds what the element is without it. */
export function gsapTweenProps(tween: GsapAnimation, base: TweenValues = {}): { from: TweenValues; to: TweenValues } {
  const { method, properties, fromProperties = {} } = tween;
  const usual = (name: string) => tween.baseValues?.[name] ?? neutralValue(name);
  const neutral = Object.fromEntries(Object.keys(properties).map((name) => [name, usual(name)]));
  switch (method) {
    case 'set':
      return { from: { ...properties }, to: { ...properties } };
    case 'to':
      return { from: { ...neutral, ...base }, to: { ...properties } };
    case 'from':
      return { from: { ...properties }, to: { ...neutral, ...base } };
    case 'fromTo':
      return { from: { ...fromProperties }, to: { ...properties, ...base } };
  }
}

/** Every value is written as a number or a text, and none that it begins with counts from what was there. */
export function hasOnlyFixedValues({ call, animation }: Pick<LocatedTween, 'call' | 'animation'>): boolean {
  const { properties, fromProperties = {} } = animation;
  const isRead = (record: AnyNode, isKnown: (key: string) => boolean) =>
    record.type === 'ObjectExpression' &&
    record.properties.every((entry) => entry.type === 'Property' && isKnown(keyOf(entry) ?? ''));
  if (Object.values(call.fromArg ? fromProperties : properties).some(isRelativeValue)) return false;
  if (call.fromArg) return isRead(call.fromArg, (key) => key in fromProperties);
  return isRead(call.varsArg, (key) => key in properties || isTweenSetting(key) || TWEEN_CALLBACK_KEYS.has(key));
}
