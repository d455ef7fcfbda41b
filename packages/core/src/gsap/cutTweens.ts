/** Tweens of an element that is cut in two, or copied: the new element goes on from where the old one was. */
import { recordText, textLiteral, valueText } from './writtenForms.ts';
import { indentAt, parseForWrite, patchScript, patchTween } from './scriptPatch.ts';
import { gsapTweenProps } from './tweenValues.ts';
import { DEFAULT_TWEEN_SECONDS, type GsapAnimation, type LocatedTween, type TweenValues } from './types.ts';
import {
  hasFollowers,
  insertBaseSet,
  insertTween,
  insertTweenStatement,
  lastTweenStatement,
  updateTweenInScript,
} from './writeTweens.ts';

export interface ElementCut {
  originalId: string;
  newId: string;
  /** Seconds on the timeline. */
  splitTime: number;
}

/** `skippedSelectors` speak of the element as a part of something more; their tweens are left alone. */
export function splitElementAnimations(
  script: string,
  { originalId, newId, splitTime }: ElementCut,
): { script: string; skippedSelectors: string[] } {
  const [original, copy] = [`#${originalId}`, `#${newId}`];
  const located = parseForWrite(script)?.located ?? [];
  const mentions = new RegExp(`#${originalId.replaceAll(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`)}(?![\\w-])`);
  const skippedSelectors = located
    .map(({ animation }) => animation.targetSelector)
    .filter((selector) => selector !== original && mentions.test(selector));

  const steps: { tween: LocatedTween; before: TweenValues }[] = [];
  let state: TweenValues = {};
  for (const tween of located.filter(({ animation }) => animation.targetSelector === original)) {
    steps.push({ tween, before: state });
    state = { ...state, ...stateAfter(tween.animation, splitTime) };
  }

  let cut = script;
  // From the last to the first, so that the ids of those still to come hold.
  for (const { tween, before } of steps.toReversed()) {
    const { animation, call } = tween;
    const { start, end } = spanOf(animation);
    if (call.global || end <= splitTime) continue;
    if (start >= splitTime) cut = retarget(cut, tween.id, copy);
    else if (canBeDivided(animation) && !hasFollowers(located, tween)) {
      const divided = divideTween(cut, tween, before, splitTime, copy);
      state = { ...state, ...divided.values };
      cut = divided.script;
    } else {
      // It runs on both halves alike, each of which shows its own part of it.
      cut = insertTweenStatement(cut, (timeline) => copyOf(tween, script, timeline, copy, start)).script;
      for (const name of namesOf(animation)) delete state[name];
    }
  }
  if (Object.keys(state).length > 0) cut = insertBaseSet(cut, copy, splitTime, state);
  return { script: cut, skippedSelectors };
}

function spanOf({ resolvedStart, position, duration, method }: GsapAnimation): { start: number; end: number } {
  const start = resolvedStart ?? (typeof position === 'number' ? position : 0);
  return { start, end: start + (method === 'set' ? 0 : (duration ?? DEFAULT_TWEEN_SECONDS)) };
}

/** What a tween that is over by then has left the element with. */
function stateAfter(animation: GsapAnimation, time: number): TweenValues {
  const { start, end } = spanOf(animation);
  if (start > time || end > time) return {};
  if (animation.keyframes) return { ...animation.keyframes.keyframes.at(-1)?.properties };
  return animation.method === 'from' ? {} : animation.properties; // a "from" ends where the element was anyway
}

/** Two tweens in a row look like one only where their values are numbers and the way between is straight. */
function canBeDivided({
  keyframes,
  extras,
  properties,
  ease,
  hasUnresolvedKeyframes,
  arcPath,
}: GsapAnimation): boolean {
  const values = Object.values(properties);
  const isPlain = !keyframes && !arcPath && !extras && !hasUnresolvedKeyframes;
  const isStraight = ease === undefined || ease === 'none' || ease === 'linear';
  return isPlain && isStraight && values.length > 0 && values.every((value) => typeof value === 'number');
}

function divideTween(
  script: string,
  { id, animation, call }: LocatedTween,
  before: TweenValues,
  time: number,
  selector: string,
): { script: string; values: TweenValues } {
  const { start, end } = spanOf(animation);
  const { from, to } = gsapTweenProps(
    animation,
    animation.method === 'fromTo' ? {} : pick(before, animation.properties),
  );
  const part = (time - start) / (end - start);
  const values = Object.fromEntries(
    Object.keys(to).map((name): [string, number] => {
      const [first, last] = [from[name] ?? 0, to[name]!].map(Number) as [number, number];
      return [name, round(first + (last - first) * part)];
    }),
  );
  // A "from" is written by where it begins: its first half goes from there to the values at the cut.
  let first = updateTweenInScript(script, id, {
    duration: round(time - start),
    ...(animation.method === 'from' ? {} : { properties: values }),
  });
  if (animation.method === 'from') first = fromIntoFromTo(first, id, values);
  const rest = insertTween(first, {
    targetSelector: selector,
    method: 'fromTo',
    position: time,
    duration: round(end - time),
    fromProperties: values,
    properties: to,
    ...(animation.ease !== undefined && call.varsArg.type === 'ObjectExpression' ? { ease: animation.ease } : {}),
  });
  return { script: rest.script, values };
}

const round = (value: number) => Math.round(value * 1e6) / 1e6;

function pick(values: TweenValues, names: TweenValues): TweenValues {
  return Object.fromEntries(Object.entries(values).filter(([name]) => Object.hasOwn(names, name)));
}

function namesOf({ properties, keyframes }: GsapAnimation): string[] {
  return [
    ...Object.keys(properties),
    ...(keyframes?.keyframes.flatMap((frame) => Object.keys(frame.properties)) ?? []),
  ];
}

/** `from(…, { x: 40, duration: 1 })` becomes `fromTo(…, { x: 40 }, { x: 20, duration: 1 })`. */
function fromIntoFromTo(script: string, id: string, to: TweenValues): string {
  return patchTween(script, id, ({ text }, { call, animation }) => {
    const { node, varsArg } = call;
    if (node.callee.type !== 'MemberExpression' || varsArg.type !== 'ObjectExpression') return false;
    const options = {
      ...to,
      ...(animation.duration === undefined ? {} : { duration: animation.duration }),
      ...(animation.ease === undefined ? {} : { ease: animation.ease }),
    };
    text.overwrite(node.callee.property.start, node.callee.property.end, 'fromTo');
    text.overwrite(varsArg.start, varsArg.end, `${recordText(animation.properties)}, ${recordText(options)}`);
    return true;
  });
}

function retarget(script: string, id: string, selector: string): string {
  return patchTween(script, id, ({ text }, { call }) => {
    const target = call.node.arguments[0]!;
    text.overwrite(target.start, target.end, textLiteral(selector));
    return true;
  });
}

function copyOf({ call }: LocatedTween, script: string, timeline: string, selector: string, position: number): string {
  const given = [call.fromArg, call.varsArg].filter((node) => node !== undefined);
  const values = given.map((node) => script.slice(node.start, node.end));
  if (call.global) return `gsap.set(${[textLiteral(selector), ...values].join(', ')});`;
  return `${timeline}.${call.method}(${[textLiteral(selector), ...values, valueText(position)].join(', ')});`;
}

/**
 * Gives another element the same animations, `shift` seconds later. Those in loops, callbacks and at places that are not
 * written as a number stay out.
 */
export function copyTweensToSelector(script: string, source: string, target: string, shift: number): string {
  return patchScript(script, ({ parse, text }) => {
    const tweens = parse.located.filter(({ animation }) => animation.targetSelector === source);
    const place = lastTweenStatement(parse);
    const lines: string[] = [];
    for (const tween of tweens) {
      const { call, animation } = tween;
      const statement = call.ancestors.at(-2);
      const isNested = call.ancestors.slice(1, -2).some(({ type }) => /Function|For|While/.test(type));
      if (call.global && statement?.type === 'ExpressionStatement') {
        text.appendLeft(statement.end, `\n${indentAt(script, statement.start)}${copyOf(tween, script, '', target, 0)}`);
      } else if (!isNested && typeof animation.position === 'number' && !animation.implicitPosition) {
        const position = Math.max(0, round(animation.position + shift));
        lines.push(copyOf(tween, script, parse.timelineVar, target, position));
      }
    }
    if (place) for (const line of lines) text.appendLeft(place.end, `\n${indentAt(script, place.start)}${line}`);
    return tweens.length > 0;
  });
}
