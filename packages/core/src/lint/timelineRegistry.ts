/** Which compositions the scripts of a page give a timeline: what they put into `window.__timelines`. */
import type { AnyNode, Property } from 'acorn';
import { fullAncestor } from 'acorn-walk';
import { isRelativeReference } from '../references/projectPaths.ts';
import { isNamed, keyOf } from '../gsap/evaluate.ts';
import { keepFor, type ScriptBlock } from './codeBlocks.ts';
import type { LintContext } from './context.ts';
import { isLibraryAddress } from './elements.ts';

const REGISTRY = '__timelines';

export interface RegisteredTimelines {
  ids: ReadonlySet<string>;
  /** Some entry could not be followed, or a script not be read: any composition may have one. */
  open: boolean;
}

export const timelineRegistryOf = keepFor(({ elements, scripts, options }: LintContext): RegisteredTimelines => {
  const ids = new Set<string>();
  let open = elements.some((element) => {
    const source = element.tagName === 'script' ? (element.getAttribute('src')?.trim() ?? '') : '';
    const isOwn = (isRelativeReference(source) || /^\/(?!\/)/.test(source)) && !isLibraryAddress(source);
    return isOwn && !options.externalScripts?.some(({ attrs }) => attrs.includes(source));
  });
  for (const script of scripts) if (!readEntries(script, ids)) open = true;
  return { ids, open };
});

/** False where an entry's name cannot be told. */
function readEntries({ content, program }: ScriptBlock, ids: Set<string>): boolean {
  const tree = content.includes(REGISTRY) ? program() : null;
  if (!tree) return !content.includes(REGISTRY);
  let isFollowed = true;
  fullAncestor(tree, (node, _, ancestors) => {
    const names = isRegistry(node) ? namesGiven(node, ancestors.at(-2), ancestors.at(-3)) : [];
    if (!names) isFollowed = false;
    for (const name of names ?? []) ids.add(name);
  });
  return isFollowed;
}

/** `__timelines`, also as a member of `window`. */
function isRegistry(node: AnyNode): boolean {
  return isNamed(node, REGISTRY) || (node.type === 'MemberExpression' && isNamed(node.property, REGISTRY));
}

function namesGiven(registry: AnyNode, user: AnyNode | undefined, above: AnyNode | undefined): string[] | null {
  if (user?.type === 'MemberExpression' && user.object === registry) {
    if (above?.type !== 'AssignmentExpression' || above.left !== user) return [];
    if (!user.computed) return user.property.type === 'Identifier' ? [user.property.name] : null;
    return user.property.type === 'Literal' ? [String(user.property.value)] : null;
  }
  if (user?.type === 'AssignmentExpression' && user.left === registry) {
    // `const all = (window.__timelines ??= {})` fills it by another name.
    return above?.type === 'ExpressionStatement' ? namesOfObject(user.right) : null;
  }
  // `window.__timelines || {}`, `if (window.__timelines)`: read, not filled.
  return user?.type === 'CallExpression' || user?.type === 'VariableDeclarator' ? null : [];
}

function namesOfObject(value: AnyNode): string[] | null {
  if (value.type === 'LogicalExpression') return namesOfObject(value.right);
  if (value.type !== 'ObjectExpression') return null;
  const names = value.properties.map((property) =>
    property.type === 'Property' ? keyOf(property as Property) : undefined,
  );
  return names.every((name) => name !== undefined) ? names : null;
}
