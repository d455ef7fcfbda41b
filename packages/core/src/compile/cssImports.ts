import { folderOf, isRelativeReference, rebaseCssUrls, resolveProjectPath, type Rebase } from './assetPaths.ts';

const IMPORT = /@import\s+(?:url\(\s*(?:"([^"]*)"|'([^']*)'|([^\s"')]+))\s*\)|"([^"]*)"|'([^']*)')([^;]*);/gi;
const COMMENT = /\/\*[^]*?\*\//g;
/** Thirty sheets that each import the next one twice would never end. */
const MOST_IMPORTS = 200;

interface Sheets {
  readText: (path: string) => Promise<string | null>;
  /** The page's folder: where all addresses lead from in the end. */
  to: string;
  has?: Rebase['has'];
}

/**
 * A style sheet of the project with the sheets that it imports in their places. One that imports itself, however far
 * around, is left out there; one that cannot be read stays as it is written.
 */
export async function inlineCssImports(
  css: string,
  path: string,
  sheets: Sheets,
  chain: string[] = [],
  left = { imports: MOST_IMPORTS },
): Promise<string> {
  const aside: string[] = [];
  const setAside = (text: string) => `/*__vna_import_${aside.push(text) - 1}__*/`;
  let text = css.replace(COMMENT, setAside); // an import in a comment is none

  for (const match of [...text.matchAll(IMPORT)]) {
    const address = match.slice(1, 6).find((form) => form !== undefined) ?? '';
    const file = isRelativeReference(address)
      ? resolveProjectPath(folderOf(path), address.replace(/[?#].*$/, ''))
      : null;
    if (file === null) continue;
    if ([...chain, path].includes(file)) {
      text = text.replace(match[0], '');
      continue;
    }
    const imported = left.imports-- > 0 ? await sheets.readText(file) : null;
    if (imported === null) continue;
    const inlined = await inlineCssImports(imported, file, sheets, [...chain, path], left);
    const media = match[6]!.trim();
    text = text.replace(match[0], () => setAside(media === '' ? `${inlined}\n` : `@media ${media} {\n${inlined}\n}\n`));
  }
  const rebased = rebaseCssUrls(text, { from: folderOf(path), to: sheets.to, ...(sheets.has && { has: sheets.has }) });
  return rebased.replace(/\/\*__vna_import_(\d+)__\*\//g, (_, number: string) => aside[Number(number)] ?? '');
}
