import { full } from 'acorn-walk';
import type { ScriptBlock } from './codeBlocks.ts';

export interface ShaderText {
  text: string;
  /** Where its first character stands in the script. */
  start: number;
  /** Nothing in it is written with a backslash, so places in it are places in the script. */
  isExact: boolean;
}

const SHADER = /\bvoid\s+main\s*\(/;

/** Shader programs that a script holds as texts. */
export function findShaders({ content, program }: ScriptBlock): ShaderText[] {
  const tree = SHADER.test(content) ? program() : null;
  if (!tree) return [];
  const shaders: ShaderText[] = [];
  const add = (text: string, start: number) => {
    if (SHADER.test(text)) shaders.push({ text, start, isExact: content.startsWith(text, start) });
  };
  full(tree, (node) => {
    if (node.type === 'Literal' && typeof node.value === 'string') add(node.value, node.start + 1);
    if (node.type === 'TemplateLiteral' && node.expressions.length === 0)
      add(node.quasis[0]!.value.cooked ?? '', node.start + 1);
  });
  return shaders.toSorted((a, b) => a.start - b.start);
}
