/** Keyframes and motion paths, in each of the forms a tween may write them. */
import type { AnyNode } from 'acorn';
import { evaluateLiteralNode, keyOf, type Names } from './evaluate.ts';
import {
  DEFAULT_TWEEN_SECONDS,
  isTweenSetting,
  RAW_PREFIX,
  type ArcPath,
  type GsapKeyframe,
  type GsapKeyframes,
  type Point,
  type TweenValue,
  type TweenValues,
} from './types.ts';
import { textLiteral } from './writtenForms.ts';

/**
 * A sign is not taken, so "-10%" is no percentage, while " 12.5 % " and ".5%" are. Nothing limits
 * the number upwards: "150%" matches too.
 */
const PERCENTAGE = /^\s*(\d+(?:\.\d+)?|\.\d+)\s*%\s*$/;

/** The number of a key such as "50%"; null for any other key. */
export function percentageOfKey(key: string): number | null {
  // Compare the answer with null and not by truth, for "0%" gives 0.
  const number = PERCENTAGE.exec(key)?.[1];
  return number === undefined ? null : Number(number);
}

/**
 * Three decimals, so a third becomes 33.333. Places reckoned from lists of different lengths then
 * agree: 1/3 and 2/6 both become the key 33.333 in the map of `readValueLists`.
 */
const round = (percentage: number) => Math.round(percentage * 1000) / 1000;

/**
 * What one of the three readers answers. `duration` comes from the list of objects alone, where
 * each step has its own seconds.
 */
export interface ReadKeyframes {
  keyframes: GsapKeyframes;
  /** Seconds that they take where the tween has no duration of its own. */
  duration?: number;
}

/**
 * Tells the form by its shape and hands it to the reader of that form. Null means that the
 * keyframes cannot be told from the text, and callers must not take it for an empty set.
 */
export function readKeyframes(node: AnyNode, names: Names): ReadKeyframes | null {
  if (node.type === 'ArrayExpression') return readObjectArray(node, names);
  if (node.type !== 'ObjectExpression') return null;

  const entries: [string, AnyNode][] = [];
  for (const property of node.properties) {
    const key = property.type === 'Property' ? keyOf(property) : undefined;
    // A spread, or a key that `keyOf` cannot tell, could hold any frame, so the whole object is
    // given up.
    if (property.type !== 'Property' || key === undefined) return null;
    entries.push([key, property.value]);
  }
  const eases = readEases(entries, names);
  // These two speak of the keyframes as a whole. Left among the rest they would count as a frame
  // or a property.
  const rest = entries.filter(([key]) => key !== 'ease' && key !== 'easeEach');
  // One percentage is enough to settle the form. `readPercentages` then refuses the object if
  // another key is none.
  if (rest.some(([key]) => PERCENTAGE.test(key))) return readPercentages(rest, eases, names);
  return rest.some(([, value]) => value.type === 'ArrayExpression') ? readValueLists(rest, eases, names) : null;
}

/** Whether writing the keyframes anew, as percentages, loses nothing of what `node` says. */
export function hasReadAllKeyframes(node: AnyNode, { format, keyframes }: GsapKeyframes): boolean {
  // A pause stays among the properties of its frame, and percentages have no word for it, so a
  // single `delay` makes the answer false.
  if (format === 'object-array') return !keyframes.some(({ properties }) => 'delay' in properties);
  const isEase = (key: string) => key === 'ease' || key === 'easeEach';
  // True for an empty object, false for a node that is no object, and false as soon as a spread
  // stands among the entries.
  const all = (record: AnyNode, isRead: (key: string, value: AnyNode) => boolean) =>
    record.type === 'ObjectExpression' &&
    record.properties.every((entry) => entry.type === 'Property' && isRead(keyOf(entry) ?? '', entry.value));
  return all(node, (key, value) => {
    // With value lists, an entry that is neither an ease nor a list was passed over by the reader,
    // so it would be lost.
    if (isEase(key) || format === 'simple-array') return isEase(key) || value.type === 'ArrayExpression';
    const frame = keyframes.find(({ percentage }) => percentage === percentageOfKey(key));
    // Frames are read leniently, so a name that is absent here was dropped on the way: a function
    // as a value, say, or a `duration` inside a frame.
    return all(value, (name) => (name === 'ease' ? frame?.ease !== undefined : name in (frame?.properties ?? {})));
  });
}

/**
 * Matches "+=10" or "*=2". The sign alone is not enough: -5 becomes "-5", lacks the equals sign
 * and counts as a plain value.
 */
export const isRelativeValue = (value: TweenValue): boolean => /^[+\-*/]=/.test(String(value));

/**
 * The keyframes to write as percentages. A step of a list moves a property during that step alone, a percentage from
 * wherever it was last named: so the keyframe before holds it. What the list does not tell, only the running film knows.
 */
