import { COMPOSITION_ATTRIBUTES as names } from './names.ts';
import { scenePathOf } from '../references/projectPaths.ts';
import { parseComposition } from './parseComposition.ts';

/** A film's scenes, of the files given with their texts: those that the film mounts, then those that only scenes mount. */
export function orderCompositionFiles(rootText: string, texts: ReadonlyMap<string, string>): string[] {
  const paths = [...texts.keys()];
  const mountedBy = (html: string, page: string) =>
    [...parseComposition(html).querySelectorAll(`[${names.compositionSrc}]`)].flatMap((host) => {
      const has = (path: string) => texts.has(path) && path !== page;
      const path = scenePathOf(host.getAttribute(names.compositionSrc)!, page, has);
      return path !== null && has(path) ? path : [];
    });
  const own = new Set(mountedBy(rootText, ''));
  const inner = new Set([...texts].flatMap(([page, html]) => mountedBy(html, page)));
  const nested = paths.filter((path) => inner.has(path) && !own.has(path));
  return [...paths.filter((path) => own.has(path)), ...(nested.length === paths.length ? [] : nested)];
}
