/*
 * Sorts a script by its type attribute, trimmed and in lower case; a missing or empty type counts
 * as classic.
 */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';

export function kindOfScript(script: HtmlElement): 'classic' | 'module' | 'importmap' | 'data' {
  const type = script.getAttribute('type')?.trim().toLowerCase() ?? '';
  if (type === 'module' || type === 'importmap') return type;
  return type === '' || /^(?:text|application)\/(?:x-)?(?:java|ecma)script$/.test(type) ? 'classic' : 'data';
}
