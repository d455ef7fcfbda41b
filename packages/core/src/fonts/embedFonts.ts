/**
 * Puts the fonts that a page names into it, so that every machine shows the same letters. Families that the page brings
 * itself stay as they are.
 */
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { scanHtmlTags } from '@vantora/parsers/html/scanTags.ts';
import { PREVIEW_FONTS_MS, PREVIEW_FONTS_SLOW_MS } from '../limits.ts';
import { FONTS_MISSED } from '../marks.ts';
import { FONT_ALIAS_MAP } from './aliases.data.ts';
import { familyKey, fontFaceFamilies, fontFamilyDeclarations, isGenericFamily } from './families.ts';
import { previewFontBudget, type FontContext } from './fontFetch.ts';
import { googleFontFaces, optionalGoogleFontFaces, type FontFace } from './googleFonts.ts';

export interface EmbedFontsContext extends FontContext {
  /** Faces that ship with the program. */
  builtIn?: (familyKey: string) => Promise<FontFace[] | null>;
  /** Fonts installed on this machine; left out where the page must look the same elsewhere. */
  installed?: (family: string) => Promise<FontFace[] | null>;
}

export async function embedFonts(
  html: string,
  context: EmbedFontsContext,
): Promise<{ html: string; unresolved: string[] }> {
  const page = new HtmlDocument(html);
  const brought = new Set(page.querySelectorAll('style').flatMap((style) => [...fontFaceFamilies(style.textContent)]));
  const links = page
    .querySelectorAll('link[href]')
    .map((link) => link.getAttribute('href')!.trim())
    .filter((address) => /^(?:https:)?\/\/fonts\.googleapis\.com\/css/i.test(address))
    .map((address) => address.replace(/^\/\//, 'https://'));

  const wanted = new Map<string, { family: string; optional: boolean }>();
  for (const { families } of fontFamilyDeclarations(page)) {
    for (const [place, family] of families.entries()) {
      const key = familyKey(family);
      if (isGenericFamily(family) || brought.has(key)) break; // what follows would never be seen
      const known = wanted.get(key);
      wanted.set(key, { family: known?.family ?? family, optional: place > 0 && (known?.optional ?? true) });
    }
  }

  const rules: string[] = [];
  const unresolved: string[] = [];
  const requests = [...wanted].toSorted(([, a], [, b]) => Number(a.optional) - Number(b.optional));
  const resolved = await Promise.all(requests.map(([key, request]) => resolveFamily(key, request, links, context)));
  for (const [index, faces] of resolved.entries()) {
    const { family, optional } = requests[index]![1];
    if (faces.length > 0) rules.push(...faces.map((face) => fontFaceRule(family, face)));
    else if (!optional) unresolved.push(family);
  }
  unresolved.sort();
  if (unresolved.length > 0) warnUnmappedFonts(unresolved, context.warn);
  return { html: rules.length === 0 ? html : insertStyle(html, rules.join('\n\n')), unresolved };
}

async function resolveFamily(
  key: string,
  { family, optional }: { family: string; optional: boolean },
  links: readonly string[],
  context: EmbedFontsContext,
): Promise<FontFace[]> {
  const builtIn = await context.builtIn?.(key);
  if (builtIn && builtIn.length > 0) return builtIn;
  const own = links.filter((link) => familiesOfLink(link).includes(key));
  const name = FONT_ALIAS_MAP.get(key) ?? family;
  const faces = optional ? await optionalGoogleFontFaces(name, context) : await googleFontFaces(name, own, context);
  return faces.length > 0 ? faces : ((await context.installed?.(family)) ?? []);
}

function familiesOfLink(link: string): string[] {
  if (!URL.canParse(link)) return [];
  const asked = new URL(link).searchParams.getAll('family').flatMap((value) => value.split('|'));
  return asked.map((value) => familyKey(value.replace(/:.*$/, '')));
}

function fontFaceRule(family: string, { weight, style, dataUri, unicodeRange }: FontFace): string {
  const name = family.replaceAll(/["\\<\n]/g, '');
  const range = unicodeRange === undefined ? '' : ` unicode-range: ${unicodeRange};`;
  return `@font-face { font-family: "${name}"; font-style: ${style}; font-weight: ${weight}; font-display: block; src: url(${dataUri}) format("woff2");${range} }`;
}

function insertStyle(html: string, css: string): string {
  const head = scanHtmlTags(html).find(({ name }) => name === 'head');
  const at = head?.end ?? 0;
  return `${html.slice(0, at)}<style data-vna-fonts="true">\n${css}\n</style>${html.slice(at)}`;
}

function warnUnmappedFonts(unresolved: readonly string[], warn: (message: string) => void): void {
  const mapped = [...FONT_ALIAS_MAP].map(([key, family]) => (key === family ? key : `${key} → ${family}`)).toSorted();
  warn(
    [
      `[Compiler] No deterministic font mapping for: ${unresolved.join(', ')}`,
      `  Mapped fonts: ${mapped.join(', ')}`,
      '  To fix, pick one:',
      '    1. Use a mapped font name instead (see list above)',
      '    2. Add a @font-face block in your HTML with a local or hosted font file',
      '    3. Install the font locally on the render machine (Docker: add to Dockerfile)',
    ].join('\n'),
  );
}

/** Fonts for a preview, within one time limit. A page that misses some ends with a mark, so that nobody keeps it. */
export async function embedPreviewFonts(
  html: string,
  context: Omit<EmbedFontsContext, 'retry' | 'installed'>,
  onSlow?: () => void,
): Promise<string> {
  const budget = previewFontBudget(
    context.fetch,
    { budgetMs: PREVIEW_FONTS_MS, slowMs: PREVIEW_FONTS_SLOW_MS },
    onSlow,
  );
  try {
    const fonted = await embedFonts(html, { ...context, fetch: budget.fetch });
    return budget.failed() ? fonted.html + FONTS_MISSED : fonted.html;
  } catch (failure) {
    context.warn(`[studio-server] preview fonts failed: ${(failure as Error).message}`);
    return html + FONTS_MISSED;
  } finally {
    budget.end();
  }
}
