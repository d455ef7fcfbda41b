import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';

const TYPED_LOOKS = new Set(['font-weight', 'font-style', 'text-decoration-line', 'color', '-webkit-text-fill-color']);

/** Some words of a text that a person has given another look: a part of it, and nothing by itself. */
export function isStyledRun(element: Element): boolean {
  if (!(element instanceof HTMLSpanElement) || element.style.length === 0) return false;
  const isPlain = element.getAttributeNames().every((name) => name === 'style' || name === names.editId);
  return isPlain && [...element.style].every((name) => TYPED_LOOKS.has(name));
}
