/** One tween call as the record that editors show. */
import type { AnyNode } from 'acorn';
import { evaluateLiteralNode, keyOf, type Names } from './evaluate.ts';
import { isTweenValue, readKeyframes, readMotionPath, readValues } from './keyframes.ts';
import type { Timeline } from './locateTweens.ts';
import {
  HOLD,
  PROPERTY_GROUPS,
  RAW_PREFIX,
  TWEEN_CALLBACK_KEYS,
  TWEEN_OPTION_KEYS,
  UNRESOLVED_SELECTOR,
  type GsapAnimation,
  type GsapKeyframe,
  type InspectionTiming,
  type Point,
  type TweenCall,
} from './types.ts';

/**
 * Reads the call in a fixed order: the written entries first, then keyframes, then the timeline's
 * defaults, and the property group near the end. Each later step looks at what earlier ones left
 * on the record, so they can't be swapped freely.
 */
export function readTween(
  call: TweenCall,
  script: string,
  names: Names,
  defaults: Timeline['defaults'],
): Omit<GsapAnimation, 'id'> {
  // Marks text copied straight from the script, so that it can be told from a value that was
  // worked out.
  const source = (node: AnyNode) => RAW_PREFIX + script.slice(node.start, node.end);
  const tween: Omit<GsapAnimation, 'id'> = {
    targetSelector: call.selector,
    method: call.method,
    position: 0,
    properties: {},
  };
  // A place that can't be evaluated is kept as its source text. With no place written, position
  // stays 0 and implicitPosition tells that 0 apart from a written one; a global call gets no such
  // mark.
  if (call.positionArg) {
    const position = evaluateLiteralNode(call.positionArg, names);
    tween.position = isTweenValue(position) ? position : source(call.positionArg);
  } else if (!call.global) tween.implicitPosition = true;

  const entries = entriesOf(call.varsArg);
  for (const [name, node] of entries) {
    const value = evaluateLiteralNode(node, names);
    if (name === 'duration') {
      // An unreadable duration is flagged rather than dropped, which also keeps addDefaults from
      // filling in the timeline's.
      if (typeof value === 'number') tween.duration = value;
      else if (call.method !== 'set') tween.durationUnresolved = true;
    } else if (name === 'ease') {
      if (typeof value === 'string') tween.ease = value;
    } else if (TWEEN_OPTION_KEYS.has(name)) tween.extras = { ...tween.extras, [name]: source(node) };
    else if (!NOT_ANIMATED.has(name) && isTweenValue(value)) tween.properties[name] = value;
  }
  // Has to run before addDefaults, because a duration found in the keyframes goes before the
  // default one and keyframes decide whether a default ease applies.
  readFrames(tween, new Map(entries), names);

  const from = call.fromArg && readValues(call.fromArg, names, true);
  if (from) tween.fromProperties = from;
  if (call.global) tween.global = true;
  else addDefaults(tween, defaults);
  const timing = readInspectionTiming(new Map(entries), names);
  if (timing) tween.inspectionTiming = timing;
  const group = propertyGroupOf(tween);
  if (group !== undefined) tween.propertyGroup = group;
  if (call.selector === UNRESOLVED_SELECTOR) tween.hasUnresolvedSelector = true;
  if (call.selectorPartial) tween.hasPartialSelector = true;
  return tween;
}

/**
 * Options are stored as source text, so a string still has its quotes: the slice drops the prefix
 * and one quote at either end before comparing.
 */
export const isHold = ({ method, extras }: Pick<GsapAnimation, 'method' | 'extras'>): boolean =>
  method === 'set' && String(extras?.data).slice(RAW_PREFIX.length + 1, -1) === HOLD;

const NOT_ANIMATED = new Set([...TWEEN_CALLBACK_KEYS, 'keyframes', 'motionPath', 'easeEach']);

/**
 * Entries keep their written order and may repeat a key; a Map built from them keeps the last.
 * Spreads and keys that can't be named are left out, and anything but an object literal gives an
 * empty list.
 */
export function entriesOf(node: AnyNode): [string, AnyNode][] {
  if (node.type !== 'ObjectExpression') return [];
  return node.properties.flatMap((property): [string, AnyNode][] => {
    const key = property.type === 'Property' ? keyOf(property) : undefined;
    return property.type === 'Property' && key !== undefined ? [[key, property.value]] : [];
  });
}

