/** What follows from a change of keyframes: a tween spans its keyframes, and before the first one its element waits there. */
import type { DocumentView } from '../contract/elements.ts';
import { groupOfProperty, isHold } from './readTween.ts';
import { idWithKeyframes, parseForWrite, patchScript } from './scriptPatch.ts';
import { elementsFoundBy } from './targetMatcher.ts';
import { HOLD, type GsapAnimation, type LocatedTween, type TweenValues } from './types.ts';
import { remapKeyframes } from './writeKeyframes.ts';
import { insertBaseSet, isRelative, removeCall } from './writeTweens.ts';

const INSTANT_SECONDS = 0.001;

const round = (value: number) => Math.round(value * 1000) / 1000;

/** Whether a tween of `after` stands in `before` just so. */
function touchedSince(before: string, after: string): (tween: LocatedTween) => boolean {
  const textOf = (script: string, { call }: LocatedTween) =>
    call.method + script.slice(call.node.arguments[0]!.start, call.node.end);
  const known = new Set(parseForWrite(before)?.located.map((tween) => textOf(before, tween)));
  return (tween) => !known.has(textOf(after, tween));
}

/** A tween that has lost a keyframe at one of its ends shrinks to those that are left; they keep their times. */
export function carryKeyframeTrims(before: string, after: string): string {
  const located = parseForWrite(after)?.located ?? [];
  const isDynamic = ({ call }: LocatedTween) => call.ancestors.some(({ type }) => /^(?:For|While|DoWhile)/.test(type));
  // Whatever begins after another tween would move along.
  if (before === after || located.some((tween) => isDynamic(tween) || isRelative(tween))) return after;
  const earlier = new Map(parseForWrite(before)?.located.map(({ id, animation }) => [id, animation]));
  return located.filter(touchedSince(before, after)).reduce((script, { id, animation }) => {
    const trim = trimOf(animation, earlier.get(id));
    return trim ? remapKeyframes(script, id, trim.position, trim.duration, trim.remaps) : script;
  }, after);
}

function trimOf(
  { keyframes, duration, position, ease = 'none', inspectionTiming, arcPath }: GsapAnimation,
  was?: GsapAnimation,
) {
  const places = keyframes?.format === 'percentage' ? keyframes.keyframes.map(({ percentage }) => percentage) : [];
  const old = was?.keyframes?.keyframes.map(({ percentage }) => percentage) ?? [];
  if (places.length < 2 || !duration || ease !== 'none' || keyframes?.ease || inspectionTiming || arcPath) return null;
  const first = old[0] === 0 ? places[0]! : 0;
  const last = old.at(-1) === 100 ? places.at(-1)! : 100;
  if (last - first === 100) return null;
  return {
    position: round(Number(position) + (duration * first) / 100),
    duration: round((duration * (last - first)) / 100),
    remaps: places.map((from) => ({ from, to: ((from - first) / (last - first)) * 100 })),
  };
}

interface HoldTracker {
  touched: boolean;
  /** What the tween's element is held at by now. */
  held: TweenValues;
  /** Whether another tween may move the same element. */
  isRival: (other: GsapAnimation) => boolean;
}

function keyframeStartHolds(
  tween: GsapAnimation,
  all: readonly GsapAnimation[],
  { touched, held, isRival }: HoldTracker,
) {
  const frames = tween.keyframes?.keyframes ?? [];
  const { duration, resolvedStart = 0 } = tween;
  const lasts = duration !== undefined && duration > INSTANT_SECONDS;
  if (frames[0]?.percentage !== 0 || duration === undefined || !(lasts || frames.length === 1)) return [];
  // What is set or moved before it, or within it, is that other tween's to tell.
  const goesFirst = (other: GsapAnimation, name: string) =>
    other !== tween &&
    !other.global &&
    !isHold(other) &&
    ((other.duration ?? 0) < duration - INSTANT_SECONDS || (other.resolvedStart ?? 0) < resolvedStart) &&
    [other, ...(other.keyframes?.keyframes ?? [])].some(({ properties }) => name in properties) &&
    isRival(other);
  return Object.entries(frames[0].properties).filter(([name, value]) => {
    const group = groupOfProperty(name);
    if (typeof value !== 'number' || (group !== 'position' && group !== 'size')) return false;
    // Where nothing has put the element elsewhere, it is there by itself.
    const isPlaced = all.some((other) => other.global && name in other.properties && isRival(other));
    if (value === 0 && /^(?:[xyz]|[xy]Percent)$/.test(name) && !isPlaced) return false;
    const isNew = touched && (frames.length === 1 || (group === 'position' && lasts));
    return (isNew || (touched ? name in held : held[name] === value)) && !all.some((other) => goesFirst(other, name));
  });
}

/** Keeps an element at its first keyframe until that comes, instead of letting it jump there. */
export function syncStartHolds(before: string, after: string, page?: DocumentView): string {
  if (!after.includes('keyframes') && !after.includes(HOLD)) return after;
  const located = parseForWrite(after)?.located ?? [];
  const all = located.map(({ animation }) => animation);
  const isTouched = touchedSince(before, after);
  const held = new Map(all.filter(isHold).map(({ targetSelector, properties }) => [targetSelector, properties]));
  // What a set put in its place at some moment was not there before, and is not once the set has keyframes.
  const wereSets = (parseForWrite(before)?.located ?? []).flatMap(({ id, call }) =>
    call.method === 'set' && !call.global ? [idWithKeyframes(id)] : [],
  );
  const elementsOf = elementsFoundBy(page);
  const wanted = new Map<string, TweenValues>();
  for (const tween of located) {
    const { targetSelector, resolvedStart, hasUnresolvedSelector, hasPartialSelector, extras } = tween.animation;
    if (!resolvedStart || hasUnresolvedSelector || hasPartialSelector || extras?.startAt !== undefined) continue;
    const isRival = (other: GsapAnimation) =>
      other.targetSelector === targetSelector ||
      Boolean(other.hasUnresolvedSelector ?? other.hasPartialSelector) ||
      elementsOf(other.targetSelector).some((element) => elementsOf(targetSelector).includes(element));
    const tracker = {
      touched: isTouched(tween) && !wereSets.includes(tween.id),
      held: held.get(targetSelector) ?? {},
      isRival,
    };
    const values = keyframeStartHolds(tween.animation, all, tracker);
    if (values.length > 0) wanted.set(targetSelector, { ...Object.fromEntries(values), ...wanted.get(targetSelector) });
  }
  const isRight = ({ targetSelector, properties, position }: GsapAnimation) =>
    position === 0 && JSON.stringify(wanted.get(targetSelector)) === JSON.stringify(properties);
  const holds = located.filter(({ animation }) => isHold(animation));
  const stale = holds.filter(({ animation }) => !isRight(animation));
  for (const hold of holds) if (!stale.includes(hold)) wanted.delete(hold.animation.targetSelector);

  const cleared = patchScript(after, (patch) => {
    for (const { call } of stale) removeCall(patch, call);
    return stale.length > 0;
  });
  return [...wanted].reduce(
    (script, [selector, values]) => insertBaseSet(script, selector, 0, { ...values, data: HOLD }),
    cleared,
  );
}
