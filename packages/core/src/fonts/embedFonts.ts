/**
 * Puts the fonts that a page names into it, so that every machine shows the same letters. Families that the page brings
 * itself stay as they are.
 */
import { familyFromFileName } from '@vantora/parsers/fonts/fontFacts.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { scanHtmlTags } from '@vantora/parsers/html/scanTags.ts';
import { FONT_ALIAS_MAP } from './aliases.data.ts';
import { familyKey, fontFaceFamilies, fontFamilyDeclarations, isGenericFamily } from './families.ts';
import type { FontAttempt, FontContext } from './fontFetch.ts';
import { googleFontFaces, optionalGoogleFontFaces, type FamilyRequest, type FontFace } from './googleFonts.ts';
import { normalizeFontFamilies } from './normalizeFamilies.ts';
import { familiesOfLink, serviceLinksOf, withoutServiceFamilies } from './serviceLinks.ts';
import { supplementFaces, type BuiltInFamily } from './supplement.ts';
import { charactersUsedIn } from './usedCharacters.ts';

/**
 * Either source may be left out, and a missing one simply yields no faces. `resolveFamily` asks
 * `builtIn` first and `installed` last, after the font service and the similar names that the page
 * declares.
 */
export interface EmbedFontsContext extends FontContext {
  /** Faces that ship with the program. */
  builtIn?: (familyKey: string, characters: readonly number[]) => Promise<BuiltInFamily | null>;
  /** Fonts installed on this machine; left out where the page must look the same elsewhere. */
  installed?: (family: string) => Promise<FontFace[] | null>;
}

/**
 * One entry gathers the mentions of a family across the page's lists, so a single leading mention
 * makes it required and a single named follower gives it a fallback.
 */
interface Wanted {
  family: string;
  /** It is only ever named behind another one. */
  optional: boolean;
  /** The page names another family for the letters that this one lacks. */
  hasFallback: boolean;
}

/**
 * Entries stand in the order of the wanted families, required ones first, and do not carry the
 * name.
 */
interface FamilyDiagnostics {
  required: boolean;
  resolved: boolean;
  attempts: FontAttempt[];
}

/**
 * `unresolved` holds required families that got no rule; a missing optional one shows only in the
 * diagnostics. One lookup that throws rejects the whole call. The returned page is the normalized
 * one even if no font was added.
 */
export async function embedFonts(
  written: string,
  context: EmbedFontsContext,
): Promise<{ html: string; unresolved: string[]; diagnostics: FamilyDiagnostics[] }> {
  const html = normalizeFontFamilies(written);
  const page = new HtmlDocument(html);
  const own = ownFontsOf(page);
  const wanted = familiesWantedBy(page, own);
  if (wanted.length === 0) return { html, unresolved: [], diagnostics: [] };

  const characters = charactersUsedIn(html);
  // `Promise.all` keeps the order of `wanted`, so the rules come out in the same order whichever
  // fetch ends first. Each family has its own `attempts` array, read for the diagnostics after all
  // lookups are done.
  const found = await Promise.all(
    wanted.map(async (family) => {
      const attempts: FontAttempt[] = [];
      return { ...family, attempts, rules: await resolveFamily(family, own, { ...context, characters, attempts }) };
    }),
  );
  const unresolved = found
    .flatMap(({ family, optional, rules }) => (rules.length > 0 || optional ? [] : [family]))
    .toSorted();
  if (unresolved.length > 0) warnUnmappedFonts(unresolved, context.warn);
  const css = found.flatMap(({ rules }) => rules).join('\n\n');
  // Families without rules are not counted as embedded, so the service links for them can stay.
  // Links are cut before `insertStyle` runs, because it finds its place by offsets in the string
  // it is given.
  const embedded = new Set(found.flatMap(({ family, rules }) => (rules.length > 0 ? [familyKey(family)] : [])));
  return {
    html: css === '' ? html : insertStyle(own.links.length > 0 ? withoutServiceFamilies(html, embedded) : html, css),
    unresolved,
    diagnostics: found.map(({ optional, rules, attempts }) => ({
      required: !optional,
      resolved: rules.length > 0,
      attempts,
    })),
  };
}

/** Those that it cannot do without come first. */
function familiesWantedBy(page: HtmlDocument, own: OwnFonts): Wanted[] {
  // Spellings that differ in quotes, capitals or blanks share one entry, which keeps the spelling
  // met first.
  const wanted = new Map<string, Wanted>();
  for (const { families } of fontFamilyDeclarations(page)) {
    for (const [place, family] of families.entries()) {
      const key = familyKey(family);
      if (isGenericFamily(family) || own.rules.has(key)) break; // what follows would never be seen
      const known = wanted.get(key) ?? { family, optional: true, hasFallback: false };
      const next = families[place + 1];
      // In "Mine, Lora", Mine at place 0 becomes required and Lora at place 1 stays optional,
      // until some other list begins with Lora. A generic follower such as serif does not count as
      // a fallback.
      known.optional &&= place > 0;
      known.hasFallback ||= next !== undefined && !isGenericFamily(next);
      wanted.set(key, known);
    }
  }
  return [...wanted.values()].toSorted((a, b) => Number(a.optional) - Number(b.optional));
}

interface OwnFonts {
  /** The page's `@font-face` rules by family key. */
  rules: Map<string, string[]>;
  /** The style sheets of the font service that it loads. */
  links: string[];
}

