/** Whether a tween's text would run in another script. One name that is not there stops all of that script. */
import type { AnyNode } from 'acorn';
import { ancestor, full } from 'acorn-walk';
import { readDeclarations } from './declarations.ts';
import { parseForWrite } from './scriptPatch.ts';
import type { GsapWriteParse, TweenCall } from './types.ts';

const EVERYWHERE = new Set(['Math', 'Number', 'Infinity', 'undefined', 'gsap', 'window', 'document']);

/** The names that a call's values take from around it. */
export function namesUsedBy({ ast }: GsapWriteParse, { node }: TweenCall): string[] {
  const declarations = readDeclarations(ast);
  const names: string[] = [];
  for (const given of node.arguments.slice(1))
    ancestor(given, {
      Identifier({ name }, _, ancestors) {
        if (!EVERYWHERE.has(name) && !declarations.find(name, ancestors)) names.push(name);
      },
    });
  return names;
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
