/**
 * A script draws into an element and moves what lies in it. When the element gets a twin, the statements that have to do
 * with it are written once more for the twin, in a block of their own behind all others.
 */
import type { AnyNode } from 'acorn';
import { full } from 'acorn-walk';
import MagicString from 'magic-string';
import { idSelector, idSelectorPattern } from '../contract/idSelector.ts';
import { indentAt, patchScript, removeStatement, setTarget, type ScriptPatch } from './scriptPatch.ts';
import { type LocatedTween } from './types.ts';
import { isRelative, lastTweenStatement, standsBesideTimeline, timelineBlock } from './writeTweens.ts';
import { textLiteral, valueText } from './writtenForms.ts';

export interface Twin {
  originalId: string;
  newId: string;
  /** The ids inside the element, and what they are called in the twin. */
  innerIds: ReadonlyMap<string, string>;
  /** Where the elements that a selector finds in the written page lie. */
  placeOf: (selector: string) => 'itself' | 'inside' | 'elsewhere' | 'nowhere';
}

export interface Repeated {
  script: string;
  /** Selectors whose tweens the twin has been given. */
  carried: string[];
  /** The statements that draw, as they are written. */
  drawing: string;
}

/** The element's own tweens are not repeated. `drawnBefore` is what earlier scripts of the page draw. */
export function repeatForTwin(script: string, twin: Twin, drawnBefore = ''): Repeated {
  const carried: string[] = [];
  let drawing = '';
  const repeated = patchScript(script, (patch) => {
    const { parse, text } = patch;
    const block = timelineBlock(parse);
    const plain = parse.located.filter(({ call }) => standsBesideTimeline(parse, call));
    const others = plain.filter(({ animation }) => animation.targetSelector !== idSelector(twin.originalId));
    const { start = -1, end = -1 } = parse.timelineDeclaration ?? {};
    const statements = block.filter(
      (node) => !holds(node, { start, end }) && !plain.some(({ call }) => holds(node, call.node)),
    );
    const copy = renamedCopy(patch, twin);
    const slice = sliceOf(statements, others, copy.touches, parse.timelineVar);
    const drawers = statements.filter((node) => slice.has(node));
    drawing = drawers.map((node) => script.slice(node.start, node.end)).join('\n');

    const lines = drawers.map((node) => ({ at: node.start, text: copy.textOf(node) }));
    for (const tween of others) {
      const target = targetInTwin(tween, twin, drawnBefore + drawing);
      const place = placeText(tween, script);
      if ((!target && !slice.has(tween)) || place === null) continue;
      const { call } = tween;
      const given = [call.fromArg, call.varsArg].flatMap((node) => (node ? [copy.textOf(node)] : []));
      const aim = target ? textLiteral(target.twin) : copy.textOf(call.node.arguments[0]!);
      const callee = `${call.global ? 'gsap' : parse.timelineVar}.${call.method}`;
      lines.push({ at: call.varsArg.start, text: `${callee}(${[aim, ...given, ...place].join(', ')});` });
      if (target?.original) setTarget(patch, call, target.original);
      carried.push(call.selector);
    }
    if (carried.length === 0 && drawers.every(onlyLooksUp)) return false;

    const last = [
      lastTweenStatement(parse),
      ...drawers,
      ...others.map(({ call }) => block.find((node) => holds(node, call.node))),
    ]
      .filter((node) => node !== null && node !== undefined)
      .reduce((latest, node) => (node.end > latest.end ? node : latest));
    const written = lines.toSorted((a, b) => a.at - b.at).map((line) => line.text);
    text.appendLeft(last.end, inOwnScope(written, drawing, indentAt(script, last.start)));
    return true;
  });
  return { script: repeated, carried, drawing };
}

type Span = { start: number; end: number };
const holds = (outer: Span, inner: Span) => outer.start <= inner.start && outer.end >= inner.end;

