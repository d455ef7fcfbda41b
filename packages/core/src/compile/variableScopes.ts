/*
 * Walks the page from its root element down, passing along the values in force, the values given
 * from above and the folder that addresses start from. At an element that declares variables, the
 * given values are resolved against the declarations, recorded for scripts and turned into a
 * numbered rule of custom properties. Texts and media sources are then filled from the nearest
 * value of each name. Rules, values and warnings gather in collections shared by the whole walk,
 * and generated text is charged to the budget on the way.
 */
import { type HtmlDocument, type HtmlElement, parseHtmlFragment } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import {
  customProperty,
  readVariables,
  readVariableValues,
  resolveVariableValues,
  variableText,
  withoutDefaults,
  type CompositionVariable,
  type VariableValues,
} from '../contract/variables.ts';
import { MOUNT_ATTR, ORIGINAL_COMPOSITION_ID_ATTR, VARIABLE_SCOPE_ATTR } from '../marks.ts';
import { folderOf } from '../references/projectPaths.ts';
import { rebaseReference, type Rebase } from '../references/rebaseReferences.ts';
import type { RenderBudget } from './renderBudget.ts';

/**
 * Passed down by copying, so what one branch declares or is given does not reach its siblings.
 */
interface Scope {
  values: VariableValues;
  /** What has been given for the compositions from here down. */
  overrides: VariableValues;
  /** The folder of the file that the element is written in. */
  folder: string;
}

/**
 * Gives every composition its variables: as custom properties, and in the texts and addresses that name them. Answers the
 * rules, by composition the values for its scripts, and what the page is to say of values that could not be taken.
 */
export function applyVariables(
  page: HtmlDocument,
  pageValues: VariableValues,
  { budget, rebase }: { budget: RenderBudget; rebase: Omit<Rebase, 'from'> },
) {
  const rules: string[] = [];
  const values = new Map<HtmlElement, VariableValues>();
  // A set, so that a composition mounted several times with the same wrong value is reported once.
  const warnings = new Set<string>();

  const declare = (element: HtmlElement, overrides: VariableValues): VariableValues => {
    const declared = readVariables(element);
    // A copy, since refused values are deleted from it while siblings still read the same
    // overrides.
    const given = { ...overrides };
    for (const variable of declared) {
      const warning = unknownOption(element, variable, given[variable.id]);
      if (warning === null) continue;
      warnings.add(warning);
      // With options "red" and "blue", a given "green" is dropped here, so the resolving below
      // sees no value for that variable.
      delete given[variable.id];
    }
    const own = resolveVariableValues(declared, given);
    values.set(element, own);
    // What a host sets without a declaration reaches no script, but the styles may ask for it.
    const others = Object.entries(given).filter(
      ([id, value]) => value !== null && !declared.some((one) => one.id === id),
    );
    const declarations = [...Object.entries(own), ...others].flatMap(([id, value]) => {
      const property = customProperty(id, value);
      return property ? `${property.name}: ${property.text};` : [];
    });
    const named = `[${ATTRIBUTE.compositionId}]`;
    // The declaring element may be a host with the composition inside it. An inline custom
    // property on that root would win over the one inherited from the host's rule, so its style is
    // adjusted before the rule is written.
    const root = element.matches(named) ? element : element.querySelector(named);
    if (root?.hasAttribute('style')) root.setAttribute('style', withoutDefaults(root.getAttribute('style')!, declared));
    if (declarations.length > 0) {
      // Taken before the push, so the first rule is "1" and the number in the attribute matches
      // the one in the selector.
      const number = String(rules.length + 1);
      element.setAttribute(VARIABLE_SCOPE_ATTR, number);
      rules.push(`[${VARIABLE_SCOPE_ATTR}="${number}"] { ${declarations.join(' ')} }`);
      budget.chargeGenerated('composition variables', rules.at(-1)!.length);
    }
    return own;
  };

  const bind = (element: HtmlElement, { values: known, overrides, folder }: Scope) => {
    const text = element.getAttribute(ATTRIBUTE.variableText)?.trim();
    // An own-property check, so a variable named "toString" is not found on the object's
    // prototype.
    if (text && Object.hasOwn(known, text)) {
      say(element, variableText(known[text]));
      budget.chargeGenerated('composition variables', element.textContent.length);
    }
    const source = element.getAttribute(ATTRIBUTE.variableSource)?.trim();
    const address = source && Object.hasOwn(known, source) ? variableText(known[source]) : '';
    if (address === '') return;
    // A default is written in the scene's file, and leads from there.
    const from = Object.hasOwn(overrides, source!) ? rebase.to : folder;
    element.setAttribute('src', rebaseReference({ address }, { ...rebase, from }));
    budget.chargeGenerated('variable media sources', address.length);
  };

  // The order matters: the folder changes first, since a default in this file leads from there;
  // the element's declarations come next, so that it can use its own variables; what it gives to
  // others is read last.
  const enter = (element: HtmlElement, outer: Scope) => {
    const file = element.getAttribute(ATTRIBUTE.compositionFile);
    const scope = file === null ? outer : { ...outer, folder: folderOf(file) };
    const own = element.hasAttribute(ATTRIBUTE.variables) ? declare(element, scope.overrides) : null;
    // Inner values cover outer ones of the same name, while the other outer names stay visible to
    // the elements below.
    const within = own ? { ...scope, values: { ...scope.values, ...own } } : scope;
    bind(element, within);
    const givesValues = element.hasAttribute(MOUNT_ATTR) || element.hasAttribute(ATTRIBUTE.variableValues);
    // Replaces the overrides instead of merging them: under a host that gives { title: "B" }, an
    // outer { title: "A", color: "red" } no longer counts as given. The host itself was still
    // resolved with the outer ones.
    const inner = givesValues ? { ...within, overrides: readVariableValues(element) } : within;
    // Read after binding, because a bound text may have replaced the children.
    for (const child of element.children) enter(child, inner);
  };
  enter(page.documentElement, { values: {}, overrides: pageValues, folder: rebase.to });
  return { rules, values, warnings: [...warnings] };
}

