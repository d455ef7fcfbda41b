/** Changes of single tweens: values, start, length, and tweens that come and go. */
import type { AnyNode } from 'acorn';
import { simple } from 'acorn-walk';
import { isNamed } from './evaluate.ts';
import type { GsapWriteParse, LocatedTween, TweenCall, TweenSpec, TweenValues } from './types.ts';
import {
  indentAt,
  parseForWrite,
  patchScript,
  patchTween,
  removeEntries,
  removeStatement,
  setEntries,
  setPosition,
  type ScriptPatch,
} from './scriptPatch.ts';
import { recordText, textLiteral, tweenStatementText, valueText } from './writtenForms.ts';

export interface TweenUpdate {
  properties?: TweenValues;
  fromProperties?: TweenValues;
  duration?: number;
  ease?: string;
  position?: number | string;
  extras?: TweenSpec['extras'];
  /** Properties that the tween no longer animates, and those that a "fromTo" no longer begins with. */
  removed?: string[];
  removedFrom?: string[];
}

export function updateTweenInScript(script: string, id: string, update: TweenUpdate): string {
  return patchTween(script, id, (patch, tween) => updateTween(patch, tween, update));
}

/** Writes what the update names; false where nothing of it is new, or the tween's values are not written out. */
function updateTween(patch: ScriptPatch, { call }: LocatedTween, update: TweenUpdate): boolean {
  const { properties = {}, fromProperties, duration, ease, position, removed, removedFrom, extras } = update;
  const values = {
    ...properties,
    ...extras,
    ...(duration === undefined ? {} : { duration }),
    ...(ease === undefined ? {} : { ease }),
  };
  const results = [
    setEntries(patch, call.varsArg, values),
    call.fromArg !== undefined && fromProperties !== undefined && setEntries(patch, call.fromArg, fromProperties),
    position !== undefined && setPosition(patch, call, position),
    removed !== undefined && removeEntries(patch, call.varsArg, (key) => removed.includes(key)),
    call.fromArg !== undefined &&
      removedFrom !== undefined &&
      removeEntries(patch, call.fromArg, (key) => removedFrom.includes(key)),
  ];
  return results.includes(true);
}

/** The id is empty where the script has no timeline to put the tween on. */
export function insertTween(script: string, spec: TweenSpec, setAtOnce = false): { script: string; id: string } {
  const patched = patchScript(script, (patch) => {
    const statement = tweenStatementText(patch.parse.timelineVar, spec, setAtOnce);
    const before = spec.method === 'set' && spec.global ? creationStatement(patch.parse) : null;
    return before ? insertBefore(patch, before, statement) : insertAfterTweens(patch, statement);
  });
  return { script: patched, id: patched === script ? '' : newId(script, patched) };
}

/** A new tween in a form of its own. */
export function insertTweenStatement(
  script: string,
  write: (timeline: string) => string,
): { script: string; id: string } {
  const patched = patchScript(script, (patch) => insertAfterTweens(patch, write(patch.parse.timelineVar)));
  return { script: patched, id: patched === script ? '' : newId(script, patched) };
}

/** Puts a statement behind the last one that has to do with tweens, in the block that made the timeline. */
function insertAfterTweens({ parse, text, script }: ScriptPatch, statement: string): boolean {
  const place = lastTweenStatement(parse) ?? creationStatement(parse);
  if (!place) return false;
  text.appendLeft(behindRemark(script, place.end), `\n${indentAt(script, place.start)}${statement}`);
  return true;
}

/** A comment at the end of a line stays with that line's statement. */
export const behindRemark = (script: string, end: number): number =>
  end + (/^[ \t]*\/\/.*/.exec(script.slice(end))?.[0].length ?? 0);

/** What an element is before its first tween, as a `set` right behind the timeline's creation. */
export function insertBaseSet(script: string, selector: string, position: number, values: TweenValues): string {
  return patchScript(script, (patch) => {
    const statement = `${patch.parse.timelineVar}.set(${textLiteral(selector)}, ${recordText(values)}, ${valueText(position)});`;
    const creation = creationStatement(patch.parse);
    if (creation)
      patch.text.appendLeft(behindRemark(script, creation.end), `\n${indentAt(script, creation.start)}${statement}`);
    else {
      const first = patch.parse.located[0];
      if (first) return insertBefore(patch, statementOf(first.call.ancestors), statement);
      patch.text.append(`\n${statement}`);
    }
    return true;
  });
}

