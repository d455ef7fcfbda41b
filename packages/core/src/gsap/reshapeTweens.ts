/** One tween written as several: by group of properties, or by element where a loop made them. */
import type { AnyNode } from 'acorn';
import { groupOfProperty } from './readTween.ts';
import { findTween, parseForWrite, patchTween } from './scriptPatch.ts';
import { DEFAULT_TWEEN_SECONDS, type GsapAnimation, type GsapKeyframe, type TweenValues } from './types.ts';
import { insertKeyframedTween } from './writeKeyframes.ts';
import { insertTween, removeTweenFromScript } from './writeTweens.ts';
import { keyframesText, textLiteral, valueText } from './writtenForms.ts';

/** Seconds that a tween out of a loop lasts when its own length cannot be told. */
const UNROLLED_SECONDS = 8;

export function splitTweenByPropertyGroup(script: string, id: string): { script: string; ids: string[] } {
  const unchanged = { script, ids: [id] };
  const parse = parseForWrite(script);
  const animation = parse && findTween(parse, id)?.animation;
  if (!animation || animation.hasUnresolvedKeyframes) return unchanged;

  const names = new Set([
    ...Object.keys(animation.properties),
    ...(animation.keyframes?.keyframes.flatMap(({ properties }) => Object.keys(properties)) ?? []),
  ]);
  const groups = new Map<string, string[]>();
  for (const name of names) groups.set(groupOfProperty(name), [...(groups.get(groupOfProperty(name)) ?? []), name]);
  // The point that an element turns and grows around belongs to each motion that needs it.
  if (names.has('transformOrigin')) {
    groups.delete('other');
    for (const [group, members] of groups)
      if (group === 'scale' || group === 'rotation') members.push('transformOrigin');
  }
  if (groups.size < 2) return unchanged;

  let result = removeTweenFromScript(script, id);
  for (const members of groups.values()) result = writeSubset(result, animation, new Set(members)) ?? result;
  const located = parseForWrite(result)?.located ?? [];
  const ids = located
    .filter(({ animation: one }) => one.targetSelector === animation.targetSelector)
    .map((one) => one.id);
  return { script: result, ids };
}

function writeSubset(script: string, animation: GsapAnimation, names: ReadonlySet<string>): string | null {
  const only = (values: TweenValues = {}) =>
    Object.fromEntries(Object.entries(values).filter(([name]) => names.has(name)));
  const { keyframes, position, targetSelector, duration, ease, fromProperties, method, extras } = animation;
  const timing = { targetSelector, position: animation.implicitPosition ? (animation.resolvedStart ?? 0) : position };

  if (keyframes) {
    const frames = keyframes.keyframes
      .map((frame) => ({ ...frame, properties: only(frame.properties) }))
      .filter((frame) => Object.keys(frame.properties).length > 0);
    if (frames.length === 0) return null;
    const eases = { ease: keyframes.ease ?? ease, easeEach: keyframes.easeEach };
    const inserted = insertKeyframedTween(script, {
      ...timing,
      keyframes: frames,
      duration: duration ?? DEFAULT_TWEEN_SECONDS,
      ...(eases.ease === undefined ? {} : { ease: eases.ease }),
      ...(eases.easeEach === undefined ? {} : { easeEach: eases.easeEach }),
    });
    return inserted.id === '' ? null : inserted.script;
  }
  const properties = only(animation.properties);
  if (Object.keys(properties).length === 0) return null;
  const inserted = insertTween(script, {
    ...timing,
    method,
    properties,
    ...(fromProperties ? { fromProperties: only(fromProperties) } : {}),
    ...(duration === undefined ? {} : { duration }),
    ...(ease === undefined ? {} : { ease }),
    ...(extras ? { extras } : {}),
    ...(animation.global ? { global: true } : {}),
  });
  return inserted.id === '' ? null : inserted.script;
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
  return patchTween(script, id, ({ text, parse }, { call, animation }) => {
    const duration = animation.duration ?? UNROLLED_SECONDS;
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
    if (!place || (loop && !holdsOnly(loop, call.node))) return false;
    text.overwrite(place.start, place.end, statements.join('\n  '));
    return true;
  });
}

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
