import type { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { ownElements } from './renameIds.ts';
import type { Mount } from './scene.ts';

const KEYFRAMES = /@(?:-webkit-)?keyframes\s+([\w-]+)\s*(\{(?:[^{}]*\{[^{}]*\})*[^{}]*\})/gi;
/** Where a style names them. */
const NAMED = /(?:@(?:-webkit-)?keyframes\s+|(?<![\w-])(?:-webkit-)?animation(?:-name)?\s*:)[^;{}]*/gi;

/**
 * All sheets of a page share the names of their keyframes, and the last of a name would move every scene. Those of a scene
 * get a name of their own where another one, or the film, means something else by it.
 */
export function renameSharedKeyframes(page: HtmlDocument, mounts: readonly Mount[]): void {
  const known = new Map(page.querySelectorAll('style').flatMap(({ textContent }) => keyframesIn(textContent)));
  for (const [number, scene] of [...new Set(mounts.map((mount) => mount.scene))].entries()) {
    const own = new Map(scene.sheets.flatMap(({ textContent }) => keyframesIn(textContent)));
    const shared = [...own].flatMap(([name, steps]) => ((known.get(name) ?? steps) === steps ? [] : [name]));
    for (const [name, steps] of own) if (!known.has(name)) known.set(name, steps);
    if (shared.length === 0) continue;

    const names = new RegExp(String.raw`(?<![\w-])(?:${shared.join('|')})(?![\w-])`, 'g');
    const renamed = (css: string) => css.replaceAll(NAMED, (part) => part.replaceAll(names, `$&--${number + 1}`));
    for (const sheet of scene.sheets) if (sheet.textContent !== '') sheet.textContent = renamed(sheet.textContent);
    for (const { root } of mounts.filter((mount) => mount.scene === scene)) {
      for (const element of ownElements(root)) {
        const style = element.getAttribute('style');
        if (style?.includes('animation')) element.setAttribute('style', renamed(style));
      }
    }
  }
}

const keyframesIn = (css: string): [name: string, steps: string][] =>
  [...css.matchAll(KEYFRAMES)].map(([, name, steps]) => [name!, steps!.replaceAll(/\s+/g, '')]);
