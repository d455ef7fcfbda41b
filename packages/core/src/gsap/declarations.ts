/** Which declaration a name means at one place of a script. */
import type { AnyNode, Expression, Identifier, Program } from 'acorn';
import { ancestor } from 'acorn-walk';
import { evaluateLiteralNode, type Literal, type Names } from './evaluate.ts';

export interface Declaration {
  kind: 'var' | 'let' | 'const' | 'param' | 'function';
  /** Offset of the name. */
  start: number;
  /**
   * For a function declaration this is the function node itself. Parameters, imports, classes,
   * caught errors and destructured names have none.
   */
  initialiser?: AnyNode;
  reassigned: boolean;
  /** What it is given later with a plain "=". */
  assigned: AnyNode[];
}

/**
 * `names` is one flat table for the whole script, while `find` goes by scope. The `ancestors`
 * given to `find` run from the program inwards and have to be nodes of the same parse, since
 * scopes are looked up by node identity.
 */
export interface Declarations {
  names: Names;
  find(name: string, ancestors: readonly AnyNode[]): Declaration | undefined;
}

export function readDeclarations(program: Program): Declarations {
  const scopes = new Map<AnyNode, Map<string, Declaration>>();
  const declare = (scope: AnyNode, name: string, declaration: Omit<Declaration, 'reassigned' | 'assigned'>) => {
    const names = scopes.get(scope) ?? new Map<string, Declaration>();
    // The first declaration in a scope stays, so a second `var` of the same name changes neither
    // its offset nor its initialiser.
    scopes.set(scope, names.set(name, names.get(name) ?? { ...declaration, reassigned: false, assigned: [] }));
  };
  const find = (name: string, ancestors: readonly AnyNode[]) => {
    // The innermost scope is asked first, because a name there hides the same name further out.
    for (const scope of ancestors.toReversed()) {
      const declaration = scopes.get(scope)?.get(name);
      if (declaration) return declaration;
    }
    return undefined;
  };

  const values = new Map<string, Literal>();
  const tables = new Map<string, AnyNode>();
  const ambiguous = new Set<string>();
  const declarators: { name: string; initialiser?: Expression | null }[] = [];
  // Kept until the walk is over: an assignment inside a function may stand before the declaration
  // it refers to, and looking it up at once would miss that or find an outer one.
  const assignments: { name: string; ancestors: AnyNode[]; value?: AnyNode }[] = [];

  /** Names whose values the text does not tell. They hide whatever else is called so. */
  const declareUnknown = (scope: AnyNode, kind: Declaration['kind'], pattern: AnyNode | null | undefined) => {
    for (const { name, start } of namesBoundBy(pattern)) {
      declare(scope, name, { kind, start });
      ambiguous.add(name);
    }
  };
  const onFunction = (node: AnyNode, _: unknown, ancestors: AnyNode[]) => {
    if (!isFunction(node)) return;
    for (const { name, start } of node.params.flatMap(namesBoundBy)) declare(node, name, { kind: 'param', start });
    if (node.type === 'FunctionDeclaration' && node.id) {
      // A function counts as a block itself, so it is left out of the search: its name belongs to
      // the block around it.
      const scope = nearest(ancestors.slice(0, -1), isBlock);
      declare(scope, node.id.name, { kind: 'function', start: node.id.start, initialiser: node });
    }
  };
  ancestor(program, {
    FunctionDeclaration: onFunction,
    FunctionExpression: onFunction,
    ArrowFunctionExpression: onFunction,
    CatchClause: (node) => declareUnknown(node, 'let', node.param),
    ClassDeclaration: (node, _, ancestors) => declareUnknown(nearest(ancestors, isBlock), 'let', node.id),
    ImportDeclaration: ({ specifiers }) => specifiers.forEach(({ local }) => declareUnknown(program, 'const', local)),
    VariableDeclarator(node, _, ancestors) {
      const declaration = ancestors.at(-2);
      if (declaration?.type !== 'VariableDeclaration') return;
      const kind = declaration.kind === 'var' ? 'var' : declaration.kind === 'const' ? 'const' : 'let';
      // A `var` rises to the function or the program, the others stay in their block. The two
      // ancestors left out are the declarator and its declaration.
      const scope = nearest(ancestors.slice(0, -2), kind === 'var' ? isFunctionScope : isBlock);
      if (node.id.type !== 'Identifier') return declareUnknown(scope, kind, node.id);
      const { name } = node.id;
      declare(scope, name, {
        kind,
        start: node.start,
        ...(node.init ? { initialiser: node.init } : {}),
      });
      declarators.push({ name, initialiser: node.init });
    },
    AssignmentExpression(node, _, ancestors) {
      if (node.left.type !== 'Identifier') return;
      // acorn-walk goes on changing its one `ancestors` array, so a copy is kept. `x = 5` hands on
      // the 5 and `x += 5` the whole expression; `x++`, handled below, hands on no value but still
      // counts as a reassignment.
      assignments.push({
        name: node.left.name,
        ancestors: [...ancestors],
        value: node.operator === '=' ? node.right : node,
      });
    },
    UpdateExpression(node, _, ancestors) {
      if (node.argument.type === 'Identifier')
        assignments.push({ name: node.argument.name, ancestors: [...ancestors] });
    },
  });

  // Has to run before the declarators are evaluated: `ambiguous` must already hold the reassigned
  // names, or their first value would get into `values` and into what is computed from it.
  for (const { name, ancestors, value } of assignments) {
    const declaration = find(name, ancestors);
    if (declaration) declaration.reassigned = true;
    if (value) declaration?.assigned.push(value);
    // Its number is only true for a part of the script, and so is whatever is worked out from it.
    ambiguous.add(name);
  }

  // One flat table: a name that means two things in one script means nothing here.
  const seen = new Set<string>();
  // An initialiser is evaluated with the values found before it, as the maps are passed on while
  // they fill. If two declarators of `gap` give 1 and 2, the second makes the name ambiguous and
  // the 1 is deleted; if both give 1, it stays.
  for (const { name, initialiser } of declarators) {
    const isTable = initialiser?.type === 'ArrayExpression' || initialiser?.type === 'ObjectExpression';
    if (isTable) tables.set(name, initialiser);
    const value = evaluateLiteralNode(initialiser, { values, tables });
    if (seen.has(name) && values.get(name) !== value) ambiguous.add(name);
    seen.add(name);
    if (value === undefined || ambiguous.has(name)) values.delete(name);
    else values.set(name, value);
  }
  return { names: { values, tables }, find };
}

