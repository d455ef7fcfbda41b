import { ancestor } from 'acorn-walk';
import { isFunction } from '../gsap/declarations.ts';
import { evaluateLiteralNode, isNamed } from '../gsap/evaluate.ts';
import { entryOf } from '../gsap/locateTweens.ts';
import { resolveTarget } from '../gsap/targets.ts';
import type { ScriptBlock } from './codeBlocks.ts';
import { parseSelectors } from './rootSelector.ts';

/** The selectors that a script makes invisible with `gsap.set` as the page loads, also through a variable or a list. */
export function hiddenByScript({ content, program, declarations }: ScriptBlock): string[] {
  const names = /\bgsap\s*\.\s*set\b/.test(content) ? declarations() : null;
  if (!names) return [];
  const hidden: string[] = [];
  ancestor(program()!, {
    CallExpression({ callee, arguments: [target, vars] }, _, ancestors) {
      const isSet =
        callee.type === 'MemberExpression' && isNamed(callee.object, 'gsap') && isNamed(callee.property, 'set');
      if (!isSet || !['opacity', 'autoAlpha'].some((name) => evaluateLiteralNode(entryOf(vars, name)) === 0)) return;
      // A callback runs later, if at all; a function that is called on the spot is no callback.
      const isLater = ancestors.some((node, at) => {
        const around = ancestors[at - 1];
        return isFunction(node) && !(around?.type === 'CallExpression' && around.callee === node);
      });
      // One of many, as in `cards[0]`, is not all that their selector finds.
      const found = isLater || target?.type === 'MemberExpression' ? null : resolveTarget(target, ancestors, names);
      if (found && !found.partial) hidden.push(...(parseSelectors(found.selector) ?? []).map(String));
    },
  });
  return hidden;
}
