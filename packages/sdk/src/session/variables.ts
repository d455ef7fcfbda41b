/** A composition's variables in its text. A variable's value is the default that its declaration names. */
import { COMPOSITION_ATTRIBUTES as names, COMPOSITION_VARIABLE_TYPES } from '@vantora/core/contract/names.ts';
import {
  customProperty,
  mergeVariables,
  readVariables,
  type CompositionVariable,
} from '@vantora/core/contract/variables.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { setTagStyleProperty } from '@vantora/parsers/html/patchTag.ts';
import type { SessionPage } from './elements.ts';

/** Where declarations may stand; those of the root hold over the page's. */
const holdersOf = ({ page, root }: SessionPage): HtmlElement[] =>
  [...new Set([page.documentElement, root])].filter((holder): holder is HtmlElement => !!holder?.sourceCodeLocation);

export const declarationsOf = (page: SessionPage): CompositionVariable[] =>
  mergeVariables(...holdersOf(page).map(readVariables));

export function isDeclaration(value: unknown): value is CompositionVariable {
  const { id, type } = (value ?? {}) as Partial<CompositionVariable>;
  return typeof id === 'string' && id !== '' && COMPOSITION_VARIABLE_TYPES.some((known) => known === type);
}

/** In the place of the one with its id, else beside the others. Null takes it out. */
export function writeDeclaration(page: SessionPage, id: string, declaration: CompositionVariable | null): void {
  const holders = holdersOf(page);
  const owners = holders.filter((holder) => readVariables(holder).some((variable) => variable.id === id));
  const first = holders.find((holder) => holder.hasAttribute(names.variables)) ?? holders.at(-1);
  for (const holder of owners.length > 0 || !declaration || !first ? owners : [first]) {
    // Entries that are no declarations are the author's all the same.
    const all = readList(holder.getAttribute(names.variables));
    const at = all.findIndex((entry) => isDeclaration(entry) && entry.id === id);
    const list = all.toSpliced(at === -1 ? all.length : at, 1, ...(declaration ? [declaration] : []));
    page.setAttribute(holder, names.variables, list.length > 0 ? JSON.stringify(list) : null);
  }
}

/** Styles read a variable as a custom property of the root; what is no plain value has none. */
export function mirrorValue(page: SessionPage, id: string, value: unknown): void {
  const isPlain = typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean';
  const property = isPlain && value !== '' ? customProperty(id, value) : null;
  if (page.root) page.editTag(page.root, (tag) => setTagStyleProperty(tag, `--${id}`, property?.text ?? null));
}

function readList(text: string | null): unknown[] {
  try {
    const list: unknown = JSON.parse(text ?? '[]');
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}