function readFrames(tween: Omit<GsapAnimation, 'id'>, entries: Map<string, AnyNode>, names: Names): void {
  const written = entries.get('keyframes');
  const read = written && readKeyframes(written, names);
  if (read) {
    tween.keyframes = read.keyframes;
    // A duration written on the tween wins, even one that couldn't be read.
    if (read.duration !== undefined && !entries.has('duration')) tween.duration = read.duration;
  } else if (written) tween.hasUnresolvedKeyframes = true;

  const path = entries.get('motionPath');
  const motion = path && readMotionPath(path, names);
  if (!motion) return;
  tween.arcPath = motion.arcPath;
  // Without readable keyframes the waypoints become the frames. Otherwise their x and y are merged
  // in by index, but only if both lists are equally long; else the frames stay as they are.
  if (!tween.keyframes) {
    tween.keyframes = { format: 'percentage', keyframes: framesAlong(motion.waypoints), fromMotionPath: true };
  } else if (tween.keyframes.keyframes.length === motion.waypoints.length) {
    for (const [index, { x, y }] of motion.waypoints.entries()) {
      Object.assign(tween.keyframes.keyframes[index]!.properties, { x, y });
    }
  }
}

/**
 * Spreads the waypoints evenly by index, not by distance: four of them get 0, 33, 67 and 100. A
 * single one gets 0, as the division would be 0 by 0.
 */
function framesAlong(waypoints: Point[]): GsapKeyframe[] {
  return waypoints.map(({ x, y }, index) => ({
    percentage: waypoints.length === 1 ? 0 : Math.round((index / (waypoints.length - 1)) * 100),
    properties: { x, y },
  }));
}

function addDefaults(tween: Omit<GsapAnimation, 'id'>, defaults: Timeline['defaults']): void {
  if (tween.method !== 'set' && tween.duration === undefined && !tween.durationUnresolved) {
    if (defaults.duration !== undefined) tween.duration = defaults.duration;
    if (defaults.durationUnresolved) tween.durationUnresolved = true;
  }
  // The library lets no default ease decide how a tween runs through its keyframes.
  const isKeyframed = tween.hasUnresolvedKeyframes || (tween.keyframes && !tween.keyframes.fromMotionPath);
  if (!isKeyframed && tween.ease === undefined && defaults.ease !== undefined) tween.ease = defaults.ease;
}

function readInspectionTiming(entries: Map<string, AnyNode>, names: Names): InspectionTiming | null {
  if (!['stagger', 'repeat', 'repeatDelay', 'delay'].some((name) => entries.has(name))) return null;
  // An option that isn't written counts as 0, while one that is written but yields no finite
  // number is null.
  const numberAt = (name: string) => {
    const value = evaluateLiteralNode(entries.get(name), names);
    return entries.has(name) ? (typeof value === 'number' && Number.isFinite(value) ? value : null) : 0;
  };
  return {
    repeat: numberAt('repeat'),
    repeatDelay: numberAt('repeatDelay'),
    delay: numberAt('delay'),
    stagger: readStagger(entries.get('stagger'), names),
  };
}

/**
 * Null means a stagger that can't be told. In an object, amount wins over each: { amount: 1, each:
 * 0.2 } gives { amount: 1 }.
 */
function readStagger(node: AnyNode | undefined, names: Names): InspectionTiming['stagger'] {
  if (!node) return { each: 0 };
  const each = evaluateLiteralNode(node, names);
  if (typeof each === 'number') return { each };
  const entries = new Map(entriesOf(node));
  if (
    node.type !== 'ObjectExpression' ||
    [...entries.keys()].some((name) => !['each', 'amount', 'from', 'ease'].includes(name))
  ) {
    return null;
  }
  const [amount, interval] = [entries.get('amount'), entries.get('each')].map((value) =>
    evaluateLiteralNode(value, names),
  );
  if (typeof amount === 'number') return { amount };
  return typeof interval === 'number' ? { each: interval } : null;
}

/** The group that all of the names fall in; undefined for none, or several. */
function groupOfProperties(names: string[]): string | undefined {
  const groups = new Set(names.map(groupOfProperty));
  return groups.size === 1 ? [...groups][0] : undefined;
}

export function groupOfProperty(name: string): string {
  return Object.entries(PROPERTY_GROUPS).find(([, members]) => members.includes(name))?.[0] ?? 'other';
}

/**
 * Keyframes are consulted only if the tween has no plain properties.
 */
function propertyGroupOf({ properties, keyframes }: Omit<GsapAnimation, 'id'>): string | undefined {
  const names = Object.keys(properties);
  return groupOfProperties(
    names.length > 0 ? names : (keyframes?.keyframes.flatMap((frame) => Object.keys(frame.properties)) ?? []),
  );
}
