/** One tween written as several: by group of properties, or by element where a loop made them. */
import type { AnyNode, CallExpression } from 'acorn';
import { keyOf } from './evaluate.ts';
import { framesAsPercentages, hasReadAllKeyframes, isRelativeValue } from './keyframes.ts';
import { entriesOf, groupOfProperty } from './readTween.ts';
import { findEntry, findTween, indentAt, parseForWrite, patchTween } from './scriptPatch.ts';
import {
  DEFAULT_TWEEN_SECONDS,
  FOLLOWS,
  RAW_PREFIX,
  TWEEN_CALLBACK_KEYS,
  isTweenSetting,
  type GsapKeyframe,
  type LocatedTween,
} from './types.ts';
import {
  hasExactStart,
  hasFollowers,
  insertTweenStatement,
  removeTweenFromScript,
  standsBesideTimeline,
} from './writeTweens.ts';
import { keyframesText, textLiteral, valueText } from './writtenForms.ts';

/** Seconds that a tween out of a loop lasts when its own length cannot be told. */
const UNROLLED_SECONDS = 8;

export function splitTweenByPropertyGroup(script: string, id: string): { script: string; ids: string[] } {
  const unchanged = { script, ids: [id] };
  const parse = parseForWrite(script);
  const tween = parse && findTween(parse, id);
  if (!tween || tween.animation.hasUnresolvedKeyframes) return unchanged;
  const { call, animation } = tween;
  const written = findEntry(call.varsArg, 'keyframes')?.value;
  if (written && animation.keyframes && !hasReadAllKeyframes(written, animation.keyframes)) return unchanged;
  const groups = groupsOf(tween);
  // A label keeps its meaning further down; a place that counts from other tweens does not.
  const isLabel = typeof animation.position === 'string' && /^[a-z]/i.test(animation.position);
  const place = isLabel ? animation.position : animation.resolvedStart;
  if (groups.length < 2 || !(call.global || standsBesideTimeline(parse, call))) return unchanged;

  const source = ({ start, end }: AnyNode) => script.slice(start, end);
  // Where its second cannot be told, the other parts hang on the first and begin with it, after its delay.
  const hangsOn = place === undefined || !(isLabel || hasExactStart(parse, tween));
  const records = groups.map((names, at) => recordsOf(tween, names, at === 0, hangsOn, source));
  const write = (record: string) =>
    call.global
      ? `gsap.set(${source(call.node.arguments[0]!)}, ${record});`
      : `${parse.timelineVar}.${call.method}(${source(call.node.arguments[0]!)}, ${record}, ${valueText(place ?? 0)});`;
  // Where later tweens count their time from this one, its first part keeps its place.
  const stays = call.global || hangsOn || hasFollowers(parse.located, tween);
  let result = stays
    ? patchTween(script, id, ({ text }) => {
        text.overwrite((call.fromArg ?? call.varsArg).start, call.varsArg.end, records[0]!);
        for (const record of hangsOn ? records.slice(1) : []) {
          text.appendLeft(call.node.end, `.${call.method}(${source(call.node.arguments[0]!)}, ${record}, "<")`);
        }
        const statement = call.ancestors.at(-2)!;
        for (const record of call.global ? records.slice(1) : []) {
          text.appendLeft(statement.end, `\n${indentAt(script, statement.start)}${write(record)}`);
        }
        return true;
      })
    : script;
  for (const record of call.global || hangsOn ? [] : records.slice(stays ? 1 : 0)) {
    result = insertTweenStatement(result, () => write(record)).script;
  }
  if (!stays) result = removeTweenFromScript(result, id);
  const located = parseForWrite(result)?.located ?? [];
  return { script: result, ids: located.filter((one) => one.call.selector === call.selector).map((one) => one.id) };
}

function groupsOf({ call, animation }: LocatedTween): Set<string>[] {
  const written = entriesOf(call.varsArg).map(([name]) => name);
  const framed = animation.keyframes?.keyframes.flatMap(({ properties }) => Object.keys(properties)) ?? [];
  const groups = new Map<string, Set<string>>();
  for (const name of [...written, ...framed]) {
    if (
      isTweenSetting(name) ||
      TWEEN_CALLBACK_KEYS.has(name) ||
      ['keyframes', 'transformOrigin', FOLLOWS].includes(name)
    )
      continue;
    const group = name === 'motionPath' ? 'position' : groupOfProperty(name);
    groups.set(group, (groups.get(group) ?? new Set<string>()).add(name));
  }
  // The point that an element turns and grows around belongs to each motion that needs it.
  const turning = [groups.get('scale'), groups.get('rotation')].filter((names) => names !== undefined);
  for (const names of turning.length > 0 ? turning : [...groups.values()].slice(0, 1)) names.add('transformOrigin');
  return [...groups.values()];
}