/** What says it already keeps its lines and its bold words; a line feed begins another line. */
function say(element: HtmlElement, text: string): void {
  const letters = (words: string) => words.replaceAll(/\s+/g, '');
  // White space is left out of the comparison, so "Big\nnews" equals a heading with "Big", a line
  // break element and a bold "news", and its markup survives. An empty text skips this and clears
  // the element.
  if (letters(text) !== '' && letters(text) === letters(element.textContent)) return;
  element.textContent = text;
  if (!text.includes('\n')) return;
  // Ampersands are escaped first, or the "&lt;" made from "<" would be escaped again. "a<b\nc"
  // becomes "a&lt;b<br>c". The span below is there for parsing; just its contents are moved over.
  const lines = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('\n', '<br>');
  element.textContent = '';
  element.append(...parseHtmlFragment(`<span>${lines}</span>`)[0]!.childNodes);
}

function unknownOption(element: HtmlElement, variable: CompositionVariable, value: unknown): string | null {
  // Options are compared strictly, so the number 1 does not match an option "1". An enum without a
  // list of options refuses any value but null and undefined.
  const options = Array.isArray(variable.options) ? variable.options.map((option) => option?.value) : [];
  if (variable.type !== 'enum' || value === undefined || value === null || options.some((one) => one === value))
    return null;
  const label =
    element.getAttribute(ORIGINAL_COMPOSITION_ID_ATTR) ?? element.getAttribute(ATTRIBUTE.compositionId) ?? 'root';
  const usual = variable.default === undefined ? 'the composition default' : JSON.stringify(variable.default);
  return (
    `[vantora] runtime_unknown_enum_value: ${label} variable "${variable.id}" got ${JSON.stringify(value)}, which is not a ` +
    `declared option (${options.join(', ')}). Rendering ${usual} instead.`
  );
}
