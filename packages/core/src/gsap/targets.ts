/** Which elements a tween's first argument means, as a selector. */
import type { AnyNode } from 'acorn';
import { idSelector } from '../contract/idSelector.ts';
import { isFunction, type Declaration, type Declarations } from './declarations.ts';
import { evaluateLiteralNode, isNamed, type Names } from './evaluate.ts';

export interface Target {
  selector: string;
  /** Only a part of the selector could be worked out. */
  partial: boolean;
}

/**
 * Turns the argument of a lookup into a selector. What the lookup is called on is not part of the
 * answer: `scene.querySelector(".logo")` gives ".logo".
 */
const QUERIES: Record<string, (argument: string) => string> = {
  querySelector: (selector) => selector,
  querySelectorAll: (selector) => selector,
  toArray: (selector) => selector,
  getElementById: idSelector,
  // Several class names must all be on the element: "card big" becomes ".card.big".
  getElementsByClassName: (names) => names.trim().replaceAll(/(?:^|\s+)/g, '.'),
  getElementsByTagName: (name) => name,
};
/**
 * Calls that hand on elements of a collection. They resolve to the selector of the whole
 * collection, so `cards.slice(1)` means what `cards` means.
 */
const SUBSETS = new Set(['slice', 'filter', 'concat', 'reverse', 'from']);
const ITERATIONS = new Set(['forEach', 'map']);

/** `depth` keeps names that lead to each other from going round. */
export function resolveTarget(
  node: AnyNode | undefined,
  ancestors: readonly AnyNode[],
  declarations: Declarations,
  names: Names = declarations.names,
  depth = 0,
): Target | null {
  if (!node || depth > 8) return null;
  // Each step inwards counts towards the depth limit; `around` is given only where a name must be
  // looked up from further out.
  const resolve = (next: AnyNode | undefined, around = ancestors) =>
    resolveTarget(next, around, declarations, names, depth + 1);

  switch (node.type) {
    case 'Literal':
      return typeof node.value === 'string' && node.value !== '' ? { selector: node.value, partial: false } : null;
    case 'TemplateLiteral':
    case 'BinaryExpression':
      return joinedText(node, names);
    case 'ArrayExpression': {
      const parts = node.elements.map((element) => resolve(element ?? undefined)).filter((part) => part !== null);
      if (parts.length === 0) return null;
      // `[".a", unknown()]` gives ".a" but partial, because a dropped element still belongs to the
      // target.
      const partial = parts.length < node.elements.length || parts.some((part) => part.partial);
      return { selector: parts.map(({ selector }) => selector).join(', '), partial };
    }
    case 'Identifier': {
      // The names differ from the declared ones only inside a helper that `resolveHelper` has
      // entered; there a parameter stands for the text it was called with.
      const bound = names === declarations.names ? undefined : names.values.get(node.name);
      if (typeof bound === 'string') return { selector: bound, partial: false };
      return resolveName(node.name, ancestors, declarations, resolve);
    }
    case 'MemberExpression':
      // A member may itself be text, as in `{ title: ".title" }`. Otherwise the object decides:
      // `cards[0]` resolves like `cards`.
      return textOf(node, names) ?? resolve(node.object);
    case 'SpreadElement':
      return resolve(node.argument);
    case 'CallExpression':
      return resolveCall(node, ancestors, declarations, names, resolve, depth);
    default:
      return null;
  }
}

type Resolve = (node: AnyNode | undefined, ancestors?: readonly AnyNode[]) => Target | null;

function resolveName(
  name: string,
  ancestors: readonly AnyNode[],
  declarations: Declarations,
  resolve: Resolve,
): Target | null {
  const declaration = declarations.find(name, ancestors);
  // A parameter has no value of its own; it can be told only from the collection whose callback it
  // belongs to.
  if (declaration?.kind === 'param') return resolveCollectionItem(name, ancestors, resolve);
  if (declaration && declaration.assigned.length > 0) return resolveAssigned(declaration, resolve);
  const { initialiser } = declaration ?? {};
  if (!initialiser || declaration!.reassigned) return null;
  const isText = ['Literal', 'TemplateLiteral', 'BinaryExpression'].includes(initialiser.type);
  // Text counts only from a `const`, while an element lookup is also accepted from a `let` that is
  // not given another value.
  return isText && declaration!.kind !== 'const' ? null : resolve(initialiser);
}

/** `let card; card = document.querySelector(…)`: as long as it is never given another element. */
function resolveAssigned({ initialiser, assigned }: Declaration, resolve: Resolve): Target | null {
  // A literal start such as `let card = null` is a placeholder and does not count as a differing
  // element.
  const values = initialiser && initialiser.type !== 'Literal' ? [initialiser, ...assigned] : assigned;
  const [first, ...others] = values.map((value) => (value.type === 'CallExpression' ? resolve(value) : null));
  // One assignment that cannot be resolved, or finds another selector, makes the whole name
  // unknown.
  return others.every((other) => other?.selector === first?.selector) ? (first ?? null) : null;
}

/** A plain object whose numbers are moved; where its name is given to others too, its declaration tells nothing. */
export function resolveProxy(node: AnyNode | undefined, ancestors: readonly AnyNode[], declarations: Declarations) {
  const declaration = node?.type === 'Identifier' ? declarations.find(node.name, ancestors) : undefined;
  if (node?.type !== 'Identifier' || declaration?.initialiser?.type !== 'ObjectExpression') return null;
  return { name: node.name, declaredAt: declaration.reassigned ? undefined : declaration.start };
}