/**
 * Rules are kept as whole text because `resolveFamily` may copy them under another name. A family
 * with several weights has several rules under one key.
 */
function ownFontsOf(page: HtmlDocument): OwnFonts {
  const styles = page.querySelectorAll('style').map(({ textContent }) => textContent);
  const rules = new Map<string, string[]>();
  for (const [rule] of styles.flatMap((css) => [...css.matchAll(/@font-face\s*\{[^{}]*\}/gi)])) {
    for (const key of fontFaceFamilies(rule)) {
      const known = rules.get(key) ?? [];
      known.push(rule);
      rules.set(key, known);
    }
  }
  return { rules, links: serviceLinksOf(page) };
}

/**
 * Tries the family under its own name, then a similar name that the page declares, then the
 * installed fonts. An empty array means that none of them had it.
 */
async function resolveFamily(
  { family, optional, hasFallback }: Wanted,
  own: OwnFonts,
  request: EmbedFontsContext & Omit<FamilyRequest, 'path'>,
): Promise<string[]> {
  // Rules carry the name that the page uses, not the alias that supplied the faces: Arial gets
  // Arimo's letters under "Arial", so the page's declarations still match.
  const rulesOf = (faces: FontFace[] | null | undefined) => (faces ?? []).map((face) => fontFaceRule(family, face));
  const mapped = async (name: string, path: FontAttempt['path']) => {
    const alias = FONT_ALIAS_MAP.get(familyKey(name));
    const builtIn = await request.builtIn?.(familyKey(alias ?? name), request.characters);
    // Where ranges meet, the later rule holds.
    if (builtIn) return rulesOf([...(hasFallback ? [] : await supplementFaces(builtIn, request)), ...builtIn.faces]);
    // A link on the page asks for the family as written, so it is no source for an alias and is
    // passed over then.
    const links = alias
      ? []
      : own.links.filter((link) => familiesOfLink(link).some((one) => familyKey(one) === familyKey(name)));
    return rulesOf(
      await (optional ? optionalGoogleFontFaces : googleFontFaces)(alias ?? name, links, { ...request, path }),
    );
  };
  const rules = await mapped(family, 'mapped');
  if (rules.length > 0) return rules;

  // "OpenSans" or "Open Sans Bold" in a page that brings "Open Sans".
  const declared = [...own.rules.keys(), ...own.links.flatMap(familiesOfLink)].find(
    (name) => familyKey(name) !== familyKey(family) && looseKey(name) === looseKey(family),
  );
  // The copied rule keeps its `src`, so both spellings load the same file. The replacement is a
  // function so that a `$` in the name is taken literally.
  const copied = own.rules
    .get(declared ?? '')
    ?.map((rule) => rule.replace(/font-family\s*:[^;}]*/i, () => `font-family: ${quoted(family)}`));
  const meant = copied ?? (declared === undefined ? [] : await mapped(declared, 'declared'));
  if (meant.length === 0) return rulesOf(await request.installed?.(family));
  // Map keys are in lower case, so the authored spelling is read back from the first rule: "own
  // sans" gives "Own Sans". A name from a link is used as it is. `declared` is set here, since
  // `meant` stays empty without it.
  const name = /font-family\s*:\s*["']?([^;}"']*)/i.exec(own.rules.get(declared!)?.[0] ?? '')?.[1]?.trim() ?? declared;
  request.warn(
    `[Compiler] font-family "${family}" is not a known family; resolved it to "${name}", which this document declares. ` +
      `Correct the authored font-family to "${name}".`,
  );
  return meant;
}

const looseKey = (name: string) => (familyFromFileName(name) ?? name).toLowerCase().replaceAll(/[^\p{L}\p{N}]/gu, '');
/**
 * The removed characters would end or break the quoted CSS string, and `<` could begin a tag that
 * closes the surrounding `style` element.
 */
const quoted = (family: string) => `"${family.replaceAll(/["\\<\n]/g, '')}"`;

/**
 * Without `unicodeRange` the descriptor is left out, and the face then stands for all characters.
 * `weight` may also be a range, such as "300 700".
 */
function fontFaceRule(family: string, { weight, stretch, style, dataUri, unicodeRange }: FontFace): string {
  const range = unicodeRange === undefined ? '' : ` unicode-range: ${unicodeRange};`;
  const width = stretch === undefined ? '' : ` font-stretch: ${stretch};`;
  return `@font-face { font-family: ${quoted(family)}; font-style: ${style}; font-weight: ${weight};${width} font-display: block; src: url(${dataUri});${range} }`;
}

function insertStyle(html: string, css: string): string {
  // Behind the character set, which has to stand in the first 1024 bytes.
  const tags = scanHtmlTags(html);
  // Without a `head` tag the index is -1, so `tags[head + 1]` is the first tag of the page. If
  // that is no character set either, `at` becomes 0.
  const head = tags.findIndex(({ name }) => name === 'head');
  const charset = tags[head + 1]?.attributes.some(({ name }) => name === 'charset') ? tags[head + 1] : undefined;
  const at = (charset ?? tags[head])?.end ?? 0;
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
      '    4. Add an alias to FONT_ALIAS_MAP in packages/core/src/fonts/aliases.data.ts (for contributors)',
      '  Docs: packages/core/src/fonts/README.md',
    ].join('\n'),
  );
}
