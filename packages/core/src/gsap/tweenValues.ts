import { neutralValue, type GsapAnimation, type TweenValues } from './types.ts';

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
