/** The project's own style sheets become part of the page, so that its fonts and addresses can all be found in it. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import {
  decodePath,
  folderOf,
  isRelativeReference,
  rebaseCssUrls,
  rebaseReference,
  resolveProjectPath,
  type Rebase,
} from './assetPaths.ts';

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

export function isSheet(element: HtmlElement): boolean {
  const rel = element.tagName === 'link' ? (element.getAttribute('rel') ?? '') : '';
  return element.tagName === 'style' || (/\bstylesheet\b/i.test(rel) && !/\balternate\b/i.test(rel));
}

/** What a style element or a link of the file `path` says; null for a link that leads to no sheet of the project. */
export async function readSheet(element: HtmlElement, path: string, sheets: Sheets): Promise<string | null> {
  if (element.tagName === 'style') return inlineCssImports(element.textContent, path, sheets);
  const file = sheetFile(element.getAttribute('href')?.trim() ?? '', path, sheets);
  const css = file === null ? null : await sheets.readText(file);
  return css === null ? null : inlineCssImports(css, file!, sheets);
}

function sheetFile(address: string, path: string, { has }: Sheets): string | null {
  const plain = address.replace(/[?#].*$/, '');
  if (!isRelativeReference(plain)) return null;
  const fromProject = rebaseReference(plain, { from: folderOf(path), to: '', ...(has && { has }) });
  const file = resolveProjectPath('', fromProject);
  return file === null ? null : decodePath(file);
}

/**
 * A style sheet of the project with the sheets that it imports in their places. One that imports itself, however far
 * around, is left out there; one that cannot be read stays as it is written.
 */
async function inlineCssImports(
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
    const file = sheetFile(address, path, sheets);
    if (file === null) continue;
    if ([...chain, path].includes(file)) {
      text = text.replace(match[0], '');
      continue;
    }
    const imported = left.imports-- > 0 ? await sheets.readText(file) : null;
    if (imported === null) continue;
    const inlined = await inlineCssImports(imported, file, sheets, [...chain, path], left);
    text = text.replace(match[0], () => setAside(underConditions(inlined, match[6]!)));
  }
  const rebased = rebaseCssUrls(text, { from: folderOf(path), to: sheets.to, ...(sheets.has && { has: sheets.has }) });
  const whole = rebased.replace(/\/\*__vna_import_(\d+)__\*\//g, (_, number: string) => aside[Number(number)] ?? '');
  return chain.length > 0
    ? whole
    : importsFirst(whole)
        .replace(/^\uFEFF/, '')
        .replaceAll(/<(?=\/style)/gi, String.raw`\3c `);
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

/** The imports that are left count only before all rules. */
function importsFirst(css: string): string {
  if (!/@import/i.test(css)) return css;
  const imports = new Set<string>();
  const rest = css.replace(new RegExp(`${COMMENT.source}|${IMPORT.source}`, 'gi'), (found) => {
    if (!found.startsWith('@')) return found;
    imports.add(found);
    return '';
  });
  return [...imports, rest].join('\n');
}
