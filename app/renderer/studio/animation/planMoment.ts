/** New values for the moment at the playhead, written where they are decided. Every other keyframe keeps its place. */
import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { gsapTweenProps } from '@vantora/core/gsap/tweenValues.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { RefusalDetail } from './handEditRules.data.ts';
import {
  isNear,
  keptBeside,
  relative,
  rounded,
  setAtMoment,
  whyNoKeyframe,
  type Numbers,
  type WrittenTween,
} from './keyframeAtMoment.ts';
import { SAME_FRAME, type Moment } from './readMoment.ts';
import { whyFixed, whyNotEditable, type RunningTween, type ScriptedLayer } from './scriptedLayer.ts';

/** One thing that is to change, such as the place from left to right. */
export interface Wish {
  /** Its new value under each name that a script may change it by; the usual one first. */
  values: Numbers;
  /** The name among them that adds to all others, for a tween of its own beside one that takes no keyframe. */
  spare?: string;
}

/** `selected`: a chosen keyframe's place in its tween, in per cent. It is meant for as long as the playhead is there. */
export function planMoment(
  layer: ScriptedLayer,
  { state, holders, set, next }: Moment,
  wishes: readonly Wish[],
  selected: number | null = null,
): GsapMutation[] | RefusalDetail {
  if (holders.length === 0) {
    const properties = rounded(Object.fromEntries(wishes.map(({ values }) => Object.entries(values)[0]!)));
    const placing: GsapMutation = set
      ? { type: 'update-properties', animationId: set.id, properties }
      : { type: 'add', targetSelector: layer.selector, method: 'set', position: 0, properties, global: true };
    // A new set comes last: it takes a number among the layer's tweens, by which the others are named.
    return (set && whyFixed(set)) ?? [...leadOn(layer, next, properties), placing];
  }

  const placeIn = ({ at, duration }: RunningTween) => {
    if (state !== 'moving') return state === 'waiting' ? 0 : 100;
    const isThere = selected !== null && (Math.abs(selected - at!) / 100) * duration < SAME_FRAME;
    return isThere ? selected : at!;
  };
  const parts = new Map<RunningTween, Numbers>();
  const aside: Record<string, number> = {};
  for (const { values, spare } of wishes) {
    const wanted = Object.keys(values);
    const named = holders.flatMap((tween) =>
      wanted.filter((name) => tween.properties.includes(name)).map((name) => ({ tween, name })),
    );
    const options = named.length > 0 ? named : [{ tween: holders[0]!, name: wanted[0]! }];
    const obstacle = ({ tween, name }: (typeof options)[number]) =>
      whyNoKeyframe(tween as WrittenTween, placeIn(tween)) ??
      (isContested(layer, tween, name) ? 'relative-values' : null);
    const fixed = options.map(({ tween }) => whyNotEditable(tween, [...wanted, 'motionPath'])).find(Boolean);
    if (fixed) return fixed;
    const free = options.find((option) => obstacle(option) === null);
    if (free) parts.set(free.tween, { ...parts.get(free.tween), [free.name]: values[free.name]! });
    else if (spare && state !== 'waiting' && !named.some(({ name }) => name === spare)) aside[spare] = values[spare]!;
    else return obstacle(options[0]!)!;
  }
  const written = Object.assign({}, aside, ...parts.values()) as Numbers;
  return [
    ...[...parts].flatMap(([tween, values]) =>
      setAtMoment(tween as WrittenTween, placeIn(tween), values, layer.values),
    ),
    ...(state === 'moving' ? [] : leadOn(layer, next, written)),
    ...(Object.keys(aside).length > 0 ? [planDetour(layer, holders[0]!, aside, state === 'moving')] : []),
  ];
}

/** A value that a tween would take on, while another tween changes it for part of its time. */
function isContested({ running }: ScriptedLayer, tween: RunningTween, name: string): boolean {
  const overlaps = ({ start, end }: RunningTween) => start < tween.end - 1e-3 && end > tween.start + 1e-3;
  return (
    !tween.properties.includes(name) && running.some((other) => other.properties.includes(name) && overlaps(other))
  );
}

/** The next tween begins where the layer rests now, and still ends where it did. */
function leadOn(layer: ScriptedLayer, next: RunningTween | undefined, changed: Numbers): GsapMutation[] {
  if (!next?.source || whyNotEditable(next, Object.keys(changed))) return [];
  const [source, now] = [next.source, layer.values];
  const values = Object.fromEntries(Object.entries(changed).filter(([name]) => !isContested(layer, next, name)));
  // What an entrance begins with is shown from the start of the film.
  if (source.method === 'from' || source.arcPath) return [];
  if (source.method === 'to' && !source.keyframes) {
    const shortened = Object.entries(values).flatMap(([name, value]) => {
      const [, sign, way] = /^([+-])=([\d.]+)$/.exec(String(source.properties[name])) ?? [];
      return way ? [[name, relative(Number(sign + way) - value + (now[name] ?? 0))]] : [];
    });
    const properties = { ...keptBeside(source, values, now), ...Object.fromEntries(shortened) };
    return [{ type: 'update-properties', animationId: source.id, properties }];
  }
  if (whyNoKeyframe(next as WrittenTween, 0)) return [];
  const first = source.keyframes
    ? (source.keyframes.keyframes.find(({ percentage }) => percentage === 0)?.properties ?? {})
    : gsapTweenProps(source).from;
  // One that begins with a leap goes on doing so.
  const joined = Object.entries(values).filter(
    ([name]) => !(name in first) || isNear(Number(first[name]), now[name] ?? 0),
  );
  return joined.length > 0 ? setAtMoment(next as WrittenTween, 0, Object.fromEntries(joined), now) : [];
}

/** A tween beside another one, that leads the layer off its way: there and back, or there for good. */
function planDetour(layer: ScriptedLayer, beside: RunningTween, values: Numbers, comesBack: boolean): GsapMutation {
  const { time, selector, values: now } = layer;
  const { duration } = beside;
  const round = comesBack ? Math.max(0, Math.floor((time - beside.start) / duration)) : 0;
  const start = beside.start + round * duration;
  const before = rounded(Object.fromEntries(Object.keys(values).map((name) => [name, now[name] ?? 0])));
  const at = comesBack ? roundForSource(((time - start) / duration) * 100) : 100;
  const frames = new Map([
    [0, before],
    [100, before],
  ]).set(at, rounded(values));
  return {
    type: 'add-with-keyframes',
    targetSelector: selector,
    position: roundForSource(start),
    duration: roundForSource(duration),
    keyframes: [...frames].map(([percentage, properties]) => ({ percentage, properties })),
    easeEach: 'sine.inOut',
    ease: 'none',
  };
}