function insertBefore({ text, script }: ScriptPatch, place: { start: number }, statement: string): boolean {
  text.appendRight(place.start, `${statement}\n${indentAt(script, place.start)}`);
  return true;
}

export function removeTweenFromScript(script: string, id: string): string {
  return patchTween(script, id, (patch, { call }) => removeCall(patch, call));
}

export function removeCall(patch: ScriptPatch, { node, ancestors, global }: TweenCall): boolean {
  if (node.callee.type !== 'MemberExpression') return false;
  const [around, parent] = ancestors.slice(-3, -1);
  const { object } = node.callee;
  // Others in the chain stay, and so does the timeline's creation that a chain may begin with.
  if (parent?.type !== 'ExpressionStatement' || object.type === 'CallExpression') {
    if (global) return false;
    patch.text.remove(object.end, node.end);
  } else if (around?.type === 'Program' || around?.type === 'BlockStatement') removeStatement(patch, parent);
  // The body of a loop or an "if" without braces: the next statement would take its place.
  else patch.text.overwrite(parent.start, parent.end, '{}');
  return true;
}

/**
 * Removes the tweens whose targets are exactly these. What begins after them keeps its time; where nobody can say what that is,
 * they stay, though they move nothing any more.
 */
export function removeTweensOf(script: string, selectors: ReadonlySet<string>): string {
  const isGone = ({ animation }: LocatedTween) => selectors.has(animation.targetSelector);
  const followersIn = (located: readonly LocatedTween[]) => {
    const first = located.findIndex((tween) => isGone(tween) && !tween.call.global);
    return first === -1 ? [] : located.slice(first).filter((tween) => isRelative(tween) && !isGone(tween));
  };
  const pinned = patchScript(script, (patch) => {
    const followers = followersIn(patch.parse.located);
    // A label may itself stand where a tween ends.
    const isKnown = (tween: LocatedTween) =>
      hasExactStart(patch.parse, tween) && /^(?:[<>]|[+-]=|$)/.test(implicitOr(tween.animation.position));
    if (followers.length === 0 || !followers.every(isKnown)) return false;
    for (const { call, animation } of followers) setPosition(patch, call, animation.resolvedStart!);
    return true;
  });
  const located = parseForWrite(pinned)?.located ?? [];
  const lastFollower = located.lastIndexOf(followersIn(located).at(-1)!);
  const gone = located.filter((tween, at) => isGone(tween) && (tween.call.global || at > lastFollower));
  // From the last to the first, so that the ids of those still to go hold.
  return gone.reduceRight((text, { id }) => removeTweenFromScript(text, id), pinned);
}

const implicitOr = (position: number | string) => (typeof position === 'string' ? position : '');

/** Whether a later tween begins where this one ends. */
export function hasFollowers(located: readonly LocatedTween[], tween: LocatedTween): boolean {
  if (tween.call.global) return false;
  return located.slice(located.indexOf(tween) + 1).some(isRelative);
}

/** Whether its place on the timeline is written as anything but seconds. */
export function isRelative({ animation }: LocatedTween): boolean {
  return typeof animation.position === 'string' || animation.implicitPosition === true;
}

/**
 * Whether `resolvedStart` may be written in the place of its position. What counts from earlier tweens is only a guess
 * after one that staggers, is made in a loop or a branch, or after something else was put on the timeline.
 */
export function hasExactStart(parse: GsapWriteParse, tween: LocatedTween): boolean {
  if (tween.animation.resolvedStart === undefined) return false;
  if (!isRelative(tween)) return true;
  const { located } = parse;
  const isTimed = (other: LocatedTween) =>
    standsBesideTimeline(parse, other.call) && other.animation.extras?.stagger === undefined;
  let holdsMore = false;
  simple(parse.ast, {
    CallExpression({ callee }) {
      if (callee.type !== 'MemberExpression' || callee.property.start > tween.call.node.end) return;
      const isOnChain = callee.object.type === 'CallExpression' || isNamed(callee.object, parse.timelineVar);
      holdsMore ||= isOnChain && ['add', 'call', 'addPause'].some((name) => isNamed(callee.property, name));
    },
  });
  // A helper's tweens may be written further down than it is called.
  const counts = (other: LocatedTween, at: number) =>
    at < located.indexOf(tween) ||
    other.call.ancestors.some((node) => node.type === 'FunctionDeclaration' && !tween.call.ancestors.includes(node));
  return !holdsMore && located.filter(counts).every((other) => other.call.global || isTimed(other));
}

