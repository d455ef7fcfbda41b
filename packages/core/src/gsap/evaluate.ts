/** The small arithmetic that a script may use in its numbers and selectors. Nothing of the script is ever run. */
import type { AnyNode } from 'acorn';

/**
 * There is no undefined among these: throughout the file undefined is the answer for what cannot
 * be told.
 */
export type Literal = number | string | boolean;

/** What names stand for at one place of a script. */
export interface Names {
  /**
   * A name that is missing counts as unknown, so whoever narrows a scope deletes a name to hide an
   * outer value.
   */
  values: ReadonlyMap<string, Literal>;
  /** Arrays and objects that are written out, for members such as `colors[2]`. */
  tables: ReadonlyMap<string, AnyNode>;
}

const NO_NAMES: Names = { values: new Map(), tables: new Map() };
const MATH_CONSTANTS = new Map<string, number>([
  ['PI', Math.PI],
  ['E', Math.E],
  ['SQRT2', Math.SQRT2],
  ['LN2', Math.LN2],
  ['LN10', Math.LN10],
]);
/**
 * A call of a function that is missing here, such as `Math.random`, has no value.
 */
const MATH_FUNCTIONS = new Map<string, (...values: number[]) => number>(
  (['abs', 'ceil', 'cos', 'floor', 'max', 'min', 'pow', 'round', 'sign', 'sin', 'sqrt', 'tan', 'trunc'] as const).map(
    (name) => [name, Math[name]],
  ),
);

/**
 * Works from the leaves up: one part that cannot be told makes the whole undefined, so a caller
 * gets a complete value or none.
 */
export function evaluateLiteralNode(node: AnyNode | null | undefined, names: Names = NO_NAMES): Literal | undefined {
  switch (node?.type) {
    case 'Literal': {
      // `null` and regular expressions are Literal nodes too, hence the check of the value's type.
      const { value } = node;
      return typeof value === 'number' || typeof value === 'string' || typeof value === 'boolean' ? value : undefined;
    }
    case 'UnaryExpression': {
      const value = evaluateLiteralNode(node.argument, names);
      // `+x` and `!x` are not worked out, nor is a minus before text.
      return node.operator === '-' && typeof value === 'number' ? -value : undefined;
    }
    case 'BinaryExpression':
      return calculate(node.operator, evaluateLiteralNode(node.left, names), evaluateLiteralNode(node.right, names));
    case 'Identifier':
      return names.values.get(node.name);
    case 'TemplateLiteral':
      return evaluateTemplate(node, names);
    case 'MemberExpression':
      return evaluateMember(node, names);
    case 'CallExpression': {
      const { callee } = node;
      if (callee.type !== 'MemberExpression' || !isNamed(callee.object, 'Math')) return undefined;
      const call = MATH_FUNCTIONS.get(propertyName(callee, names) ?? '');
      // A spread argument falls to the default case and becomes undefined, which the check below
      // turns into no value for the call.
      const values = node.arguments.map((argument) => evaluateLiteralNode(argument, names));
      return call && values.every((value) => typeof value === 'number') ? call(...values) : undefined;
    }
    default:
      return undefined;
  }
}

/**
 * Follows JavaScript in that `+` joins as soon as one side is text: `'.box' + 2` gives `.box2`,
 * while `1 + 2` stays 3.
 */
function calculate(operator: string, left: Literal | undefined, right: Literal | undefined): Literal | undefined {
  if (operator === '+' && (typeof left === 'string' || typeof right === 'string')) {
    // Without this check an unknown side would be written into the text as the word undefined.
    return left === undefined || right === undefined ? undefined : `${left}${right}`;
  }
  if (typeof left !== 'number' || typeof right !== 'number') return undefined;
  if (operator === '+') return left + right;
  if (operator === '-') return left - right;
  if (operator === '*') return left * right;
  // Division by zero counts as unknown, so Infinity and NaN do not arise here. Other operators,
  // such as `%`, end here as well.
  return operator === '/' && right !== 0 ? left / right : undefined;
}

function evaluateTemplate(node: Extract<AnyNode, { type: 'TemplateLiteral' }>, names: Names): string | undefined {
  // A template has one more piece of text than it has expressions, so piece `index + 1` follows
  // expression `index`. With `i` at 2, `.item-${i + 1}` grows from `.item-` to `.item-3`.
  let text = node.quasis[0]?.value.cooked ?? '';
  for (const [index, expression] of node.expressions.entries()) {
    const value = evaluateLiteralNode(expression, names);
    if (value === undefined) return undefined;
    text += `${value}${node.quasis[index + 1]?.value.cooked ?? ''}`;
  }
  return text;
}

function evaluateMember(node: Extract<AnyNode, { type: 'MemberExpression' }>, names: Names): Literal | undefined {
  if (isNamed(node.object, 'Math')) return MATH_CONSTANTS.get(propertyName(node, names) ?? '');
  // The table yields a node, not a value, so an entry such as `i * 10` is worked out with the
  // names of the place that reads it.
  return evaluateLiteralNode(tableEntry(node, names), names);
}

/** The node that a member of a written-out table stands for, tables inside tables too. */
function tableEntry(node: Extract<AnyNode, { type: 'MemberExpression' }>, names: Names): AnyNode | undefined {
  const { object } = node;
  // For `rows[1].x` the object is itself a member, so the inner call first finds the node of
  // `rows[1]`, in which `x` is then looked up.
  const table =
    object.type === 'Identifier'
      ? names.tables.get(object.name)
      : object.type === 'MemberExpression'
        ? tableEntry(object, names)
        : undefined;
  const key = propertyName(node, names);
  if (key === undefined || !table) return undefined;
  if (table.type === 'ArrayExpression') {
    // A length has no node in the script, so one is made up; its offsets of 0 point at nothing and
    // must not be used for edits.
    if (key === 'length') return { type: 'Literal', value: table.elements.length, start: 0, end: 0 };
    // A key that is no index, an index past the end and a hole in the array come out as undefined
    // alike.
    return table.elements[Number(key)] ?? undefined;
  }
  if (table.type !== 'ObjectExpression') return undefined;
  for (const property of table.properties) {
    if (property.type === 'Property' && keyOf(property) === key) return property.value;
  }
  return undefined;
}

function propertyName(node: Extract<AnyNode, { type: 'MemberExpression' }>, names: Names): string | undefined {
  if (!node.computed) return node.property.type === 'Identifier' ? node.property.name : undefined;
  const key = evaluateLiteralNode(node.property, names);
  // Keys are compared as text, so `sizes[2]` and `sizes['2']` find the same entry.
  return key === undefined ? undefined : String(key);
}

export function isNamed(node: AnyNode | undefined, name: string): boolean {
  return node?.type === 'Identifier' && node.name === name;
}

/** The name of an object's entry; undefined where it is computed. */
export function keyOf(property: Extract<AnyNode, { type: 'Property' }>): string | undefined {
  if (property.computed) return undefined;
  if (property.key.type === 'Identifier') return property.key.name;
  // A key written as a number becomes text, to match what `propertyName` returns.
  return property.key.type === 'Literal' ? String(property.key.value) : undefined;
}
