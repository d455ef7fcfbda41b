/** The variables that a composition declares, and the values they have in one place. */
import type { ElementView } from './elements.ts';
import {
  COMPOSITION_ATTRIBUTES as ATTRIBUTE,
  COMPOSITION_VARIABLE_TYPES,
  type CompositionVariableType,
} from './names.ts';

export interface CompositionVariable {
  id: string;
  type: CompositionVariableType;
  label: string;
  description?: string;
  default?: unknown;
  options?: { value: string; label: string }[];
  maxLength?: number;
  placeholder?: string;
  min?: number;
  max?: number;
  step?: number;
  unit?: string;
}

export type VariableValues = Record<string, unknown>;

/** The valid declarations of an element, in their order; whatever else the attribute holds is left out. */
export function readVariables(element: ElementView): CompositionVariable[] {
  const declared = parseJson(element.getAttribute(ATTRIBUTE.variables));
  return Array.isArray(declared) ? declared.filter(isVariable).map(withReadableOptions) : [];
}

/** A bare text is an option that is its own label; what is no option is left out. */
function withReadableOptions(variable: CompositionVariable): CompositionVariable {
  if (variable.options === undefined) return variable;
  const written: unknown[] = Array.isArray(variable.options) ? variable.options : [];
  const options = written.map((option) => (typeof option === 'string' ? { value: option, label: option } : option));
  return { ...variable, options: options.filter(isRecord) as CompositionVariable['options'] };
}

/** A later declaration of the same id replaces the earlier one, in its place. */
export function mergeVariables(...lists: CompositionVariable[][]): CompositionVariable[] {
  return [...new Map(lists.flat().map((variable) => [variable.id, variable])).values()];
}

/** What a mount gives to the variables of its sub-composition. */
export function readVariableValues(element: ElementView): VariableValues {
  const values = parseJson(element.getAttribute(ATTRIBUTE.variableValues));
  return isRecord(values) ? values : {};
}

/** Only declared variables have values: an override of another name changes nothing. */
export function resolveVariableValues(variables: CompositionVariable[], overrides: VariableValues): VariableValues {
  return Object.fromEntries(
    variables
      .map(({ id, default: usual }) => [id, (Object.hasOwn(overrides, id) ? overrides[id] : null) ?? usual] as const)
      .filter(([, value]) => value !== undefined && value !== null),
  );
}

/** A value as the text of an element, an address or a style: fonts give their name, pictures their address. */
export function variableText(value: unknown): string {
  if (isRecord(value)) return variableText(value.url ?? value.name ?? '');
  return typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean' ? String(value) : '';
}

/**
 * A variable as styles read it; null for an id that names no property. Words, colours, numbers and family names stand as
 * they are; any other text is quoted, so that it cannot take in what follows it.
 */
export function customProperty(id: string, value: unknown): { name: string; text: string } | null {
  if (!/^[\w\u0080-\uFFFF-]+$/.test(id)) return null;
  const words = variableText(value);
  // The slash of "rgb(0 0 0 / 50%)".
  const plain =
    /^(?:[\w#%., ()+-]|(?<=\([^()]*)\/(?=[^()]*\)))+$/.test(words) &&
    (words.match(/\(/g)?.length ?? 0) === (words.match(/\)/g)?.length ?? 0);
  const text = plain
    ? words
    : `"${words.replaceAll(/["\\\n\r\f<]/g, (character) => `\\${character.charCodeAt(0).toString(16)} `)}"`;
  return { name: `--${id}`, text };
}

/**
 * The style of a composition's root. The editor writes the defaults into it too, where they would hold over any value that
 * is given.
 */
export function withoutDefaults(style: string, variables: readonly CompositionVariable[]): string {
  const written = variables.flatMap(({ id, default: usual }) =>
    [customProperty(id, usual)?.text, variableText(usual)].map((text) => `; --${id}: ${text};`),
  );
  const rest = written.reduce((left, one) => left.replace(one, ';'), `; ${style};`);
  return rest.slice(1, -1).trim();
}

function isVariable(value: unknown): value is CompositionVariable {
  return (
    isRecord(value) &&
    typeof value.id === 'string' &&
    value.id !== '' &&
    COMPOSITION_VARIABLE_TYPES.some((type) => type === value.type)
  );
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

function parseJson(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}
