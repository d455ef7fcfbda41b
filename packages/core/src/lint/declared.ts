/** Every style declaration of a page: those of its sheets, and those in elements. */
import type { Declaration, Rule as StyleRule } from 'postcss';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { splitStyleDeclarations } from '@vantora/parsers/html/styleDeclarations.ts';
import type { StyleBlock } from './codeBlocks.ts';

export interface Declared {
  /** Lower case. */
  property: string;
  value: string;
  important: boolean;
  text: string;
  /** The rule that it stands in, in a style sheet. */
  rule?: StyleRule;
  node?: Declaration;
  block?: StyleBlock;
  /** The element in whose inline style it stands. */
  element?: HtmlElement;
}

export function readDeclared(styles: readonly StyleBlock[], elements: readonly HtmlElement[]): Declared[] {
  const declared: Declared[] = [];
  for (const block of styles) {
    block.sheet()?.walkDecls((node) => {
      const rule = node.parent?.type === 'rule' ? (node.parent as StyleRule) : undefined;
      declared.push({
        property: node.prop.toLowerCase(),
        value: node.value,
        important: node.important === true,
        text: `${node.prop}: ${node.value}`,
        node,
        block,
        ...(rule ? { rule } : {}),
      });
    });
  }
  for (const element of elements) {
    for (const text of splitStyleDeclarations(element.getAttribute('style') ?? '')) {
      const colon = text.indexOf(':');
      if (colon === -1) continue;
      const [, value, important] = /^([^]*?)\s*(!\s*important)?$/i.exec(text.slice(colon + 1).trim())!;
      const property = text.slice(0, colon).trim();
      declared.push({
        property: property.toLowerCase(),
        value: value!,
        important: important !== undefined,
        text: text.trim(),
        element,
      });
    }
  }
  return declared;
}
