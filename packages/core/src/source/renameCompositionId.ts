/*
 * Finds the id on the first element that carries the attribute, then replaces it by patterns over
 * the whole text, since styles and scripts name it too.
 */
import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
import { COMPOSITION_ATTRIBUTES } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';

const name = COMPOSITION_ATTRIBUTES.compositionId;

/** The page with another id for its composition, also in its styles and scripts. `id` needs no escaping anywhere. */
export function renameCompositionId(html: string, id: string): string {
  const before = parseComposition(html).querySelector(`[${name}]`)?.getAttribute(name);
  if (!before || before === id) return html;
  const old = escapePattern(before);
  // Covers attributes with plain or backslashed quotes, unquoted ones, bare selectors, and both
  // ways to reach into __timelines. The closing quote must follow directly, so renaming "intro"
  // leaves "intro-2" alone.
  return html
    .replaceAll(
      new RegExp(`(${name}\\s*=\\s*)(\\\\?["'])${old}\\2`, 'g'),
      (_, start, quote) => start + quote + id + quote,
    )
    .replaceAll(new RegExp(`(\\s${name}\\s*=\\s*)${old}(?=[\\s>])`, 'g'), (_, start) => `${start}"${id}"`)
    .replaceAll(new RegExp(`\\[${name}=${old}\\]`, 'g'), () => `[${name}=${/^[a-z_]/i.test(id) ? id : `"${id}"`}]`)
    .replaceAll(
      new RegExp(`(__timelines\\[\\s*)(["'\`])${old}\\2`, 'g'),
      (_, start, quote) => start + quote + id + quote,
    )
    .replaceAll(new RegExp(`__timelines\\.${old}(?![\\w$])`, 'g'), () => `__timelines["${id}"]`);
}
