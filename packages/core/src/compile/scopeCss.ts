/** Keeps the rules of a mounted sub-composition to its own elements. */
import postcss, { type Container, type Rule } from 'postcss';
import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
import { addressProperty, FRAGMENT_URL } from './renameIds.ts';

export interface CssScope {
  /** Matches the mounted roots that the sheet belongs to. */
  selector: string;
  /** The id that the sheet's author knows the composition by. */
  compositionId: string;
  /** Whether a compound selector such as ".card" matches the mounted root itself. */
  matchesRoot: (compound: string) => boolean;
  /** Whether the scene's own html or body is such a one, as in "html.dark". */
  matchesPage: (compound: string) => boolean;
  /** The body itself is the composition: what lays out the page lays out the scene. */
  isWholePage: boolean;
  /** Pixels of a "rem" in the scene's own page, where the film's has another size. */
  rem?: number;
  /** Ids that some of its mounts have under another name, each with the selector of those. */
  renamedIds: ReadonlyMap<string, string>;
}

const PAGE = /^(?:html|body|:root)(?![\w-])/i;
/** Selectors that mean the page itself. */
const PAGE_ALONE = /^(?:html\s+)?(?:html|body|:root)(?:[.#[][^\s:]*)?$/i;
/** The box of a page, and how the composition lies in it. The composition's own children would be laid out by that. */
const PAGE_LAYOUT =
  /^(?:display|position|inset|top|right|bottom|left|width|height|min-|max-|margin|padding|flex|grid|align-|justify-|place-|gap|row-gap|column-gap)/i;

interface ScopedSheet {
  /** These count only before all other rules of a sheet. */
  imports: string[];
  css: string;
}

export function scopeStyleSheet(css: string, scope: CssScope): ScopedSheet {
  let sheet;
  try {
    sheet = postcss.parse(css);
  } catch {
    return { imports: [], css };
  }
  const imports: string[] = [];
  sheet.walkAtRules(/^import$/i, (rule) => void imports.push(`${rule.remove().toString()};`));
  sheet.walkRules((rule) => {
    // Steps of keyframes are no selectors, and nested rules are held by the rule around them.
    if (isNested(rule.parent as Container | undefined)) return;
    const selectors = splitSelectors(rule.selector);
    if (selectors.every((selector) => PAGE_ALONE.test(selector.trim()))) adaptPageRule(rule, scope);
    rule.selector = selectors.map((selector) => scopeSelector(selector, scope)).join(', ');
  });
  sheet.walkDecls((declaration) => {
    const { prop, value } = declaration;
    // The scene's frame was the window.
    if (prop === 'position' && value === 'fixed') declaration.value = 'absolute';
    if (scope.rem !== undefined && value.includes('rem')) declaration.value = remInPixels(value, scope.rem);
  });
  if (scope.renamedIds.size > 0) followRenames(sheet, scope.renamedIds);
  return { imports, css: sheet.toString() };
}

/** Not the end of a name such as "gap-2rem"; "-2rem" is a number. */
const REM = /(?<![\w.#]|[\w-]-)(\d*\.?\d+)rem\b/g;

export const remInPixels = (css: string, rem: number): string =>
  css.replaceAll(REM, (_, count: string) => `${Number(count) * rem}px`);

function adaptPageRule(rule: Rule, { isWholePage }: CssScope): void {
  let hasBackground = false;
  rule.each((node) => {
    if (node.type !== 'decl') return;
    hasBackground ||= /^background(?:-color|-image)?$/.test(node.prop) && !/^(?:none|transparent)$/.test(node.value);
    if (!isWholePage && PAGE_LAYOUT.test(node.prop)) node.remove();
  });
  // A page's background lies behind all that is in it, also what has a negative z-index.
  if (hasBackground) rule.append({ prop: 'isolation', value: 'isolate' });
}

const PAGE_FONT_SIZE = /(?:^|[\s},])(?:html|:root)\s*(?:,[^{}]*)?\{(?:[^{}]*[;\s])?font-size\s*:\s*([\d.]+)(px|%)/i;

/** Pixels of a "rem", as far as a page's styles say so in plain numbers. */
export function remOf(css: string): number {
  const [, number, unit] = PAGE_FONT_SIZE.exec(css) ?? [];
  return number === undefined ? 16 : Number(number) * (unit === '%' ? 0.16 : 1);
}

function followRenames(sheet: Container, ids: ReadonlyMap<string, string>): void {
  sheet.walkRules((rule) => {
    rule.selector = rule.selector.replaceAll(/\[[^\]]*\]|#([\w\u0080-\uFFFF-]+)/g, (whole, id = '') => {
      const address = /^\[\s*([\w|-]+)\s*=\s*["']#([\w-]+)["']\s*\]$/.exec(whole);
      if (address && ids.has(address[2]!)) return `:is(${whole}, [${address[1]}^="#${address[2]}--"])`;
      return ids.has(id as string) ? `:is(${whole}, ${ids.get(id as string)})` : whole;
    });
  });
  sheet.walkDecls((declaration) => {
    declaration.value = declaration.value.replace(FRAGMENT_URL, (whole, _quote, id: string) =>
      ids.has(id) ? `var(${addressProperty(id)}, ${whole})` : whole,
    );
  });
}

function scopeSelector(written: string, scope: CssScope): string {
  const selector = written.trim();
  if (selector === '' || selector === '*') return selector;
  if (PAGE.test(selector)) return scopePageSelector(selector, scope);

  const own = ownCompositionSelector(scope.compositionId);
  if (own.test(selector)) {
    own.lastIndex = 0;
    return selector.replace(own, scope.selector);
  }
  const descendant = `${scope.selector} ${selector}`;
  const compound = firstCompound(selector);
  return compound !== '' && scope.matchesRoot(compound)
    ? `${descendant}, ${compound}${scope.selector}${selector.slice(compound.length)}`
    : descendant;
}

/** The mounted root stands for the page that the scene was, whose state a script may still change. */
function scopePageSelector(selector: string, scope: CssScope): string {
  const page = firstCompound(selector);
  const rest = selector.slice(page.length);
  const state = scope.matchesPage(page) ? '' : page.replace(PAGE, '');
  const [, child, inside = ''] = /^\s*(>?)\s*([^>+~\s:][^]*)$/.exec(rest) ?? [];
  if (inside === '') return scope.selector + state + rest;
  if (state === '' && (child === '' || PAGE.test(inside))) return scopeSelector(inside, scope);
  const compound = firstCompound(inside);
  return child !== '' && scope.matchesRoot(compound)
    ? compound + scope.selector + state + inside.slice(compound.length)
    : scope.selector + state + rest;
}

function ownCompositionSelector(id: string): RegExp {
  const escaped = escapePattern(id);
  return new RegExp(
    String.raw`\[\s*data-composition-id\s*[\^*$]?=\s*(?:"${escaped}"|'${escaped}'|${escaped})\s*\]`,
    'g',
  );
}

/** What stands before the first combinator or pseudo-element. */
function firstCompound(selector: string): string {
  return (
    /^(?:[^\s>+~:[(\\]|\\.|\[(?:"[^"]*"|'[^']*'|[^\]"'])*\]|:(?!:|before|after|first-l)[\w-]+(?:\([^()]*\))?)+/.exec(
      selector,
    )?.[0] ?? ''
  );
}

/** Parts a selector list at its top-level commas. */
function splitSelectors(list: string): string[] {
  return postcss.list.comma(list);
}

function isNested(parent: Container | undefined): boolean {
  for (let at = parent; at && at.type !== 'root'; at = at.parent as Container | undefined) {
    if (at.type === 'rule') return true;
    if (at.type === 'atrule' && 'name' in at && /keyframes$/i.test(String(at.name))) return true;
  }
  return false;
}
