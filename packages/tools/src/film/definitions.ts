import { parse } from 'acorn';
import { analyze } from 'eslint-scope';

interface Range {
  start: number;
  end: number;
}

const holds = (outer: Range, inner: Range) => outer.start <= inner.start && inner.end <= outer.end;

/** For each name that the script reads: where it does, and the declarations or functions that give it its value. */
function readsOf(script: string): { at: Range; definitions: Range[] }[] {
  const tree = parse(script, {
    ecmaVersion: 'latest',
    sourceType: 'module',
    allowReturnOutsideFunction: true,
    ranges: true,
  });
  const { scopes } = analyze(tree as Parameters<typeof analyze>[0], { ecmaVersion: 2022, sourceType: 'module' });
  const rangeOf = (node: unknown): Range => ({ start: (node as Range).start, end: (node as Range).end });
  return scopes
    .flatMap(({ references }) => references.filter((reference) => reference.isRead()))
    .map(({ identifier, resolved }) => ({
      at: rangeOf(identifier),
      definitions: (resolved?.defs ?? []).flatMap(({ type, node, parent }) =>
        type === 'Variable' ? rangeOf(parent) : type === 'FunctionName' ? rangeOf(node) : [],
      ),
    }));
}

/** What a piece of a script needs of the rest of it, also through other definitions. None in one that does not parse. */
export function definitionFinder(script: string): (range: Range) => Range[] {
  let reads: ReturnType<typeof readsOf> = [];
  try {
    reads = readsOf(script);
  } catch {
    // The linter tells of that.
  }
  return (range) => {
    const found = new Map<number, Range>([[-1, range]]);
    for (const needy of found.values())
      for (const definition of reads.filter(({ at }) => holds(needy, at)).flatMap(({ definitions }) => definitions))
        if (!holds(range, definition) && !found.has(definition.start)) found.set(definition.start, definition);
    return [...found.values()].slice(1).toSorted((a, b) => a.start - b.start);
  };
}
