/** The tweens that a loop or a helper function makes: one for each time its call is reached. */
import type { AnyNode, ForStatement } from 'acorn';
import { ancestor, simple } from 'acorn-walk';
import { UNROLLED_ITERATIONS } from '../limits.ts';
import { isFunction, namesBoundBy } from './declarations.ts';
import { evaluateLiteralNode, isNamed, type Literal, type Names } from './evaluate.ts';
import { listLoopOf, listsThatChange, readRounds } from './listLoops.ts';
import { methodStart, type ReadScript } from './locateTweens.ts';
import { resolveTarget } from './targets.ts';
import { PROXY_PREFIX, UNRESOLVED_SELECTOR, type Provenance, type TweenCall } from './types.ts';

/**
 * One written call yields as many of these as there are places that reach it, and none where a
 * loop has no rounds.
 */
export interface ExpandedCall {
  call: TweenCall;
  names: Names;
  provenance?: Provenance;
  /** Offsets and rounds of the loops and calls that lead to it, outermost first: sorts tweens as they are run. */
  order: number[];
}

/**
 * One way of reaching a node: the names known there, the steps that led to it and the innermost
 * loop or call on that way.
 */
interface Place {
  names: Names;
  order: number[];
  provenance?: Provenance;
}

/**
 * First gathers where each helper is called, then follows every tween call from the outside in and
 * multiplies its places at each loop or helper. Each place that results becomes one tween, with
 * its selector read anew from the names known there.
 */
