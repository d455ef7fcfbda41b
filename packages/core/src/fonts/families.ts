/** Which font families a page names, and which it brings itself. */
import { elementsIn, type HtmlDocument } from '@vantora/parsers/html/document.ts';

const GENERIC = new Set(
  (
    'serif sans-serif monospace cursive fantasy system-ui ui-serif ui-sans-serif ui-monospace ui-rounded math emoji ' +
    'fangsong inherit initial unset revert revert-layer -apple-system blinkmacsystemfont'
  ).split(' '),
);

/** One spelling for each family: without quotes and capitals, with single blanks. */
export function familyKey(name: string): string {
  return name.replaceAll(/["']/g, '').trim().replaceAll(/\s+/g, ' ').toLowerCase();
}

export function isGenericFamily(name: string): boolean {
  return GENERIC.has(familyKey(name));
}

export function splitFontFamilyList(value: string): string[] {
  const pieces: string[] = [];
  let [start, depth, quote] = [0, 0, ''];
  for (let at = 0; at < value.length; at += 1) {
    const character = value[at]!;
    if (character === '\\') at += 1;
    else if (quote !== '') quote = character === quote ? '' : quote;
    else if (character === '"' || character === "'") quote = character;
    else if (character === '(') depth += 1;
    else if (character === ')') depth = Math.max(0, depth - 1);
    else if (character === ',' && depth === 0) {
      pieces.push(value.slice(start, at));
      start = at + 1;
    }
  }
  pieces.push(value.slice(start));
  return pieces.map((piece) => piece.trim().replace(/^["']/, '').replace(/["']$/, '').trim()).filter(Boolean);
}

export interface CssVarReference {
  name: string;
  fallback: string | null;
  rest: string;
}

export function parseCssVarReference(value: string): CssVarReference | null {
  const text = value.trim();
  if (!/^var\(/i.test(text)) return null;
  const end = closingBracket(text);
  if (end === -1) return null;
  const inside = text.slice(4, end);
  const comma = inside.indexOf(',');
  const name = (comma === -1 ? inside : inside.slice(0, comma)).trim();
  if (!/^--[\w-]+$/.test(name)) return null;
  return { name, fallback: comma === -1 ? null : inside.slice(comma + 1), rest: text.slice(end + 1) };
}

/** The place of the bracket that closes the first one; -1 where none does. */
function closingBracket(text: string): number {
  let depth = 0;
  for (let at = 0; at < text.length; at += 1) {
    if (text[at] === '(') depth += 1;
    if (text[at] === ')' && (depth -= 1) === 0) return at;
  }
  return -1;
}

/** The families of a style sheet's own `@font-face` rules, as keys. */
export function fontFaceFamilies(css: string): Set<string> {
  const faces = css.matchAll(/@font-face\s*\{([^}]*)\}/gi);
  const names = [...faces].map(([, body]) => /font-family\s*:\s*([^;]+)/i.exec(body!)?.[1] ?? '');
  return new Set(names.map(familyKey).filter(Boolean));
}

/** In "italic 700 80px/1.2 Inter, serif" the families follow the size; a keyword such as "caption" has none. */
function afterSize(font: string): string {
  const size =
    /(?:^|\s)(?:[\d.]+(?:%|[a-z]+)|(?:xx?-)?(?:small|large)|medium|smaller|larger|\w+\([^)]*\))(?:\s*\/\s*[^\s,]+)?\s+(?=["'a-z])/i;
  const found = size.exec(font);
  return found ? font.slice(found.index + found[0].length) : '';
}

/** Of any element, and of those in a drawing. */
const FONT_ATTRIBUTES = ['data-font-family', 'font-family'] as const;

export interface FontFamilyDeclaration {
  surface: 'style element' | 'style attribute' | (typeof FONT_ATTRIBUTES)[number];
  declaration: string;
  families: string[];
}

/** Every place of a page that names fonts; custom properties are followed where the page sets them. */
export function fontFamilyDeclarations(page: HtmlDocument): FontFamilyDeclaration[] {
  const elements = [...elementsIn(page.documentElement)];
  const sheets = page.querySelectorAll('style').map(({ textContent }) => textContent.replace(NAMES_NO_FONT, ''));
  const inline = elements.flatMap((element) => element.getAttribute('style') ?? []);
  const listsOf = followProperties([...sheets, ...inline]);
  const read = (surface: FontFamilyDeclaration['surface'], css: string) =>
    [...css.matchAll(/(?<![\w-])font(-family)?\s*:\s*([^;}]+)/gi)].flatMap(([declaration, alone, value]) =>
      listsOf((alone ? value! : afterSize(value!)).replace(/!\s*important/i, '')).map((families) => ({
        surface,
        declaration,
        families,
      })),
    );

  return [
    ...sheets.flatMap((css) => read('style element', css)),
    ...inline.flatMap((css) => read('style attribute', css)),
    ...FONT_ATTRIBUTES.flatMap((surface) =>
      elements
        .flatMap((element) => element.getAttribute(surface) ?? [])
        .flatMap((declaration) => listsOf(declaration).map((families) => ({ surface, declaration, families }))),
    ),
  ];
}

const NAMES_NO_FONT = /\/\*[^]*?\*\/|@font-face\s*\{[^{}]*\}/gi;
const MOST_LISTS = 64;

/** A property may be set in several places, as by each mount of a scene: a value then stands for several lists. */
function followProperties(styles: readonly string[]): (value: string) => string[][] {
  const properties = new Map<string, Set<string>>();
  for (const [, name, value] of styles.flatMap((css) => [...css.matchAll(/(--[\w-]+)\s*:\s*([^;}]+)/g)])) {
    properties.set(name!, (properties.get(name!) ?? new Set<string>()).add(value!.trim()));
  }
  /** Each is followed once: a few properties that name each other many times over would take hours. */
  const followed = new Map<string, string[][]>();
  const meaningsOf = (family: string, chain: readonly string[]): string[][] => {
    const reference = parseCssVarReference(family);
    if (!reference) return [[family]];
    if (chain.includes(reference.name) || chain.length > 4) return [[]];
    const key = `${chain.length} ${family}`;
    const values = [...(properties.get(reference.name) ?? [reference.fallback ?? ''])].slice(0, MOST_LISTS);
    if (!followed.has(key)) {
      const lists = values.flatMap((value) => listsOf(value, [...chain, reference.name]));
      followed.set(key, lists.slice(0, MOST_LISTS));
    }
    return followed.get(key)!;
  };
  const listsOf = (value: string, chain: readonly string[] = []): string[][] =>
    splitFontFamilyList(value).reduce<string[][]>(
      (lists, family) => {
        const meanings = meaningsOf(family, chain);
        return lists
          .flatMap((list) => meanings.map((meaning) => [...new Set([...list, ...meaning])]))
          .slice(0, MOST_LISTS);
      },
      [[]],
    );
  return listsOf;
}