/** The statements among which the timeline is made. */
export function timelineBlock({ ast, timelineDeclaration }: GsapWriteParse): readonly AnyNode[] {
  return (timelineDeclaration && blockAround(ast, timelineDeclaration.start, timelineDeclaration.end)) ?? ast.body;
}

/** Whether the call is made exactly once, by one of those statements: in no loop, callback or branch. */
export function standsBesideTimeline(parse: GsapWriteParse, { ancestors }: TweenCall): boolean {
  const block = timelineBlock(parse);
  const at = ancestors.findIndex((node) => block.includes(node));
  return (
    at !== -1 &&
    ancestors.slice(at).every(({ type }) => /^(?:ExpressionStatement|Assignment|Call|Member|Variable)/.test(type))
  );
}

export function creationStatement({ ast, timelineDeclaration }: GsapWriteParse): AnyNode | null {
  if (!timelineDeclaration) return null;
  return innermostStatement(ast, timelineDeclaration);
}

/** The statement, in whichever block, that stands directly around a span. */
function innermostStatement(root: AnyNode, { start, end }: { start: number; end: number }): AnyNode | null {
  const block = blockAround(root, start, end);
  return block?.find((statement) => statement.start <= start && statement.end >= end) ?? null;
}

function blockAround(node: AnyNode, start: number, end: number): readonly AnyNode[] | null {
  let found: readonly AnyNode[] | null = null;
  const visit = (value: unknown): void => {
    if (Array.isArray(value)) return value.forEach(visit);
    if (!isNode(value) || value.start > start || value.end < end) return;
    if (value.type === 'Program' || value.type === 'BlockStatement') found = value.body;
    Object.values(value).forEach(visit);
  };
  visit(node);
  return found;
}

function isNode(value: unknown): value is AnyNode {
  return typeof value === 'object' && value !== null && 'type' in value && 'start' in value && 'end' in value;
}

/** The statement behind which a new tween goes. */
export function lastTweenStatement(parse: GsapWriteParse): AnyNode | null {
  const beside = new Set(timelineBlock(parse));
  const tweens = parse.located.filter(({ call }) => !call.global);
  // A tween in a loop or a callback is left through the statement that holds it beside the timeline's creation.
  const places = tweens.map(
    ({ call }) => call.ancestors.find((node) => beside.has(node)) ?? statementOf(call.ancestors),
  );
  // A helper may be declared before the timeline, and its tweens come when it is called.
  const helpers = new Set(
    places.flatMap((place) => (place.type === 'FunctionDeclaration' && place.id ? [place.id.name] : [])),
  );
  const creation = creationStatement(parse);
  if (creation && places.length > 0) places.push(creation);
  // A label has to be there before a tween can begin at it.
  const isLabel = (node: AnyNode) =>
    node.type === 'ExpressionStatement' &&
    node.expression.type === 'CallExpression' &&
    node.expression.callee.type === 'MemberExpression' &&
    isNamed(node.expression.callee.property, 'addLabel');
  if (creation) places.push(...[...beside].filter(isLabel));
  for (const node of helpers.size > 0 ? beside : []) {
    simple(node, { Identifier: ({ name }) => helpers.has(name) && places.push(node) });
  }
  return places.reduce<AnyNode | null>((latest, place) => (latest && latest.end >= place.end ? latest : place), null);
}

function statementOf(ancestors: readonly AnyNode[]): AnyNode {
  return ancestors.findLast((node) => /Statement$|Declaration$/.test(node.type)) ?? ancestors[0]!;
}

function newId(before: string, after: string): string {
  // Ids tell a place, so those behind the new tween have changed as well: it is the first that reads otherwise.
  const textOf = (script: string, { call }: LocatedTween) => script.slice(call.node.start, call.node.end);
  const old = parseForWrite(before)?.located.map((tween) => textOf(before, tween)) ?? [];
  return parseForWrite(after)?.located.find((tween, at) => textOf(after, tween) !== old[at])?.id ?? '';
}
