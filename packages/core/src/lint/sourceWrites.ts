/** The places where a script gives an element another file: `clip.src = …`, `clip.setAttribute("src", …)`. */
import type { AnyNode } from 'acorn';
import { ancestor } from 'acorn-walk';
import { resolveTarget } from '../gsap/targets.ts';
import type { ScriptBlock } from './codeBlocks.ts';

/**
 * One write to one element; raw begins at start, so the two together give the written range.
 */
export interface SourceWrite {
  selector: string;
  operation: 'src_assignment' | 'set_attribute';
  /** As written. */
  raw: string;
  start: number;
}

export function readSourceWrites({ content, program, declarations }: ScriptBlock): SourceWrite[] {
  // The test ignores case because the setAttribute branch does too. Scripts that never mention src
  // are not analysed.
  const names = /\bsrc\b/i.test(content) ? declarations() : null;
  if (!names) return [];
  const writes: SourceWrite[] = [];
  const add = (operation: SourceWrite['operation'], node: AnyNode, object: AnyNode, ancestors: AnyNode[]) => {
    const target = resolveTarget(object, ancestors, names);
    // A target that cannot be resolved, or only in part, is dropped, so each selector stands for
    // the whole target.
    if (!target || target.partial) return;
    writes.push({ selector: target.selector, operation, raw: content.slice(node.start, node.end), start: node.start });
  };
  ancestor(program()!, {
    AssignmentExpression(node, _, ancestors) {
      const { left, operator } = node;
      const isSource =
        left.type === 'MemberExpression' && left.property.type === 'Identifier' && left.property.name === 'src';
      // Compound assignments do not count. The computed check keeps out `clip[src] = x`, where src
      // is a variable and not the property's name.
      if (operator === '=' && isSource && !left.computed) add('src_assignment', node, left.object, ancestors);
    },
    CallExpression(node, _, ancestors) {
      const { callee } = node;
      const [name] = node.arguments;
      if (callee.type !== 'MemberExpression' || callee.property.type !== 'Identifier') return;
      // `setAttribute("SRC", …)` counts as well; a name held in a variable does not.
      const isSource = name?.type === 'Literal' && String(name.value).toLowerCase() === 'src';
      if (callee.property.name === 'setAttribute' && isSource) add('set_attribute', node, callee.object, ancestors);
    },
  });
  return writes;
}