/** The tween's object arguments with only these properties, as they are written. Its callbacks go with the first part. */
function recordsOf(
  { call, animation }: LocatedTween,
  names: ReadonlySet<string>,
  isFirst: boolean,
  hangsOn: boolean,
  source: (node: AnyNode) => string,
): string {
  const only = (record: AnyNode, isKept: (key: string) => boolean): string => {
    const entries = (record.type === 'ObjectExpression' ? record.properties : []).flatMap((entry) => {
      if (entry.type !== 'Property') return [source(entry)];
      const key = keyOf(entry) ?? '';
      if (key === 'startAt') return [`startAt: ${only(entry.value, (name) => names.has(name))}`];
      if (key === 'keyframes') return keyframesOf(entry.value);
      return names.has(key) || isKept(key) ? [source(entry)] : [];
    });
    return `{ ${entries.join(', ')} }`;
  };
  const keyframesOf = (written: AnyNode) => {
    const { format, easeEach, ease } = animation.keyframes ?? {};
    const keyframes = animation.keyframes ? framesAsPercentages(animation.keyframes) : [];
    const frames = keyframes.flatMap((frame) => {
      const values = Object.entries(frame.properties).filter(
        ([name]) => names.has(name) && !(animation.arcPath && /^[xy]$/.test(name)),
      );
      return values.length > 0 ? [{ ...frame, properties: Object.fromEntries(values) }] : [];
    });
    if (frames.length === 0) return [];
    const text = keyframesText(heldToTheEnd(frames), format === 'object-array' ? 'none' : easeEach);
    const withEase = ease === undefined ? text : text.replace(/ }$/, () => `, ease: ${textLiteral(ease)} }`);
    const lacksLength = written.type === 'ArrayExpression' && !findEntry(call.varsArg, 'duration');
    return [
      `keyframes: ${withEase}`,
      ...(lacksLength ? [`duration: ${animation.duration ?? DEFAULT_TWEEN_SECONDS}`] : []),
    ];
  };
  const vars = only(call.varsArg, (key) =>
    TWEEN_CALLBACK_KEYS.has(key) || (hangsOn && key === 'delay') ? isFirst : isTweenSetting(key),
  );
  return call.fromArg ? `${only(call.fromArg, () => false)}, ${vars}` : vars;
}

/** The first seek into keyframes that end before their tween does shows the wrong moment of them. */
function heldToTheEnd(frames: GsapKeyframe[]): GsapKeyframe[] {
  const { percentage, properties } = frames.at(-1)!;
  if (percentage === 100) return frames;
  const held = Object.entries(properties).map(([name, value]) => [name, isRelativeValue(value) ? '+=0' : value]);
  return [...frames, { percentage: 100, properties: Object.fromEntries(held) as GsapKeyframe['properties'] }];
}

export interface UnrolledElement {
  selector: string;
  keyframes: GsapKeyframe[];
  easeEach?: string;
}

/**
 * Replaces a tween that a loop makes, or that moves many elements, by one for each element. A loop that does other things
 * as well is left as it is.
 */
export function unrollDynamicTweens(script: string, id: string, elements: readonly UnrolledElement[]): string {
  if (elements.length === 0) return script;
  // Any one of a loop's tweens stands for all of them.
  return patchTween(script, id.replace(/~\d+$/, ''), ({ text, parse }, { call, animation }) => {
    const duration = animation.duration ?? UNROLLED_SECONDS;
    // A place that is worked out from the loop's own names means nothing once the loop is gone.
    if (String(animation.position).startsWith(RAW_PREFIX) && call.ancestors.some(isLoop)) return false;
    const statements = elements.map(({ selector, keyframes, easeEach }) => {
      const frames = keyframesText(
        keyframes.toSorted((a, b) => a.percentage - b.percentage),
        easeEach,
      );
      const vars = `{ keyframes: ${frames}, duration: ${duration}, ease: ${valueText(animation.ease ?? 'none')} }`;
      return `${parse.timelineVar}.to(${textLiteral(selector)}, ${vars}, ${valueText(animation.position)});`;
    });
    const loop = call.ancestors.find(isLoop);
    const place = loop ?? call.ancestors.findLast(({ type }) => type === 'ExpressionStatement');
    const isAlone = place?.type === 'ExpressionStatement' && place.expression === call.node && !isChained(call.node);
    if (!place || !(loop ? holdsOnly(loop, call.node) && !isChained(call.node) : isAlone)) return false;
    text.overwrite(place.start, place.end, statements.join('\n  '));
    return true;
  });
}

const isChained = ({ callee }: CallExpression) =>
  callee.type === 'MemberExpression' && callee.object.type === 'CallExpression';

function isLoop(node: AnyNode): boolean {
  if (/^For|While/.test(node.type)) return true;
  if (node.type !== 'ExpressionStatement' || node.expression.type !== 'CallExpression') return false;
  const { callee } = node.expression;
  return (
    callee.type === 'MemberExpression' && callee.property.type === 'Identifier' && callee.property.name === 'forEach'
  );
}

/** Whether a loop's body is just the statement of that call. */
function holdsOnly(loop: AnyNode, call: AnyNode): boolean {
  let body: AnyNode | undefined;
  if ('body' in loop && !Array.isArray(loop.body)) body = loop.body as AnyNode;
  else if (loop.type === 'ExpressionStatement' && loop.expression.type === 'CallExpression') {
    const callback = loop.expression.arguments[0];
    if (callback?.type === 'ArrowFunctionExpression' || callback?.type === 'FunctionExpression') body = callback.body;
  }
  if (body?.type === 'BlockStatement') body = body.body.length === 1 ? body.body[0] : undefined;
  return (body?.type === 'ExpressionStatement' ? body.expression : body) === call;
}