export function expandCalls({ ast, calls, declarations }: ReadScript): ExpandedCall[] {
  const sites = new Map<string, { node: AnyNode; given: AnyNode[]; ancestors: AnyNode[] }[]>();
  // Remembers the declarations of each body, which is entered once for every round.
  const locals = new Map<AnyNode, [string, AnyNode][]>();
  // Names used other than by calling them. The walk visits declared names as patterns, so a
  // helper's own declaration does not put it here.
  const handedOn = new Set<string>();
  const numbers = new Map<AnyNode, number>();
  /** Loops and calls of helpers count together, from 1. */
  const numberOf = (site: AnyNode) => {
    // A site keeps the number it got when first met, so the rounds of one loop share their
    // `callSite`.
    numbers.set(site, numbers.get(site) ?? numbers.size + 1);
    return numbers.get(site)!;
  };
  let changingLists: Set<string> | undefined;
  // The script is searched for changing lists on the first question, and the answer is kept for
  // the later ones.
  const isOnlyRead = (name: string) => !(changingLists ??= listsThatChange(ast)).has(name);

  ancestor(ast, {
    Identifier(node, _, ancestors) {
      const parent = ancestors.at(-2);
      if (parent?.type !== 'CallExpression' || parent.callee !== node) handedOn.add(node.name);
    },
    CallExpression(node, _, ancestors) {
      if (node.callee.type !== 'Identifier') return;
      const { name } = node.callee;
      // The walker goes on using its one array of ancestors, so a copy is needed; the slice also
      // leaves out the call itself.
      const site = { node, given: node.arguments, ancestors: ancestors.slice(0, -1) };
      sites.set(name, [...(sites.get(name) ?? []), site]);
    },
  });

  const localsOf = (body: AnyNode) => {
    const known = locals.get(body);
    if (known) return known;
    const found: [string, AnyNode][] = [];
    simple(body, {
      VariableDeclarator({ id, init }) {
        // Declarations that take a value apart, or that have no initial value, are passed over.
        if (id.type === 'Identifier' && init) found.push([id.name, init]);
      },
    });
    locals.set(body, found);
    return found;
  };

  const enter = (
    place: Place,
    body: AnyNode,
    given: [string, Literal | undefined][],
    provenance: Provenance,
    at: number,
    givenTables: [string, AnyNode][] = [],
  ): Place => {
    // Each round gets a copy, so that what one round assigns does not show in its siblings or in
    // the outer place.
    const values = new Map(place.names.values);
    const names = { values, tables: new Map([...place.names.tables, ...givenTables]) };
    // The given values come before the locals, whose initial values may use them: with `i` at 2,
    // `const x = i * 100` gives 200.
    for (const [name, value] of given) assign(values, name, value);
    for (const [name, init] of localsOf(body)) assign(values, name, evaluateLiteralNode(init, names));
    // Each level adds two numbers, the offset of the loop or call and then its round, which is
    // what `inOrderOfRunning` relies on.
    return { names, provenance, order: [...place.order, at, provenance.iteration] };
  };

  // The places that reach the innermost of these ancestors. `depth` counts the helper calls
  // followed so far.
  const placesOf = (ancestors: readonly AnyNode[], depth: number): Place[] => {
    // The way out when there are too many rounds: a single place without provenance, which leaves
    // the call as it is written.
    const asWritten: Place[] = [{ names: declarations.names, order: [] }];
    let places = asWritten;
    for (const [index, node] of ancestors.entries()) {
      const range = { start: node.start, end: node.end };
      if (node.type === 'ForStatement') {
        const loops = places.map((place) => readLoop(node, place.names));
        // Counted before any place is made. Three outer rounds around an inner loop of ten come to
        // 30; a loop that cannot be read counts as one.
        if (loops.reduce((sum, loop) => sum + (loop?.values.length ?? 1), 0) > UNROLLED_ITERATIONS) return asWritten;
        places = places.flatMap((place, at) => {
          const loop = loops[at];
          const round = (value: number, iteration: number) => {
            const provenance: Provenance = { kind: 'loop', callSite: numberOf(node), iteration, sourceRange: range };
            return enter(place, node.body, [[loop!.name, value]], provenance, node.start);
          };
          // A loop that cannot be read keeps its place, so its body counts once. One that is read
          // but has no rounds gives an empty list, and its tweens drop out.
          return loop ? loop.values.map(round) : [place];
        });
      }
      const list = listLoopOf(node, ancestors[index - 1]);
      if (list) {
        const range = { start: list.whole.start, end: list.whole.end };
        places = places.flatMap((place) => {
          const rounds = readRounds(list, place.names, isOnlyRead)?.map(({ values, tables }, iteration) => {
            const provenance: Provenance = {
              kind: 'loop',
              callSite: numberOf(list.whole),
              iteration,
              sourceRange: range,
            };
            return enter(place, list.body, values, provenance, range.start, tables);
          });
          return rounds ?? [place];
        });
        if (places.length > UNROLLED_ITERATIONS) return asWritten;
      }
      const helper = isFunction(node) ? nameOfFunction(node, ancestors[index - 1]) : null;
      // A helper that is also passed around as a value may run at places that cannot be told, so
      // its calls are not followed.
      const helperSites = helper === null || handedOn.has(helper) ? undefined : sites.get(helper);
      // The limit on depth also ends the search for a helper that calls itself, which would
      // otherwise go on for good.
      if (!isFunction(node) || !helperSites || depth > 3) continue;
      // Replaces the places found so far, because a helper runs where it is called, not where it
      // is declared. One call inside a loop of three rounds gives three places.
      places = helperSites.flatMap((site) =>
        placesOf(site.ancestors, depth + 1).map((place) => {
          const given = valuesGiven(node.params, site.given, place.names);
          const provenance: Provenance = {
            kind: 'helper',
            callSite: numberOf(site.node),
            iteration: 0,
            sourceRange: range,
          };
          return enter(place, node.body, given, provenance, site.node.start);
        }),
      );
      if (places.length > UNROLLED_ITERATIONS) return asWritten;
    }
    return places;
  };

  return calls.flatMap((call) =>
    placesOf(call.ancestors, 0).map(({ names, provenance, order: way }): ExpandedCall => {
      // The tween's own offset comes last and sorts the calls within one round.
      const order = [...way, methodStart(call)];
      if (!provenance || call.selector.startsWith(PROXY_PREFIX)) return { call, names, order, provenance };
      const target = resolveTarget(call.node.arguments[0], call.ancestors, declarations, names);
      const selector = target?.selector ?? UNRESOLVED_SELECTOR;
      // A copy, since the same call object serves every other place that reaches it.
      return { call: { ...call, selector, selectorPartial: target?.partial ?? false }, names, provenance, order };
    }),
  );
}

/**
 * The first step that differs decides. `[100, 0, 150]` comes before `[100, 1, 120]`, as round 0
 * ends before round 1 begins, whatever the last offsets say. A step that `b` lacks counts as 0,
 * and equal ways keep their order.
 */