export function framesAsPercentages({ format, keyframes }: GsapKeyframes): GsapKeyframe[] {
  // The other two forms already have their values at percentages, and come back as the same array,
  // not a copy.
  if (format !== 'object-array') return keyframes;
  // The last value that each property was given so far. For `[{ x: 10 }, { y: 5 }, { x: 20 }]` the
  // second frame gets `x: 10` from here, so that x rests until the third step. The first frame has
  // to hold y, for which nothing is reached yet, and so asks for it at run time.
  const reached: TweenValues = {};
  return keyframes.map((frame, at) => {
    Object.assign(reached, frame.properties);
    const properties = { ...frame.properties };
    for (const name of Object.keys(keyframes[at + 1]?.properties ?? {})) {
      // A value that the frame names itself wins, and a setting is nothing that could be held.
      if (name in properties || isTweenSetting(name)) continue;
      const value = reached[name];
      const asItIs = `${RAW_PREFIX}(_, target) => gsap.getProperty(target, ${textLiteral(name)})`;
      // A relative value must not be repeated: "+=10" written a second time would move the
      // property again instead of holding it.
      properties[name] = value === undefined || isRelativeValue(value) ? asItIs : value;
    }
    return { ...frame, properties };
  });
}

/**
 * Strict, unlike the reader of percentages: the place of each step hangs on the seconds of the
 * others, so one unreadable element makes the whole list unreadable.
 */
function readObjectArray(node: Extract<AnyNode, { type: 'ArrayExpression' }>, names: Names): ReadKeyframes | null {
  const frames: { values: TweenValues; ease?: string; duration?: number; delay?: number }[] = [];
  for (const element of node.elements) {
    // A hole in the list, as in `[, { x: 1 }]`, is a null element and ends the reading too.
    const values = element && readValues(element, names);
    if (!values) return null;
    // `delay` is left in the properties on purpose, since `hasReadAllKeyframes` looks for it
    // there.
    const { ease, duration, ...properties } = values;
    const { delay } = properties;
    if (typeof duration === 'string' || typeof delay === 'string') return null; // "random(1, 2)"
    frames.push({
      values: properties,
      ...(typeof ease === 'string' ? { ease } : {}),
      ...(duration === undefined ? {} : { duration }),
      ...(delay === undefined ? {} : { delay }),
    });
  }
  const times = percentagesOf(frames);
  if (!times) return null;
  const keyframes = frames.map(({ values, ease }, index): GsapKeyframe => {
    return { percentage: times.percentages[index]!, properties: values, ...(ease === undefined ? {} : { ease }) };
  });
  return { keyframes: { format: 'object-array', keyframes }, duration: times.total };
}

/** Each element ends at its percentage, after the pause that it may begin with. */
function percentagesOf(frames: readonly { duration?: number; delay?: number }[]) {
  // A running sum of seconds. Steps of 1 second and of 0.5 after a pause of 0.5 end at 1 and 2,
  // which gives 50 and 100 percent. The ends must be complete before the division, because `total`
  // is final only then.
  let total = 0;
  const ends = frames.map(({ duration = DEFAULT_TWEEN_SECONDS, delay = 0 }) => (total += delay + duration));
  // Without any length there is nothing to divide by, so a list whose steps all take 0 seconds has
  // no percentages.
  return total > 0 ? { percentages: ends.map((end) => round((end / total) * 100)), total } : null;
}

type Eases = Pick<GsapKeyframes, 'ease' | 'easeEach'>;

/**
 * Each key must be a percentage and each value an object, or the answer is null. What stands
 * inside a frame is taken as far as it can be read.
 */
function readPercentages(entries: [string, AnyNode][], eases: Eases, names: Names): ReadKeyframes | null {
  const keyframes: GsapKeyframe[] = [];
  for (const [key, value] of entries) {
    const percentage = PERCENTAGE.exec(key)?.[1];
    // Lenient: an entry that is no number or text is left out and the frame stays.
    // `hasReadAllKeyframes` later tells that something is missing.
    const values = value.type === 'ObjectExpression' ? readValues(value, names, true) : null;
    if (percentage === undefined || !values) return null;
    // The key alone gives the place of such a frame, so a `duration` in it is not passed on.
    const { ease, duration: _, ...properties } = values;
    keyframes.push({ percentage: Number(percentage), properties, ...(typeof ease === 'string' ? { ease } : {}) });
  }
  // The script may write its frames in any order. Frames of equal percentage keep the order in
  // which they were written, as the sort is stable.
  keyframes.sort((a, b) => a.percentage - b.percentage);
  return { keyframes: { format: 'percentage', keyframes, ...eases } };
}

