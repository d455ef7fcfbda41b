/** Tweens of an element that is cut in two, or copied: the new element goes on from where the old one was. */
import type { DocumentView } from '../contract/elements.ts';
import { idSelector, idSelectorPattern } from '../contract/idSelector.ts';
import type { EaseCurve } from './eases.ts';
import { entriesOf, isHold } from './readTween.ts';
import { indentAt, parseForWrite, patchScript, patchTween, setTarget, type ScriptPatch } from './scriptPatch.ts';
import { gsapTweenProps } from './tweenValues.ts';
import {
  DEFAULT_TWEEN_EASE,
  DEFAULT_TWEEN_SECONDS,
  FOLLOWS,
  neutralValue,
  type GsapAnimation,
  type GsapWriteParse,
  type LocatedTween,
  type TweenValues,
} from './types.ts';
import {
  behindRemark,
  hasExactStart,
  hasFollowers,
  insertBaseSet,
  insertTween,
  insertTweenStatement,
  isRelative,
  lastTweenStatement,
  standsBesideTimeline,
  updateTweenInScript,
} from './writeTweens.ts';
import { withStaggers } from './withStaggers.ts';
import { recordText, textLiteral, valueText } from './writtenForms.ts';

export interface ElementCut {
  originalId: string;
  newId: string;
  /** Seconds on the timeline. */
  splitTime: number;
}

/**
 * What has happened before the cut is handed on as one `set`, and a straight motion across it is divided. Where that would
 * change the picture, the new element goes through all of it again, unseen until its time comes.
 *
 * `skippedSelectors` speak of the element as a part of something more; their tweens are left alone.
 */
export function splitElementAnimations(
  script: string,
  { originalId, newId, splitTime }: ElementCut,
): { script: string; skippedSelectors: string[] } {
  const [original, copy] = [idSelector(originalId), idSelector(newId)];
  const parse = parseForWrite(script);
  if (!parse) return { script, skippedSelectors: [] };
  const { located } = parse;
  const mentions = idSelectorPattern(originalId);
  const skippedSelectors = located
    .map(({ animation }) => animation.targetSelector)
    .filter((selector) => selector !== original && mentions.test(selector));

  const own = located.filter(({ animation }) => animation.targetSelector === original);
  const placed = new Set(own.filter((tween) => hasKnownTime(parse, tween)));
  const isPlaced = (tween: LocatedTween) => placed.has(tween);
  const begun = own.filter((tween) => isPlaced(tween) && spanOf(tween.animation).start < splitTime);
  const later = own.filter((tween) => isPlaced(tween) && !begun.includes(tween));
  const summary = own.every(isPlaced) ? summarize(begun, located, splitTime) : null;

  // From the last to the first, so that the ids of those still to come hold.
  let cut = script;
  for (const tween of own.toReversed()) {
    const crossing = summary?.crossing.get(tween);
    if (crossing) cut = divideTween(cut, tween, crossing, splitTime, copy);
    else if (later.includes(tween)) cut = retarget(cut, tween.id, copy);
    else if (!isPlaced(tween)) cut = retarget(cut, tween.id, `${original}, ${copy}`);
  }
  if (!summary) cut = begun.reduce((text, tween) => insertCopy(text, tween, script, copy), cut);
  else if (Object.keys(summary.state).length > 0) {
    // A set at a later time would push back the tweens that begin where the timeline ends.
    cut = insertBaseSet(cut, copy, located.some(isRelative) ? 0 : splitTime, summary.state);
  }
  // The next edit would take away a hold whose keyframes have all gone to the other half.
  const hold = begun.find(({ animation }) => isHold(animation));
  if (hold && !own.some((tween) => tween.animation.keyframes && !later.includes(tween))) cut = asPlainSet(cut, hold.id);
  const waiting = valuesBeforeEntrance(begun, later);
  if (Object.keys(waiting).length > 0) cut = insertBaseSet(cut, original, 0, waiting);
  return { script: cut, skippedSelectors };
}

/** Where its own tweens have brought an element by a time; nothing where the text does not tell. */
export function valuesReached(script: string, id: string, time: number, curveOf: CurveOf): TweenValues {
  const parse = parseForWrite(script);
  const own = parse?.located.filter(({ animation }) => animation.targetSelector === idSelector(id)) ?? [];
  if (!parse || !own.every((tween) => hasKnownTime(parse, tween))) return {};
  const begun = own.filter(({ animation }) => spanOf(animation).start < time);
  return summarize(begun, parse.located, time, curveOf)?.state ?? {};
}

const hasKnownTime = (parse: GsapWriteParse, tween: LocatedTween) =>
  hasExactStart(parse, tween) && (tween.call.global || standsBesideTimeline(parse, tween.call));