export function inOrderOfRunning<Call extends Pick<ExpandedCall, 'order'>>(calls: readonly Call[]): Call[] {
  return calls.toSorted((a, b) => a.order.map((step, at) => step - (b.order[at] ?? 0)).find(Boolean) ?? 0);
}

/** What each parameter is given, or its default; nothing for one that takes its argument apart, or behind a spread. */
function valuesGiven(parameters: readonly AnyNode[], given: readonly AnyNode[], names: Names) {
  // Fills up from left to right, so that a default can use the parameters before it.
  const inside = new Map(names.values);
  const valueOf = (parameter: AnyNode, at: number) => {
    const hasDefault = parameter.type === 'AssignmentPattern';
    // From a spread onwards it is unknown which argument meets which parameter.
    const isSpread = given.slice(0, at + 1).some(({ type }) => type === 'SpreadElement');
    if (isSpread || (hasDefault ? parameter.left : parameter).type !== 'Identifier') return undefined;
    if (given[at] || !hasDefault) return evaluateLiteralNode(given[at], names);
    // For `(x, y = x * 2)` called with 5, `x` is already in `inside`, and `y` becomes 10.
    return evaluateLiteralNode(parameter.right, { ...names, values: inside });
  };
  return parameters.flatMap((parameter, at) =>
    namesBoundBy(parameter).map(({ name }): [string, Literal | undefined] => {
      assign(inside, name, valueOf(parameter, at));
      return [name, inside.get(name)];
    }),
  );
}

function assign(values: Map<string, Literal>, name: string, value: Literal | undefined): void {
  // An unknown value has to hide an outer one of the same name; left in place, the outer value
  // would pass for the inner.
  if (value === undefined) values.delete(name);
  else values.set(name, value);
}

function nameOfFunction(node: AnyNode, parent: AnyNode | undefined): string | null {
  if (node.type === 'FunctionDeclaration') return node.id?.name ?? null;
  // A function that is handed straight to a call has no name here, and so counts as no helper.
  return parent?.type === 'VariableDeclarator' && parent.id.type === 'Identifier' ? parent.id.name : null;
}

/** The numbers that a counting loop gives its variable; null where they cannot be told or are too many. */
function readLoop({ init, test, update }: ForStatement, names: Names): { name: string; values: number[] } | null {
  const declared = init?.type === 'VariableDeclaration' ? init.declarations[0] : undefined;
  const start = evaluateLiteralNode(declared?.init, names);
  if (declared?.id.type !== 'Identifier' || typeof start !== 'number') return null;
  const { name } = declared.id;
  // The variable has to stand on the left: `i < n` is read, `n > i` is not.
  const bound =
    test?.type === 'BinaryExpression' && isNamed(test.left, name) ? evaluateLiteralNode(test.right, names) : null;
  // A step of 0 is refused along with an unknown one, as the loop below would not move on.
  const step = readStep(update, name, names);
  if (test?.type !== 'BinaryExpression' || typeof bound !== 'number' || !step) return null;

  const goesOn: Record<string, (value: number) => boolean> = {
    '<': (value) => value < bound,
    '<=': (value) => value <= bound,
    '>': (value) => value > bound,
    '>=': (value) => value >= bound,
  };
  const check = goesOn[test.operator];
  const values: number[] = [];
  // From 0 with `i < 10` and `i += 4` come 0, 4 and 8. A comparison missing from the table, such
  // as `!==`, gives no rounds here and null at the end.
  for (let value = start; check?.(value); value += step) {
    // This also ends a loop that runs away from its bound, such as `i--` with `i < 3`.
    if (values.push(value) > UNROLLED_ITERATIONS) return null;
  }
  return check ? { name, values } : null;
}

function readStep(update: AnyNode | null | undefined, name: string, names: Names): number | null {
  if (update?.type === 'UpdateExpression' && isNamed(update.argument, name)) return update.operator === '++' ? 1 : -1;
  if (update?.type !== 'AssignmentExpression' || !isNamed(update.left, name)) return null;
  const step = evaluateLiteralNode(update.right, names);
  if (typeof step !== 'number') return null;
  // `i -= 2` gives -2, so the caller can add the step in either direction.
  return update.operator === '+=' ? step : update.operator === '-=' ? -step : null;
}