/** The names inside the functions among `ancestors`, whose parameters hide constants that are called the same. */
export function namesInside(names: Names, ancestors: readonly AnyNode[]): Names {
  const hidden = ancestors
    .flatMap((node) => (isFunction(node) ? node.params.flatMap(namesBoundBy) : []))
    .flatMap(({ name }) => (names.values.has(name) ? [name] : []));
  // With nothing to hide the same object is returned. Otherwise the values are copied without the
  // hidden names, so the caller's map keeps them.
  if (hidden.length === 0) return names;
  return { ...names, values: new Map([...names.values].filter(([name]) => !hidden.includes(name))) };
}

/** The names that a pattern binds: `card`, `{ x, y = 0 }` or `[first, ...rest]`. */
export function namesBoundBy(pattern: AnyNode | null | undefined): Identifier[] {
  if (pattern?.type === 'Identifier') return [pattern];
  // A hole, as in `[, b]`, is null and binds nothing.
  if (pattern?.type === 'ArrayPattern') return pattern.elements.flatMap(namesBoundBy);
  if (pattern?.type === 'ObjectPattern') return pattern.properties.flatMap(namesBoundBy);
  // The value is what gets bound, not the key: `{ x: [a, b = 1] }` gives `a` and `b`.
  if (pattern?.type === 'Property') return namesBoundBy(pattern.value);
  if (pattern?.type === 'AssignmentPattern') return namesBoundBy(pattern.left);
  return pattern?.type === 'RestElement' ? namesBoundBy(pattern.argument) : [];
}

type FunctionNode = Extract<
  AnyNode,
  { type: 'FunctionDeclaration' | 'FunctionExpression' | 'ArrowFunctionExpression' }
>;

export function isFunction(node: AnyNode | undefined): node is FunctionNode {
  return (
    node?.type === 'FunctionDeclaration' ||
    node?.type === 'FunctionExpression' ||
    node?.type === 'ArrowFunctionExpression'
  );
}

const isFunctionScope = (node: AnyNode) => isFunction(node) || node.type === 'Program';
/**
 * Loops count as well, so that the `i` of `for (let i = 0; ...)` belongs to the loop and not to
 * the block around it.
 */
const isBlock = (node: AnyNode) =>
  isFunctionScope(node) || ['BlockStatement', 'ForStatement', 'ForOfStatement', 'ForInStatement'].includes(node.type);

function nearest(ancestors: AnyNode[], matches: (node: AnyNode) => boolean): AnyNode {
  // Searches from the inside out. Where nothing matches, the outermost node is taken, so the list
  // must not be empty.
  return ancestors.findLast(matches) ?? ancestors[0]!;
}
