/** Values that do not fit the variables a composition declares. */
import type { CompositionVariableType } from './names.ts';
import type { CompositionVariable, VariableValues } from './variables.ts';

/**
 * The kind decides which other fields there are; `actual` is a type's name in a mismatch, but the
 * value itself for an enum.
 */
export type VariableIssue =
  | { kind: 'undeclared'; variableId: string }
  | { kind: 'type-mismatch'; variableId: string; expected: CompositionVariableType; actual: string }
  | { kind: 'enum-out-of-range'; variableId: string; allowed: string[]; actual: string };

/** What each type takes. Fonts and pictures come as a text, or as a record with their name or address. */
const TAKES: Record<CompositionVariableType, readonly string[]> = {
  string: ['string'],
  number: ['number'],
  color: ['string'],
  boolean: ['boolean'],
  enum: ['string'],
  font: ['string', 'object'],
  image: ['string', 'object'],
};

/** A value of null stands for the declared default. */
export function validateVariables(declared: readonly CompositionVariable[], values: VariableValues): VariableIssue[] {
  // Of two declarations with the same id, the later one counts.
  const variables = new Map(declared.map((variable) => [variable.id, variable]));
  // Each value yields one issue at most, in the order of the values' keys. Whether it is declared
  // is asked before null is let through, so a null under an unknown name is still reported.
  return Object.entries(values).flatMap(([variableId, value]): VariableIssue[] => {
    const variable = variables.get(variableId);
    if (!variable) return [{ kind: 'undeclared', variableId }];
    if (value === null || value === undefined) return [];
    // For typeof an array is an 'object', which fonts and images take, and NaN is a 'number';
    // under names of their own, they fit no type.
    const actual = Array.isArray(value) ? 'array' : Number.isNaN(value) ? 'NaN' : typeof value;
    const { type: expected, options = [] } = variable;
    if (!TAKES[expected].includes(actual)) return [{ kind: 'type-mismatch', variableId, expected, actual }];
    const allowed = options.map((option) => option.value);
    // Only texts get this far for an enum. One without options allows nothing, so any text is
    // reported.
    if (expected !== 'enum' || allowed.includes(String(value))) return [];
    return [{ kind: 'enum-out-of-range', variableId, allowed, actual: String(value) }];
  });
}

/**
 * There is no default case: with a return type of string, a strict compiler objects when a new
 * kind has no message here.
 */
export function formatVariableValidationIssue(issue: VariableIssue): string {
  const name = `Variable "${issue.variableId}"`;
  switch (issue.kind) {
    case 'undeclared':
      return `${name} is not declared in data-composition-variables.`;
    case 'type-mismatch':
      return `${name} expected ${issue.expected}, got ${issue.actual}.`;
    case 'enum-out-of-range':
      return `${name} must be one of ${issue.allowed.map((value) => `"${value}"`).join(', ')} (got "${issue.actual}").`;
  }
}
