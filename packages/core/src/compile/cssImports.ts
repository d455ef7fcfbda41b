/** The project's own style sheets become part of the page, so that its fonts and addresses can all be found in it. */
import { cssImports } from '@vantora/parsers/addresses/cssAddresses.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { fileOfAddress, folderOf } from '../references/projectPaths.ts';
import { rebaseCss, type Rebase } from '../references/rebaseReferences.ts';

/** Thirty sheets that each import the next one twice would never end. */
const MOST_IMPORTS = 200;

interface Sheets {
  readText: (path: string) => Promise<string | null>;
  /** The page's folder: where all addresses lead from in the end. */
  to: string;
  has?: Rebase['has'];
}

export function isSheet(element: HtmlElement): boolean {
  const rel = element.tagName === 'link' ? (element.getAttribute('rel') ?? '') : '';
  return element.tagName === 'style' || (/\bstylesheet\b/i.test(rel) && !/\balternate\b/i.test(rel));
}

/** What a style element or a link of the file `path` says; null for a link that leads to no sheet of the project. */
export async function readSheet(element: HtmlElement, path: string, sheets: Sheets): Promise<string | null> {
  if (element.tagName === 'style') return inlineCssImports(element.textContent, path, sheets);
  const file = fileOfAddress(element.getAttribute('href') ?? '', { folder: folderOf(path), has: sheets.has });
  const css = file && (await sheets.readText(file.path));
  return css === null ? null : inlineCssImports(css, file!.path, sheets);
}

async function inlineCssImports(css: string, path: string, sheets: Sheets): Promise<string> {
  const { imports, rest } = await readImports(css, path, sheets, [path], { imports: MOST_IMPORTS });
  // Those that are left count only before all rules.
  return [...new Set(imports), rest]
    .join('\n')
    .replace(/^\uFEFF/, '')
    .replaceAll(/<(?=\/style)/gi, String.raw`\3c `);
}

/**
 * A style sheet of the project with the sheets that it imports in their places. One that imports itself, however far
 * around, is left out there; `imports` are those that cannot be read.
 */
async function readImports(
  css: string,
  path: string,
  sheets: Sheets,
  chain: readonly string[],
  left: { imports: number },
): Promise<{ imports: string[]; rest: string }> {
  const rebase = { from: folderOf(path), to: sheets.to, has: sheets.has };
  const imports: string[] = [];
  let [rest, done] = ['', 0];
  for (const { address, start, end, conditions } of cssImports(css)) {
    rest += rebaseCss(css.slice(done, start), rebase);
    done = end;
    const file = fileOfAddress(address, { folder: rebase.from, has: sheets.has });
    if (file && chain.includes(file.path)) continue;
    const text = file && left.imports-- > 0 ? await sheets.readText(file.path) : null;
    if (text === null) {
      imports.push(rebaseCss(css.slice(start, end), rebase));
      continue;
    }
    const inner = await readImports(text, file!.path, sheets, [...chain, file!.path], left);
    imports.push(...inner.imports);
    rest += underConditions(inner.rest, conditions);
  }
  return { imports, rest: rest + rebaseCss(css.slice(done), rebase) };
}

/** What an import says behind its address: a layer, what must be supported, and for which media. */
function underConditions(css: string, conditions: string): string {
  const [, layer, name = '', supports, media = ''] =
    /^\s*(layer\b(?:\(([^)]*)\))?)?\s*(?:supports(\((?:[^()]|\([^()]*\))*\)))?([^]*)$/i.exec(conditions)!;
  const rules = [
    layer && `@layer ${name}`,
    media.trim() && `@media ${media.trim()}`,
    supports && `@supports ${supports}`,
  ];
  return rules.reduce<string>(
    (inner, rule) => (rule ? `${rule} {\n${inner}}\n` : inner),
    `${css.replace(/^\uFEFF/, '')}\n`,
  );
}