/** In `cards.forEach((card) => …)`, "card" means what "cards" means. */
function resolveCollectionItem(name: string, ancestors: readonly AnyNode[], resolve: Resolve): Target | null {
  // Goes from the inside out, so the nearest function with this first parameter decides, even if
  // the answer is null. It stops at 1 because the call is looked for one step further out.
  for (let at = ancestors.length - 1; at > 0; at -= 1) {
    const [callback, call] = [ancestors[at]!, ancestors[at - 1]!];
    if (!isFunction(callback) || !isNamed(callback.params[0], name)) continue;
    const isIteration =
      call.type === 'CallExpression' &&
      call.callee.type === 'MemberExpression' &&
      call.callee.property.type === 'Identifier' &&
      ITERATIONS.has(call.callee.property.name);
    // The collection is resolved from outside the call; in `card.forEach((card) => …)` the outer
    // name would otherwise lead back to the parameter.
    return isIteration && call.callee.type === 'MemberExpression'
      ? resolve(call.callee.object, ancestors.slice(0, at - 1))
      : null;
  }
  return null;
}

function resolveCall(
  node: Extract<AnyNode, { type: 'CallExpression' }>,
  ancestors: readonly AnyNode[],
  declarations: Declarations,
  names: Names,
  resolve: Resolve,
  depth: number,
): Target | null {
  const { callee } = node;
  if (callee.type === 'MemberExpression' && callee.property.type === 'Identifier') {
    const method = callee.property.name;
    // The own-property check keeps a method such as `toString` from finding a function that every
    // object inherits.
    const query = Object.hasOwn(QUERIES, method) ? QUERIES[method] : undefined;
    if (query) {
      const text = textOf(node.arguments[0], names);
      // Partial stays partial: `querySelector(".card-" + i)` with an unknown `i` gives ".card-".
      return text && { ...text, selector: query(text.selector) };
    }
    return SUBSETS.has(method) ? resolve(isNamed(callee.object, 'Array') ? node.arguments[0] : callee.object) : null;
  }
  return callee.type === 'Identifier'
    ? resolveHelper(callee.name, node.arguments, ancestors, declarations, names, depth)
    : null;
}

/** A function that only looks something up: `const part = (name) => scene.querySelector(name)`. */
function resolveHelper(
  name: string,
  given: AnyNode[],
  ancestors: readonly AnyNode[],
  declarations: Declarations,
  names: Names,
  depth: number,
): Target | null {
  const helper = declarations.find(name, ancestors)?.initialiser;
  // Parameters and arguments are paired by index, so their numbers must agree.
  if (!helper || !isFunction(helper) || helper.params.length !== given.length) return null;
  // A copy, so that the parameters are bound for this call alone.
  const values = new Map(names.values);
  for (const [index, parameter] of helper.params.entries()) {
    const value = evaluateLiteralNode(given[index], names);
    if (parameter.type !== 'Identifier' || value === undefined) return null;
    values.set(parameter.name, value);
  }
  // Accepts a bare expression or a block with a single return; a helper that does anything more is
  // not followed.
  const [only, ...more] = helper.body.type === 'BlockStatement' ? helper.body.body : [];
  const answer =
    helper.body.type === 'BlockStatement' ? only?.type === 'ReturnStatement' && only.argument : helper.body;
  if (!answer || more.length > 0 || answer.type !== 'CallExpression') return null;
  // With `part(".logo")`, `name` is bound to ".logo" and the body `scene.querySelector(name)`
  // resolves to ".logo". The new names object is what makes the identifier case use the binding,
  // and the raised depth ends helpers that call themselves.
  return resolveTarget(answer, [...ancestors, helper], declarations, { ...names, values }, depth + 1);
}

function textOf(node: AnyNode | undefined, names: Names): Target | null {
  const value = evaluateLiteralNode(node, names);
  if (typeof value === 'string' && value !== '') return { selector: value, partial: false };
  // Only joined text can be known in part; any other node is either text as a whole or nothing.
  return node && (node.type === 'TemplateLiteral' || node.type === 'BinaryExpression') ? joinedText(node, names) : null;
}

/** The parts of a joined text that are known; `".card-" + index` gives ".card-", partial. */
function joinedText(node: AnyNode, names: Names): Target | null {
  const parts = partsOf(node).map((part) => evaluateLiteralNode(part, names));
  const selector = parts.map((part) => part ?? '').join('');
  // Without a piece of real text, as in a template made only of an unknown value, there is no
  // selector at all.
  const hasText = parts.some((part) => typeof part === 'string' && part.trim() !== '');
  return hasText ? { selector, partial: parts.includes(undefined) } : null;
}

function partsOf(node: AnyNode): AnyNode[] {
  // Keeps the written order: `"#c" + i + " b"` gives three parts.
  if (node.type === 'BinaryExpression' && node.operator === '+') return [...partsOf(node.left), ...partsOf(node.right)];
  if (node.type !== 'TemplateLiteral') return [node];
  return node.quasis.flatMap((quasi, index) => {
    // The fixed text is wrapped as a literal so that `joinedText` can evaluate it like the
    // expressions. There is one more text than there are expressions, hence the check for a
    // missing one below.
    const text: AnyNode = { type: 'Literal', value: quasi.value.cooked ?? '', start: quasi.start, end: quasi.end };
    return [text, ...(node.expressions[index] ? [node.expressions[index]] : [])];
  });
}
