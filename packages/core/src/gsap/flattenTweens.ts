/** The tweens that loops and helpers make, written out one by one, so that each can be changed by itself. */
import type { AnyNode } from 'acorn';
import { full } from 'acorn-walk';
import type { DocumentView } from '../contract/elements.ts';
import { isFunction } from './declarations.ts';
import { evaluateLiteralNode, keyOf, type Names } from './evaluate.ts';
import { expandCalls, inOrderOfRunning, type ExpandedCall } from './expandCalls.ts';
import { readForEach } from './listLoops.ts';
import { readScript } from './locateTweens.ts';
import { parseGsapScriptAcorn } from './parseScript.ts';
import { indentAt, patchScript, removeStatement } from './scriptPatch.ts';
import { targetMatcher } from './targetMatcher.ts';
import { UNRESOLVED_SELECTOR } from './types.ts';
import { timelineBlock } from './writeTweens.ts';
import { keyText, textLiteral, valueText } from './writtenForms.ts';

/** A statement that does anything else, or whose values cannot all be told, stays as it is. */
export function flattenExpandedTweens(script: string): string {
  const read = readScript(script);
  if (!read) return script;
  return patchScript(script, (patch) => {
    const block = timelineBlock(patch.parse);
    const made = inOrderOfRunning(expandCalls(read));
    // Tweens written out plainly have no provenance and are left out, so a statement that holds
    // one does not pass `onlyMakesTweens`. The set knows nodes by identity, not by their text.
    const tweenCalls = new Set<AnyNode>(made.flatMap(({ call, provenance }) => (provenance ? [call.node] : [])));
    const helpers = new Map(block.flatMap(helperOf));

    // Decides whether a statement may be replaced by its tweens without losing anything else it
    // does. Whatever is not listed, such as an `if`, counts as something else.
    const onlyMakesTweens = (node: AnyNode, depth = 0): boolean => {
      if (node.type === 'BlockStatement') return node.body.every((part) => onlyMakesTweens(part, depth));
      if (node.type === 'ForStatement' || node.type === 'ForOfStatement') return onlyMakesTweens(node.body, depth);
      if (node.type === 'ExpressionStatement') return onlyMakesTweens(node.expression, depth);
      // A constant may go because its value is worked into the lines; one that calls or assigns
      // something would take that effect with it.
      if (node.type === 'VariableDeclaration') return node.kind === 'const' && !calls(node);
      if (node.type !== 'CallExpression') return false;
      const forEach = readForEach(node);
      if (forEach) return onlyMakesTweens(forEach.callback.body, depth);
      if (node.callee.type === 'MemberExpression') {
        return (
          tweenCalls.has(node) &&
          (node.callee.object.type !== 'CallExpression' || onlyMakesTweens(node.callee.object, depth))
        );
      }
      const helper = node.callee.type === 'Identifier' ? helpers.get(node.callee.name) : undefined;
      return (
        helper !== undefined && depth < 4 && !node.arguments.some(calls) && onlyMakesTweens(helper.body, depth + 1)
      );
    };

    const flattened = block.filter((statement) => {
      // The first number of the order is the offset of the outermost loop or call. A tween written
      // in a helper thus belongs to the statement that calls the helper, not to the one that
      // declares it.
      const own = made.filter(({ order }) => statement.start <= order[0]! && order[0]! < statement.end);
      const lines = own.map((tween) => (tween.provenance ? statementOf(tween, patch.parse.timelineVar) : null));
      // One tween that cannot be written keeps the whole statement, since replacing part of it
      // would run the others twice or lose some. A loop without rounds has no lines and stays too.
      if (lines.length === 0 || lines.includes(null) || !onlyMakesTweens(statement)) return false;
      // The first line takes over the indent that stands before the statement; the joins give it
      // to the rest.
      patch.text.overwrite(statement.start, statement.end, lines.join(`\n${indentAt(script, statement.start)}`));
      return true;
    });
    // One that goes may have been the last user of another.
    const gone = new Set(flattened);
    // Goes round until a pass removes nothing. If a loop calls a helper that reads a constant, the
    // loop's going frees the helper, and that in turn frees the constant. The set can but grow, so
    // this ends.
    for (let size = 0; size !== gone.size;) {
      size = gone.size;
      for (const [name, { statement }] of [...helpers, ...block.flatMap(constantOf)]) {
        const users = block.filter((other) => other !== statement && uses(other, name));
        // What had no users to begin with stays: it did not lose them through the flattening. The
        // first test keeps a statement from being removed twice.
        if (gone.has(statement) || users.length === 0 || !users.every((user) => gone.has(user))) continue;
        gone.add(statement);
        removeStatement(patch, statement);
      }
    }
    return flattened.length > 0;
  });
}