function inOwnScope(lines: string[], drawing: string, indent: string): string {
  if (drawing === '') return lines.map((line) => `\n${indent}${line}`).join('');
  const body = lines
    .map((line) => `\n${indent}  ${line.replaceAll('\n', line.includes('`') ? '\n' : '\n  ')}`)
    .join('');
  // A block does not hold a "var" in.
  return /\bvar\b/.test(drawing) ? `\n${indent};(() => {${body}\n${indent}})();` : `\n${indent}{${body}\n${indent}}`;
}

/** The last argument of a tween's copy; null where its place cannot be told. */
function placeText({ call, animation }: LocatedTween, script: string): string[] | null {
  if (call.global) return [];
  if (animation.resolvedStart !== undefined) return [valueText(animation.resolvedStart)];
  return call.positionArg && call.positionArg.type !== 'Literal'
    ? [script.slice(call.positionArg.start, call.positionArg.end)]
    : null;
}

function renameIn(text: string, { originalId, newId, innerIds }: Twin): string {
  return [[originalId, newId] as const, ...innerIds].reduce(
    (renamed, [id, other]) => renamed.replace(idSelectorPattern(id, 'g'), () => idSelector(other)),
    text,
  );
}

/** What a tween with a written selector aims at in the twin, and in the original where that has to be narrowed. */
function targetInTwin({ call, animation }: LocatedTween, twin: Twin, drawing: string) {
  const { selector } = call;
  if (call.node.arguments[0]!.type !== 'Literal') return null;
  const parts = selector.includes('(') ? [selector] : selector.split(',').map((part) => part.trim());
  const named = parts.filter((part) => renameIn(part, twin) !== part);
  if (named.length > 0) return { twin: named.map((part) => renameIn(part, twin)).join(', '), original: undefined };

  // What is written in the page is found in both by the one tween, but a stagger would count on from one into the other.
  const place = twin.placeOf(selector);
  const word = /[\w-]+(?=[^\w-]*$)/.exec(selector)?.[0];
  const isDrawn = place === 'nowhere' && word !== undefined && drawing.includes(word.replace(/\d+$/, ''));
  if (!isDrawn && !(place === 'inside' && animation.extras?.stagger !== undefined)) return null;
  const around = idSelector(twin.newId);
  return {
    // A longer selector may begin outside of the twin.
    twin: parts.map((part) => `${around} ${/^[.\w-]+$/.test(part) ? part : `:is(${part})`}`).join(', '),
    original: parts.map((part) => `${part}:not(${around} *)`).join(', '),
  };
}

/** The script as it would be written for the twin. */
function renamedCopy(patch: ScriptPatch, twin: Twin) {
  const { parse, script } = patch;
  const text = new MagicString(script);
  const ids = new Map([[twin.originalId, twin.newId], ...twin.innerIds]);
  const changed: Span[] = [];
  const write = (node: Span, written: string) => {
    if (written === script.slice(node.start, node.end)) return;
    text.overwrite(node.start, node.end, written);
    changed.push(node);
  };
  full(parse.ast, (node) => {
    if (node.type === 'TemplateElement' || (node.type === 'Literal' && typeof node.value === 'string')) {
      write(node, renameIn(script.slice(node.start, node.end), twin));
    }
    if (node.type === 'ArrayExpression') {
      const texts = node.elements.map((one) => (one?.type === 'Literal' && typeof one.value === 'string' ? one : null));
      const own = texts.filter((one) => one && changed.includes(one));
      // Once more from where it comes, and what else the list moves would never arrive.
      const isOthers = (one: (typeof texts)[number]) =>
        one && !own.includes(one) && twin.placeOf(String(one.value)) === 'elsewhere';
      if (own.length > 0 && !texts.includes(null) && texts.some(isOthers)) {
        const left = texts.filter((one) => !isOthers(one)).map((one) => text.slice(one!.start, one!.end));
        write(node, `[${left.join(', ')}]`);
      }
    }
    if (node.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return;
    const method = node.callee.property.type === 'Identifier' ? node.callee.property.name : '';
    const [given] = node.arguments;
    if (given?.type !== 'Literal' || typeof given.value !== 'string' || changed.includes(given)) return;
    if (method === 'getElementById' && ids.has(given.value)) write(given, textLiteral(ids.get(given.value)!));
    const isFromPage = node.callee.object.type === 'Identifier' && node.callee.object.name === 'document';
    const place = method === 'querySelector' && isFromPage ? twin.placeOf(given.value) : 'elsewhere';
    if (place === 'itself') write(given, textLiteral(idSelector(twin.newId)));
    if (place === 'inside') write(given, textLiteral(`${idSelector(twin.newId)} :is(${given.value})`));
  });
  // In a loop these would begin where the timeline ends by then: the twin's marks stand at rest instead.
  for (const tween of parse.located) {
    const { node, ancestors } = tween.call;
    const isComputed = tween.call.positionArg !== undefined && tween.call.positionArg.type !== 'Literal';
    if (standsBesideTimeline(parse, tween.call) || !isRelative(tween) || isComputed) continue;
    const [around, parent] = ancestors.slice(-3, -1);
    if (around?.type === 'BlockStatement' && parent?.type === 'ExpressionStatement')
      removeStatement({ ...patch, text }, parent);
    else if (node.callee.type === 'MemberExpression') text.remove(node.callee.object.end, node.end);
  }
  return {
    touches: (span: Span) => changed.some((node) => holds(span, node)),
    textOf: ({ start, end }: Span) => text.slice(start, end),
  };
}

/** All that names the element, uses a name that comes of it, or declares what such a statement changes. */
function sliceOf(
  statements: readonly AnyNode[],
  tweens: LocatedTween[],
  touches: (span: Span) => boolean,
  timeline: string,
) {
  const units = [
    ...statements.map((node) => ({ key: node as AnyNode | LocatedTween, nodes: [node], declared: declaredBy(node) })),
    ...tweens.map((tween) => ({ key: tween, nodes: tween.call.node.arguments as AnyNode[], declared: [] })),
  ].map((unit) => ({ ...unit, ...namesIn(unit.nodes, 'call' in unit.key) }));
  const own = new Set(units.flatMap(({ declared }) => declared));
  own.delete(timeline);

  const slice = new Set<AnyNode | LocatedTween>();
  const tainted = new Set<string>();
  for (let size = -1; size !== slice.size;) {
    size = slice.size;
    for (const { key, nodes, declared, used, written } of units) {
      if (slice.has(key) || !(nodes.some(touches) || [...declared, ...used].some((name) => tainted.has(name))))
        continue;
      slice.add(key);
      for (const name of [...declared, ...written]) if (own.has(name)) tainted.add(name);
    }
  }
  return slice;
}

function declaredBy(node: AnyNode): string[] {
  if (node.type === 'FunctionDeclaration' || node.type === 'ClassDeclaration') return node.id ? [node.id.name] : [];
  const names: string[] = [];
  for (const { id } of node.type === 'VariableDeclaration' ? node.declarations : []) {
    full(id, (part) => part.type === 'Identifier' && names.push(part.name));
  }
  return names;
}

/** `areArguments`: of a tween, which changes its first. */
function namesIn(nodes: AnyNode[], areArguments: boolean) {
  const used = new Set<string>();
  const written = new Set<string>();
  const write = (node: AnyNode | undefined) => {
    if (node?.type === 'MemberExpression') write(node.object);
    else if (node?.type === 'Identifier') written.add(node.name);
  };
  if (areArguments) write(nodes[0]);
  for (const root of nodes) {
    full(root, (node) => {
      if (node.type === 'Identifier') used.add(node.name);
      else if (node.type === 'AssignmentExpression') write(node.left);
      else if (node.type === 'UpdateExpression') write(node.argument);
      else if (node.type === 'CallExpression' && node.callee.type === 'MemberExpression') {
        const { property, object } = node.callee;
        if (property.type === 'Identifier' && /^(?:push|unshift|add)$/.test(property.name)) write(object);
      }
    });
  }
  return { used, written };
}

function onlyLooksUp(node: AnyNode): boolean {
  const isLookUp = (value: AnyNode | null | undefined) =>
    value?.type === 'Literal' ||
    (value?.type === 'CallExpression' &&
      value.callee.type === 'MemberExpression' &&
      value.callee.property.type === 'Identifier' &&
      /^(?:querySelector|getElement)/.test(value.callee.property.name));
  return node.type === 'VariableDeclaration' && node.declarations.every(({ init }) => isLookUp(init));
}