export function spanOf({ resolvedStart = 0, duration, method, inspectionTiming }: GsapAnimation) {
  const start = resolvedStart + (inspectionTiming?.delay ?? 0);
  return { start, end: start + (method === 'set' ? 0 : (duration ?? DEFAULT_TWEEN_SECONDS)) };
}

interface Crossing {
  atCut: TweenValues;
  to: TweenValues;
}

/** Null for an ease that cannot be followed. */
export type CurveOf = (ease: string) => EaseCurve | null;

/** Two tweens in a row look like one only where the way between is straight. */
const straightOnly: CurveOf = (ease) => (ease === 'none' || ease === 'linear' ? (progress) => progress : null);

/** The element's values at the cut; null where they cannot be told from the text. */
function summarize(
  begun: readonly LocatedTween[],
  all: readonly LocatedTween[],
  time: number,
  curveOf: CurveOf = straightOnly,
) {
  const state: TweenValues = {};
  const crossing = new Map<LocatedTween, Crossing>();
  const moving = new Set<string>();
  for (const tween of begun.toSorted((a, b) => spanOf(a.animation).end - spanOf(b.animation).end)) {
    const { animation } = tween;
    const { start, end } = spanOf(animation);
    const values = endValuesOf(animation);
    if (!isPlain(tween, values)) return null;
    if (end <= time) {
      // A "from" ends where the element was anyway.
      if (animation.method !== 'from') Object.assign(state, values);
      continue;
    }
    const names = Object.keys(values);
    const curve = curveOf(animation.ease ?? DEFAULT_TWEEN_EASE);
    if (!curve || hasFollowers(all, tween) || names.some((name) => moving.has(name)) || !isCounted(animation, state))
      return null;
    const known = names.filter((name) => animation.method !== 'fromTo' && name in state);
    const { from, to } = gsapTweenProps(animation, Object.fromEntries(known.map((name) => [name, state[name]!])));
    const part = curve((time - start) / (end - start));
    const between = (name: string) => round(Number(from[name]) + (Number(to[name]) - Number(from[name])) * part);
    const atCut = Object.fromEntries(names.map((name) => [name, between(name)]));
    if (!Object.values(atCut).every(Number.isFinite)) return null;
    crossing.set(tween, { atCut, to });
    Object.assign(state, atCut);
    for (const name of names) moving.add(name);
  }
  return { state, crossing };
}

export function endValuesOf({ properties, keyframes }: GsapAnimation): TweenValues {
  const frames = keyframes?.keyframes.map((frame) => frame.properties) ?? [];
  const { [FOLLOWS]: _, ...values } = Object.assign({}, properties, ...frames) as TweenValues;
  return values;
}

const PLAIN_SETTINGS = new Set(['duration', 'ease', 'easeEach', 'keyframes', 'immediateRender', 'startAt', 'data']);

