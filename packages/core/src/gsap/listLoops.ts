/** Loops over a list that is written out: `["#a", "#b"].forEach((card, i) => …)` and `for (const card of cards) …`. */
import type { AnyNode } from 'acorn';
import { ancestor } from 'acorn-walk';
import { isFunction } from './declarations.ts';
import { evaluateLiteralNode, isNamed, keyOf, type Literal, type Names } from './evaluate.ts';

/** What the names of a loop stand for in one of its rounds. */
export interface Round {
  values: [string, Literal][];
  tables: [string, AnyNode][];
}

interface ListLoop {
  whole: AnyNode;
  body: AnyNode;
  list: AnyNode;
  /** What each round is given: the element, and its number. */
  given: (AnyNode | undefined)[];
}

/** For the body's own node: a callback, or the statement. */
export function listLoopOf(node: AnyNode, parent: AnyNode | undefined): ListLoop | null {
  if (node.type === 'ForOfStatement') {
    const declared = node.left.type === 'VariableDeclaration' ? node.left.declarations[0]?.id : undefined;
    return node.await || !declared ? null : { whole: node, body: node.body, list: node.right, given: [declared] };
  }
  const call = readForEach(parent);
  if (!parent || call?.callback !== node) return null;
  return { whole: parent, body: call.callback.body, list: call.list, given: call.callback.params.slice(0, 2) };
}

/** `list.forEach(callback)`, with the callback written out. */
export function readForEach(node: AnyNode | undefined) {
  if (node?.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return null;
  const [callback, ...more] = node.arguments;
  const isOne = isNamed(node.callee.property, 'forEach') && more.length === 0;
  return isOne && isFunction(callback) ? { callback, list: node.callee.object } : null;
}

/** Null where the list, or a part of it that a name stands for, cannot be told from the text. */
export function readRounds(
  { list, given: [element, number] }: ListLoop,
  names: Names,
  isOnlyRead: (name: string) => boolean,
): Round[] | null {
  const table = list.type === 'Identifier' && isOnlyRead(list.name) ? names.tables.get(list.name) : list;
  if (table?.type !== 'ArrayExpression') return null;
  const rounds = table.elements.map((entry, at) => {
    const round: Round = { values: [], tables: [] };
    const isBound = !element || bind(element, entry, names, round);
    if (number?.type === 'Identifier') round.values.push([number.name, at]);
    return isBound && (!number || number.type === 'Identifier') ? round : null;
  });
  return rounds.every((round) => round !== null) ? rounds : null;
}

function bind(pattern: AnyNode, value: AnyNode | null | undefined, names: Names, round: Round): boolean {
  if (!value) return false;
  if (pattern.type === 'Identifier') {
    const literal = evaluateLiteralNode(value, names);
    if (literal !== undefined) round.values.push([pattern.name, literal]);
    else if (value.type === 'ArrayExpression' || value.type === 'ObjectExpression')
      round.tables.push([pattern.name, value]);
    else return false;
    return true;
  }
  if (pattern.type === 'ArrayPattern' && value.type === 'ArrayExpression')
    return pattern.elements.every((part, at) => !part || bind(part, value.elements[at], names, round));
  if (pattern.type !== 'ObjectPattern' || value.type !== 'ObjectExpression') return false;
  return pattern.properties.every((part) => {
    if (part.type !== 'Property') return false;
    const entry = value.properties.find((own) => own.type === 'Property' && keyOf(own) === keyOf(part));
    return entry?.type === 'Property' && bind(part.value, entry.value, names, round);
  });
}

const READING = new Set(['forEach', 'map', 'length', 'indexOf', 'includes']);

/** Names of lists that something may have changed since they were written: a script can add to them, or hand them on. */
export function listsThatChange(ast: AnyNode): Set<string> {
  const changed = new Set<string>();
  ancestor(ast, {
    Identifier(node, _, ancestors) {
      const [user, around] = [ancestors.at(-2), ancestors.at(-3)];
      const isLooped = user?.type === 'ForOfStatement' && user.right === node;
      const isMember = user?.type === 'MemberExpression' && user.object === node;
      const isWritten =
        (around?.type === 'AssignmentExpression' && around.left === user) || around?.type === 'UpdateExpression';
      const isRead =
        isMember &&
        !isWritten &&
        (user.computed || (user.property.type === 'Identifier' && READING.has(user.property.name)));
      if (!isLooped && !isRead) changed.add(node.name);
    },
  });
  return changed;
}
