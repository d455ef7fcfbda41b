import { type HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import {
  readVariables,
  readVariableValues,
  resolveVariableValues,
  variableText,
  type VariableValues,
} from '../contract/variables.ts';
import { MOUNT_ATTR, VARIABLE_SCOPE_ATTR } from '../marks.ts';

/**
 * Gives every composition its variables: as custom properties, and in the texts and addresses that name them. Answers the
 * rules and, by composition, the values for its scripts.
 */
export function applyVariables(
  page: HtmlDocument,
  pageValues: VariableValues,
): { rules: string[]; values: Map<HtmlElement, VariableValues> } {
  const rules: string[] = [];
  const values = new Map<HtmlElement, VariableValues>();
  const enter = (element: HtmlElement, outer: VariableValues, overrides: VariableValues) => {
    let scope = outer;
    if (element.hasAttribute(ATTRIBUTE.variables)) {
      scope = resolveVariableValues(readVariables(element), overrides);
      values.set(element, scope);
      const declarations = Object.entries(scope).flatMap(([id, value]) => declaration(id, value));
      if (declarations.length > 0) {
        const number = String(rules.length + 1);
        element.setAttribute(VARIABLE_SCOPE_ATTR, number);
        rules.push(`[${VARIABLE_SCOPE_ATTR}="${number}"] { ${declarations.join(' ')} }`);
      }
    }
    bindElement(element, scope);
    const givesValues = element.hasAttribute(MOUNT_ATTR) || element.hasAttribute(ATTRIBUTE.variableValues);
    const given = givesValues ? readVariableValues(element) : overrides;
    for (const child of element.children) enter(child, scope, given);
  };
  enter(page.documentElement, {}, pageValues);
  return { rules, values };
}

function bindElement(element: HtmlElement, scope: VariableValues): void {
  const text = element.getAttribute(ATTRIBUTE.variableText)?.trim();
  if (text && Object.hasOwn(scope, text)) element.textContent = variableText(scope[text]);
  const source = element.getAttribute(ATTRIBUTE.variableSource)?.trim();
  if (source && Object.hasOwn(scope, source)) element.setAttribute('src', variableText(scope[source]));
}

/** Words, colours, numbers and family names stand as they are; any other text is quoted, so that it cannot end the rule. */
function declaration(id: string, value: unknown): string[] {
  if (!/^[\w-]+$/.test(id)) return [];
  const text = variableText(value);
  const plain = /^[\w#%., ()+-]+$/.test(text) && (text.match(/\(/g)?.length ?? 0) === (text.match(/\)/g)?.length ?? 0);
  const written = plain
    ? text
    : `"${text.replaceAll(/["\\\n\r\f<]/g, (character) => `\\${character.charCodeAt(0).toString(16)} `)}"`;
  return [`--${id}: ${written};`];
}