/** All that it does has been read, and none of it depends on what was before. */
export function isPlain({ call, animation }: LocatedTween, values: TweenValues): boolean {
  return (
    call.varsArg.type === 'ObjectExpression' &&
    entriesOf(call.varsArg).length === call.varsArg.properties.length &&
    entriesOf(call.varsArg).every(([key]) => PLAIN_SETTINGS.has(key) || key in values) &&
    !animation.hasUnresolvedKeyframes &&
    !animation.durationUnresolved &&
    !Object.values(values).some((value) => /^[+\-*/]=|random\(/.test(String(value)))
  );
}

/** Style sheets seldom set these, so they begin at their usual value. */
const BEGINS_NEUTRAL = /^(?:[xyz]|[xy]Percent|scale[XY]?|rotat(?:e|ion[XYZ]?)|skew[XY]|opacity|autoAlpha)$/;

/** Whether it leads from numbers to numbers, all of them known. */
function isCounted({ keyframes, extras, properties, method }: GsapAnimation, before: TweenValues): boolean {
  const isKnown = (name: string) => method === 'fromTo' || name in before || BEGINS_NEUTRAL.test(name);
  const values = Object.entries(properties);
  return !keyframes && !extras && values.every(([name, value]) => typeof value === 'number' && isKnown(name));
}

/** What comes from somewhere after the cut has been there all along, also in the half that loses the tween. */
function valuesBeforeEntrance(begun: readonly LocatedTween[], later: readonly LocatedTween[]): TweenValues {
  const written = new Set(begun.flatMap(({ animation }) => Object.keys(endValuesOf(animation))));
  const entries = later.flatMap(({ animation: { method, properties, fromProperties = {}, extras } }) =>
    String(extras?.immediateRender).endsWith('false')
      ? []
      : Object.entries(method === 'from' ? properties : fromProperties),
  );
  return Object.fromEntries(entries.filter(([name, value]) => !written.has(name) && value !== neutralValue(name)));
}

function divideTween(
  script: string,
  { id, animation }: LocatedTween,
  values: Crossing,
  time: number,
  selector: string,
) {
  const { start, end } = spanOf(animation);
  const duration = round(time - start);
  const first =
    animation.method === 'from'
      ? fromIntoFromTo(script, id, { ...values.atCut, duration, ease: 'none' })
      : updateTweenInScript(script, id, { duration, properties: values.atCut });
  return insertTween(first, {
    targetSelector: selector,
    method: 'fromTo',
    position: time,
    duration: round(end - time),
    ease: 'none',
    fromProperties: values.atCut,
    properties: values.to,
  }).script;
}

const round = (value: number) => Math.round(value * 1e6) / 1e6;

/** A "from" is written by where it begins: its first half goes from there to the values at the cut. */
function fromIntoFromTo(script: string, id: string, vars: TweenValues): string {
  return patchTween(script, id, ({ text }, { call: { node, varsArg }, animation }) => {
    if (node.callee.type !== 'MemberExpression') return false;
    text.overwrite(node.callee.property.start, node.callee.property.end, 'fromTo');
    text.overwrite(varsArg.start, varsArg.end, `${recordText(animation.properties)}, ${recordText(vars)}`);
    return true;
  });
}

function asPlainSet(script: string, id: string): string {
  return patchTween(script, id, ({ text }, { call: { varsArg }, animation }) => {
    text.overwrite(varsArg.start, varsArg.end, recordText(animation.properties));
    return true;
  });
}

function retarget(script: string, id: string, selector: string): string {
  return patchTween(script, id, (patch, { call }) => setTarget(patch, call, selector));
}

/** `tween` has been found in `source`, from which `script` has come. */
function insertCopy(script: string, tween: LocatedTween, source: string, selector: string): string {
  const write = (timeline: string) => copyOf(tween, source, timeline, selector, tween.animation.resolvedStart ?? 0);
  if (!tween.call.global) return insertTweenStatement(script, write).script;
  const like = ({ call }: LocatedTween) =>
    call.global && copyOf({ ...tween, call }, script, '', selector, 0) === write('');
  return patchScript(script, (patch) => {
    const twin = patch.parse.located.find(like);
    return twin !== undefined && insertBehind(patch, twin, write(''));
  });
}

/** False where the call is no statement of its own. */
function insertBehind({ text, script }: ScriptPatch, { call }: LocatedTween, line: string): boolean {
  const [around, statement] = call.ancestors.slice(-3, -1);
  if (statement?.type !== 'ExpressionStatement') return false;
  // The body of a loop or an "if" without braces is one statement, and has to stay one.
  if (around?.type !== 'Program' && around?.type !== 'BlockStatement')
    text.appendLeft(call.node.end, `, ${line.slice(0, -1)}`);
  else text.appendLeft(behindRemark(script, statement.end), `\n${indentAt(script, statement.start)}${line}`);
  return true;
}

function copyOf({ call }: LocatedTween, script: string, timeline: string, selector: string, position: number): string {
  const given = [call.fromArg, call.varsArg].filter((node) => node !== undefined);
  const values = given.map((node) => script.slice(node.start, node.end));
  if (call.global) return `gsap.set(${[textLiteral(selector), ...values].join(', ')});`;
  return `${timeline}.${call.method}(${[textLiteral(selector), ...values, valueText(position)].join(', ')});`;
}

/**
 * Gives another element the same animations, `shift` seconds later. Those in loops and callbacks stay out, and those whose
 * time the text does not tell.
 */
export function copyTweensToSelector(
  script: string,
  source: string,
  target: string,
  shift: number,
  page?: DocumentView,
): string {
  return patchScript(script, (patch) => {
    const { text } = patch;
    const parse = withStaggers(script, patch.parse, page);
    const tweens = parse.located.filter(({ animation }) => animation.targetSelector === source);
    const place = lastTweenStatement(parse);
    const lines: string[] = [];
    for (const tween of tweens) {
      const { call, animation } = tween;
      if (call.global) insertBehind(patch, tween, copyOf(tween, script, '', target, 0));
      else if (hasExactStart(parse, tween) && standsBesideTimeline(parse, call)) {
        const position = Math.max(0, round(Number(animation.resolvedStart) + shift));
        lines.push(copyOf(tween, script, parse.timelineVar, target, position));
      }
    }
    if (place)
      for (const line of lines)
        text.appendLeft(behindRemark(script, place.end), `\n${indentAt(script, place.start)}${line}`);
    return tweens.length > 0;
  });
}
