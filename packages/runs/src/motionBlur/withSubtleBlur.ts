import { COMPOSITION_ATTRIBUTES } from '@vantora/core/contract/names.ts';

const attributes = ' data-motion-blur="on" data-motion-blur-events="on"';
/** Comments, scripts and styles are taken whole, so that no tag is found inside one. */
const tags = /<!--[\s\S]*?-->|<(script|style)\b[\s\S]*?<\/\1\s*>|<([a-z][^\s/>]*)((?:"[^"]*"|'[^']*'|[^"'>])*)>/gi;

/** The page with a little motion blur on its root; nothing where it has none, or the root has been told already. */
export function withSubtleBlur(html: string): string | undefined {
  for (const { 2: name, 3: rest, index } of html.matchAll(tags)) {
    const names = rest
      ?.replace(/"[^"]*"|'[^']*'/g, '')
      .toLowerCase()
      .split(/[\s=/]+/);
    if (!names?.includes(COMPOSITION_ATTRIBUTES.compositionId)) continue;
    const at = index + 1 + name!.length;
    return names.includes('data-motion-blur') ? undefined : html.slice(0, at) + attributes + html.slice(at);
  }
  return undefined;
}
