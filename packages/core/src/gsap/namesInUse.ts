/** Whether a tween's text would run in another script. One name that is not there stops all of that script. */
import type { AnyNode } from 'acorn';
import { ancestor, full } from 'acorn-walk';
import MagicString from 'magic-string';
import { isFunction, namesInside, readDeclarations } from './declarations.ts';
import { evaluateLiteralNode } from './evaluate.ts';
import { parseForWrite } from './scriptPatch.ts';
import type { GsapWriteParse, TweenCall } from './types.ts';

const EVERYWHERE = new Set(['Math', 'Number', 'Infinity', 'undefined', 'gsap', 'window', 'document']);

/**
 * The text of a call behind its target, for a script that has only some of the names around it: the constants among the
 * others are written as their values. Null where it needs one that is no constant.
 */
export function valuesForOtherScript(
  script: string,
  { ast }: GsapWriteParse,
  { node, ancestors: around }: TweenCall,
  isKnown: (name: string) => boolean,
): string | null {
  const declarations = readDeclarations(ast);
  const names = namesInside(declarations.names, around);
  const text = new MagicString(script);
  const written: AnyNode[] = [];
  let isWhole = true;
  for (const given of node.arguments.slice(1))
    ancestor(given, {
      Identifier(used, _, ancestors) {
        if (EVERYWHERE.has(used.name) || declarations.find(used.name, ancestors) || isKnown(used.name)) return;
        if (written.some(({ start, end }) => start <= used.start && used.end <= end)) return;
        // `look.colors[1]` has a value, and `look` has none.
        const at = ancestors.findLastIndex((one) => evaluateLiteralNode(one, names) !== undefined);
        const [constant, parent] = [ancestors[at], ancestors[at - 1]];
        // A callback may read or write an entry of a table that changes while the film plays.
        const mayChange = constant !== used && ancestors.some(isFunction);
        if (!constant || mayChange || ancestors.slice(at, -1).some(({ type }) => type !== 'MemberExpression')) {
          isWhole = false;
          return;
        }
        const value = JSON.stringify(evaluateLiteralNode(constant, names)).replaceAll('<', String.raw`\u003c`);
        const key = parent?.type === 'Property' && parent.shorthand ? `${used.name}: ` : '';
        const isBare = parent?.type === 'Property' || (parent?.type !== 'MemberExpression' && !value.startsWith('-'));
        text.overwrite(constant.start, constant.end, key + (isBare ? value : `(${value})`));
        written.push(constant);
      },
    });
  return isWhole ? text.slice(node.arguments[0]!.end, node.end) : null;
}

/** Whether the script itself declares a name for the place where new tweens are written. */
export function declaresBesideTimeline(script: string, name: string): boolean {
  const parse = parseForWrite(script);
  if (!parse) return false;
  const { start, end } = parse.timelineDeclaration ?? parse.ast;
  const around: AnyNode[] = [];
  full(parse.ast, (node) => {
    if (node.start <= start && end <= node.end) around.unshift(node);
  });
  return readDeclarations(parse.ast).find(name, around) !== undefined;
}
