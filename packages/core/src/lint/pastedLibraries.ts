/** Library code that was pasted into a script: what it does is no choice of the page's author. */
import { parse, type AnyNode, type CallExpression, type Comment, type Program } from 'acorn';
import { full } from 'acorn-walk';
import { isNamed } from '../gsap/evaluate.ts';
import type { ScriptBlock } from './codeBlocks.ts';

/**
 * Tested first on the whole text and later on each comment, as the words may also stand in a
 * string.
 */
const BANNER = /\bGSAP\b|\binlined:/;

export interface CodeRange {
  start: number;
  end: number;
}

/**
 * Returns the range of the first module wrapper after each comment that names a library. The
 * comment itself lies outside of the range.
 */
export function findPastedLibraries({ content }: ScriptBlock): CodeRange[] {
  // Spares the costly parse: without both words no range can come out.
  if (!BANNER.test(content) || !content.includes('define')) return [];
  const comments: Comment[] = [];
  let program: Program;
  try {
    program = parse(content, { ecmaVersion: 'latest', sourceType: 'script', onComment: comments });
  } catch {
    // A script with a syntax error, or with import or export, has no ranges.
    return [];
  }
  const wrappers: CallExpression[] = [];
  full(program, (node) => {
    if (node.type === 'CallExpression' && isModuleWrapper(node)) wrappers.push(node);
  });
  const introduced = comments
    .filter(({ value }) => BANNER.test(value))
    .map(({ end }) => wrappers.filter(({ start }) => start >= end).toSorted((a, b) => a.start - b.start)[0])
    .filter((wrapper) => wrapper !== undefined);
  // Two such comments before one wrapper find the same node, and the Set keeps it once.
  return [...new Set(introduced)].map(({ start, end }) => ({ start, end }));
}

/** `(function (global, factory) { … define.amd … })(this, function (exports) { … })`. */
function isModuleWrapper({ callee, arguments: given }: CallExpression): boolean {
  if (callee.type !== 'FunctionExpression' || given.length !== 2) return false;
  if (given[0]!.type !== 'ThisExpression' || given[1]!.type !== 'FunctionExpression') return false;
  let asksForModules = false;
  // The search goes through the wrapper's own body, not the library function that is passed to it.
  full(callee.body, (node: AnyNode) => {
    asksForModules ||=
      node.type === 'MemberExpression' && isNamed(node.object, 'define') && isNamed(node.property, 'amd');
  });
  return asksForModules;
}