/** `{ x: [0, 50, 20], opacity: [0, 1] }`: the values of each property lie evenly over the tween. */
function readValueLists(entries: [string, AnyNode][], eases: Eases, names: Names): ReadKeyframes | null {
  // Gathers the lists by place. The example above gives 0: x 0 and opacity 0; 50: x 50; 100: x 20
  // and opacity 1.
  const byPercentage = new Map<number, TweenValues>();
  for (const [property, list] of entries) {
    if (list.type !== 'ArrayExpression') continue;
    for (const [index, element] of list.elements.entries()) {
      const value = evaluateLiteralNode(element, names);
      if (value === undefined || typeof value === 'boolean') return null;
      // A single value is the end of the movement. The formula would divide 0 by 0 for it.
      const percentage = list.elements.length === 1 ? 100 : round((index / (list.elements.length - 1)) * 100);
      // The spread keeps what an earlier list has put at this percentage.
      byPercentage.set(percentage, { ...byPercentage.get(percentage), [property]: value });
    }
  }
  const keyframes = [...byPercentage].map(([percentage, properties]) => ({ percentage, properties }));
  // A map keeps the order of insertion: `x: [0, 1], y: [0, 5, 9]` fills it as 0, 100, 50.
  keyframes.sort((a, b) => a.percentage - b.percentage);
  return { keyframes: { format: 'simple-array', keyframes, ...eases } };
}

/**
 * Takes the entries before they are filtered, and leaves a key out where its ease is no text.
 */
function readEases(entries: [string, AnyNode][], names: Names): Eases {
  const eases: Eases = {};
  for (const [key, node] of entries) {
    const value = key === 'ease' || key === 'easeEach' ? evaluateLiteralNode(node, names) : undefined;
    if (typeof value === 'string') eases[key as 'ease' | 'easeEach'] = value;
  }
  return eases;
}

/** Numbers and texts of an object; null where another value stands and `lenient` does not let it pass. */
export function readValues(node: AnyNode, names: Names, lenient = false): TweenValues | null {
  if (node.type !== 'ObjectExpression') return null;
  const values: TweenValues = {};
  for (const property of node.properties) {
    const key = property.type === 'Property' ? keyOf(property) : undefined;
    const value = property.type === 'Property' ? evaluateLiteralNode(property.value, names) : undefined;
    // A key that is written twice keeps its last value, as it does in JavaScript.
    if (key !== undefined && isTweenValue(value)) values[key] = value;
    else if (!lenient) return null;
  }
  return values;
}

export function isTweenValue(value: unknown): value is TweenValue {
  return typeof value === 'number' || typeof value === 'string';
}

/**
 * A bare list of points stands for a path with curviness 1, no rotation and no control points. In
 * the object form, `path` has to be a written list; the other entries fall back to the same
 * values.
 */
export function readMotionPath(node: AnyNode, names: Names): { arcPath: ArcPath; waypoints: Point[] } | null {
  if (node.type === 'ArrayExpression') return motionPathToArc(readPoints(node, names), 1, false, false);
  if (node.type !== 'ObjectExpression') return null;
  const entry = (name: string) => {
    const found = node.properties.find((property) => property.type === 'Property' && keyOf(property) === name);
    return found?.type === 'Property' ? found.value : undefined;
  };
  const path = entry('path');
  if (path?.type !== 'ArrayExpression') return null;
  // A number or true is kept further down; whatever else is found counts as false.
  const autoRotate = evaluateLiteralNode(entry('autoRotate'), names);
  const curviness = evaluateLiteralNode(entry('curviness'), names);
  return motionPathToArc(
    readPoints(path, names),
    typeof curviness === 'number' ? curviness : 1,
    typeof autoRotate === 'number' || autoRotate === true ? autoRotate : false,
    evaluateLiteralNode(entry('type'), names) === 'cubic',
  );
}

/**
 * Elements without a numeric x and y are left out, and the others move up. Other entries beside x
 * and y do no harm.
 */
function readPoints(node: Extract<AnyNode, { type: 'ArrayExpression' }>, names: Names): Point[] {
  return node.elements.flatMap((element) => {
    const { x, y } = (element && readValues(element, names, true)) ?? {};
    return typeof x === 'number' && typeof y === 'number' ? [{ x, y }] : [];
  });
}

function motionPathToArc(
  points: Point[],
  curviness: number,
  autoRotate: boolean | number,
  cubic: boolean,
): { arcPath: ArcPath; waypoints: Point[] } | null {
  const [first, ...rest] = points;
  // A path needs a start and at least one more point.
  if (!first || rest.length === 0) return null;
  // A cubic piece takes a start and three more points. With fewer, the points are read as plain
  // waypoints, with one segment between each two neighbours.
  if (!cubic || points.length < 4) {
    const segments = rest.map(() => ({ curviness }));
    return { arcPath: { enabled: true, autoRotate, segments }, waypoints: points };
  }
  const waypoints = [first];
  const segments: ArcPath['segments'] = [];
  // After the start, points come in threes: two control points, then the waypoint they lead to.
  // Seven points give two segments and three waypoints. Points that do not fill a three are left
  // out, so there is always one waypoint more than segments.
  for (let at = 0; at + 2 < rest.length; at += 3) {
    segments.push({ curviness, cp1: rest[at]!, cp2: rest[at + 1]! });
    waypoints.push(rest[at + 2]!);
  }
  return { arcPath: { enabled: true, autoRotate, segments }, waypoints };
}