/** The same where loops and helpers make tweens of these elements; else the script itself. */
export function flattenTweensOf(script: string, names: string | readonly string[], page?: DocumentView): string {
  const isOwn = targetMatcher(names, page);
  const isMade = parseGsapScriptAcorn(script).animations.some((tween) => tween.provenance && isOwn(tween));
  // One match is enough to flatten every loop and helper call that can be, not just those that
  // make the matching tweens.
  return isMade ? flattenExpandedTweens(script) : script;
}

/**
 * Gives a list of one entry or none, ready for `flatMap`.
 */
function helperOf(statement: AnyNode): [string, { statement: AnyNode; body: AnyNode }][] {
  if (statement.type === 'FunctionDeclaration')
    return statement.id ? [[statement.id.name, { statement, body: statement.body }]] : [];
  const [only, ...more] = statement.type === 'VariableDeclaration' ? statement.declarations : [];
  const init = only?.init ?? undefined;
  // A declaration that holds more than the function does not count, because removing the statement
  // would take the other names with it.
  return only?.id.type === 'Identifier' && isFunction(init) && more.length === 0
    ? [[only.id.name, { statement, body: init.body }]]
    : [];
}

/** Data that a loop went through. */
function constantOf(statement: AnyNode): [string, { statement: AnyNode }][] {
  if (statement.type !== 'VariableDeclaration' || statement.kind !== 'const' || calls(statement)) return [];
  const [only, ...more] = statement.declarations;
  return only?.id.type === 'Identifier' && more.length === 0 ? [[only.id.name, { statement }]] : [];
}

/**
 * The walk goes on to the end even after a match, but `||=` stops asking the test.
 */
function has(root: AnyNode, test: (node: AnyNode) => boolean): boolean {
  let found = false;
  full(root, (node) => (found ||= test(node)));
  return found;
}
/**
 * Whether anything below may have an effect of its own. Bodies of nested functions are searched as
 * well.
 */
const calls = (root: AnyNode) => has(root, ({ type }) => /^(?:Call|New|Assignment|Update)Expression$/.test(type));
/**
 * Goes by the name alone, so the same name in an inner scope counts as a use too.
 */
const uses = (root: AnyNode, name: string) => has(root, (node) => node.type === 'Identifier' && node.name === name);

/**
 * Writes one made tween as a statement of its own, or gives null where its target or a value
 * cannot be told.
 */
function statementOf({ call, names }: ExpandedCall, timeline: string): string | null {
  // Only a selector that is written as text means all that it finds.
  const isNamed = typeof evaluateLiteralNode(call.node.arguments[0], names) === 'string';
  if (!isNamed || call.selector === UNRESOLVED_SELECTOR) return null;
  const given = call.node.arguments.slice(1).map((node) => literalOf(node, names));
  // An argument left out of the line would change the tween, so one unknown spoils it.
  if (given.includes(null)) return null;
  return `${call.global ? 'gsap' : timeline}.${call.method}(${[textLiteral(call.selector), ...given].join(', ')});`;
}

/**
 * Writes a node with its names replaced by their values: with `i` at 2, `{ x: i * 100 }` becomes
 * an object whose `x` is 200. Null from any depth passes up to the top.
 */
function literalOf(node: AnyNode | null, names: Names): string | null {
  if (node?.type === 'ArrayExpression' || node?.type === 'ObjectExpression') {
    const parts =
      node.type === 'ArrayExpression'
        ? node.elements.map((element) => literalOf(element, names))
        : node.properties.map((entry) => {
            // A spread entry yields no key, and a computed key is undefined; either makes the
            // whole object null.
            const [key, value] = entry.type === 'Property' ? [keyOf(entry), literalOf(entry.value, names)] : [];
            return key === undefined || !value ? null : `${keyText(key)}: ${value}`;
          });
    if (parts.includes(null)) return null;
    return node.type === 'ArrayExpression' ? `[${parts.join(', ')}]` : `{ ${parts.join(', ')} }`;
  }
  const value = evaluateLiteralNode(node, names);
  if (value === undefined) return null;
  // Rounding to six decimals removes the traces of binary fractions: `0.1 * 3` is
  // 0.30000000000000004 and is written as 0.3.
  return valueText(typeof value === 'number' ? Math.round(value * 1e6) / 1e6 : value);
}
