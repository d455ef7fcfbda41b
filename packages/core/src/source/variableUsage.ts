/** Which variables a composition's script reads. */
import type { AnyNode } from 'acorn';
import { ancestor, fullAncestor } from 'acorn-walk';
import { keyOf } from '../gsap/evaluate.ts';
import { parseScript } from '../gsap/locateTweens.ts';

export interface VariableUsage {
  /** In the order of their first use. */
  usedIds: string[];
  /** Some read could not be followed: any variable may be in use. */
  scanIncomplete: boolean;
}

/**
 * Works in two passes: the first finds the calls of `getVariables` and the names that hold their
 * result, the second follows those names. A script that cannot be parsed counts as incomplete, not
 * as one without variables.
 */
export function scanVariableUsage(script: string): VariableUsage {
  const program = parseScript(script);
  if (!program) return { usedIds: [], scanIncomplete: true };
  const reads: { id: string; at: number }[] = [];
  const holders = new Set<string>();
  let scanIncomplete = false;

  // An empty list still counts as followed, as for `const {} = getVariables()`; only null means
  // that the object got away.
  const read = (node: AnyNode, parent: AnyNode | undefined): boolean => {
    const ids = idsReadBy(node, parent);
    for (const id of ids ?? []) reads.push({ id, at: node.start });
    return ids !== null;
  };
  ancestor(program, {
    CallExpression(node, _, ancestors) {
      const { callee } = node;
      const name = callee.type === 'MemberExpression' ? callee.property : callee;
      if (name.type !== 'Identifier' || name.name !== 'getVariables') return;
      // The last ancestor is the node itself, so its parent is the one before.
      const parent = ancestors.at(-2);
      if (parent?.type === 'VariableDeclarator' && parent.id.type === 'Identifier') holders.add(parent.id.name);
      else if (!read(node, parent)) scanIncomplete = true;
    },
  });
  if (holders.size > 0) {
    fullAncestor(program, (node, _, ancestors) => {
      if (node.type !== 'Identifier' || !holders.has(node.name)) return;
      const parent = ancestors.at(-2);
      // Places where the name is written but the variables are not read: its declaration, `x.v`
      // and `{ v: 1 }`. The short form `{ v }` does hand the object on.
      const isName =
        (parent?.type === 'VariableDeclarator' && parent.id === node) ||
        (parent?.type === 'MemberExpression' && parent.property === node && !parent.computed) ||
        (parent?.type === 'Property' && parent.key === node && !parent.computed && !parent.shorthand);
      if (!isName && !read(node, parent)) scanIncomplete = true;
    });
  }
  // The second pass adds its reads after those of the first, so they are sorted by position before
  // repeats are dropped.
  const ids = reads.toSorted((a, b) => a.at - b.at).map(({ id }) => id);
  return { usedIds: [...new Set(ids)], scanIncomplete };
}

/** The ids that are taken from the variables right where they stand; null where they are handed on. */
function idsReadBy(node: AnyNode, parent: AnyNode | undefined): string[] | null {
  if (parent?.type === 'MemberExpression' && parent.object === node) {
    // `v.title` and `v["title"]` both give `title`; `v[key]` gives null.
    if (!parent.computed) return parent.property.type === 'Identifier' ? [parent.property.name] : null;
    return parent.property.type === 'Literal' ? [String(parent.property.value)] : null;
  }
  if (parent?.type !== 'VariableDeclarator' || parent.id.type !== 'ObjectPattern') return null;
  const keys = parent.id.properties.map((property) =>
    property.type === 'Property' ? keyOf(property as never) : undefined,
  );
  // One key that cannot be told, such as the rest in `{ a, ...others }`, makes the whole pattern
  // null, and `a` is not reported either.
  return keys.every((key) => key !== undefined) ? keys : null;
}
