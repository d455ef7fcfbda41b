/*
 * Gathers the styles of a compiled page into style elements. inlinePageSheets replaces the film's
 * own links and imports by their text where they stand. addMountStyles then writes one element per
 * scene, with its rules scoped to the attribute that prepareHost put on the roots, so one text
 * serves all mounts. Whatever differs between mounts, such as renamed ids, is covered by selectors
 * or by short rules per mount.
 */
import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { MOUNT_ATTR } from '../marks.ts';
import { withSharedIds } from '../source/shareStyles.ts';
import { PROJECT } from '../references/projectPaths.ts';
import { isSheet, readSheet } from './cssImports.ts';
import { addressProperty, ownElements } from './renameIds.ts';
import type { RenderBudget } from './renderBudget.ts';
import type { Mount, Scene } from './scene.ts';
import { remInPixels, remOf, scopeStyleSheet } from './scopeCss.ts';

/** The sheets that the page itself links to or imports, where they are the project's. */
export async function inlinePageSheets(
  page: HtmlDocument,
  path: string,
  readText: (path: string) => Promise<string | null>,
  budget: RenderBudget,
): Promise<void> {
  for (const sheet of page.querySelectorAll('style, link').filter(isSheet)) {
    // A style element without an import already holds all its text.
    if (sheet.hasAttribute('disabled') || (sheet.tagName === 'style' && !/@import/i.test(sheet.textContent))) continue;
    const css = await readSheet(sheet, path, { readText, to: PROJECT });
    // A sheet with no text to take in stays as it is.
    if (css === null) continue;
    budget.chargeGenerated('style sheets', css.length);
    // A style element keeps all its attributes. Of a link only these two are carried over, since
    // href and rel mean nothing on a style.
    const kept = sheet.attrs.filter(({ name }) => sheet.tagName === 'style' || name === 'id' || name === 'media');
    // The new element takes the place of the old one, because the order of sheets decides between
    // equally specific rules.
    sheet.before(
      page.createElement(
        'style',
        Object.fromEntries(kept.map(({ name, value }) => [name, value])),
        withSharedIds(css, page.documentElement),
      ),
    );
    sheet.remove();
  }
}

/**
 * The styles of each mounted file, once however often it is mounted. A root that says nothing else has the size it was
 * made for, and is what its children are placed in.
 */
export function addMountStyles(page: HtmlDocument, mounts: Mount[], budget: RenderBudget): void {
  const byScene = new Map<Scene, Mount[]>();
  for (const mount of mounts) byScene.set(mount.scene, [...(byScene.get(mount.scene) ?? []), mount]);
  const textOf = (sheets: readonly HtmlElement[]) => sheets.map(({ textContent }) => textContent).join('\n');
  // Read before the loop adds any scene's styles, which would otherwise count as the film's.
  const filmRem = remOf(textOf(page.querySelectorAll('style')));
  for (const [scene, itsMounts] of byScene) {
    const rem = remOf(textOf(scene.sheets));
    const selector = having(ATTRIBUTE.compositionFile, scene.path);
    // These are the sheets that loadScene could not take in, so they are linked to and not scoped.
    const outside = scene.sheets.filter((sheet) => sheet.hasAttribute('href'));
    for (const link of outside) addLinkOnce(page, link);
    // A page has a single root font size, so a scene made for another one gets its rem lengths
    // written in pixels.
    if (rem !== filmRem) for (const { root } of itsMounts) keepRem(root, rem);

    const isOfRoot = (name: string) => matches(scene.root, name);
    const scope = {
      selector,
      compositionId: scene.compositionId,
      // Its script may give it the other classes of the selector later: ".card.is-open".
      matchesRoot: (compound: string) => matches(scene.root, compound) || namesOf(compound).some(isOfRoot),
      // Tested against the elements the scene names as its page, apart from its root.
      matchesPage: (compound: string) => scene.page.some((element) => matches(element, compound)),
      isWholePage: scene.isWholePage,
      ...(rem !== filmRem && { rem }),
      renamedIds: renamedIn(itsMounts),
    };
    const own = scene.sheets.filter((sheet) => !outside.includes(sheet)).map((sheet) => sheet.textContent);
    const scoped = own.map((style) => scopeStyleSheet(style, scope));
    // Imports come first, as CSS ignores them after other rules. The root's style stands before
    // the scene's sheets, and the addresses of renamed ids are added only if some rule refers to
    // one.
    const css = [
      ...new Set(scoped.flatMap(({ imports }) => imports)),
      rootStyle(scene, selector),
      ...scoped.map((sheet) => sheet.css),
      ...(scoped.some((sheet) => sheet.css.includes(addressProperty(''))) ? itsMounts.map(addressesOf) : []),
    ];
    const text = css.filter((part) => part.trim() !== '').join('\n');
    budget.chargeGenerated(scene.path, text.length);
    if (text !== '') addStyle(page, text, { [MOUNT_ATTR]: scene.compositionId });
  }
  if (byScene.size > 0) dedupeFontFaces(page.head.querySelectorAll('style'));
}

/** What stands in `style` attributes, as in the sheets. */
function keepRem(root: HtmlElement, rem: number): void {
  for (const element of ownElements(root)) {
    const style = element.getAttribute('style');
    if (style?.includes('rem')) element.setAttribute('style', remInPixels(style, rem));
  }
}

/** All mounts of a scene have their number at the end. */
function renamedIn(mounts: readonly Mount[]): Map<string, string> {
  // One mount is named by its exact id. For several, the number is cut off, so a renamed id "x-2"
  // gives [id^="x-"], which fits every mount.
  const selectorOf = (renamed: string) =>
    mounts.length === 1 ? `#${renamed}` : `[id^="${renamed.replace(/\d+$/, '')}"]`;
  return new Map(
    mounts.flatMap(({ ids }) => Object.entries(ids).map(([id, renamed]) => [id, selectorOf(renamed)] as const)),
  );
}

/**
 * Quotes and backslashes are escaped for the CSS string, and "<" is written as its code so that no
 * "</style" can end the element.
 */
const having = (name: string, value: string) =>
  `[${name}="${value.replaceAll(/["\\]/g, String.raw`\$&`).replaceAll('<', String.raw`\3c `)}"]`;

/**
 * An address in url() has to name one exact id, which a selector by prefix cannot do. So each
 * mount sets its own, found by the runtime id that numberIds gave it.
 */
function addressesOf({ runtimeId, ids }: Mount): string {
  const declarations = Object.entries(ids).map(([id, renamed]) => `${addressProperty(id)}: url(#${renamed});`);
  return `${having(ATTRIBUTE.compositionId, runtimeId)} { ${declarations.join(' ')} }`;
}

/** Scenes that use one font each declare it. Of equal rules the browser heeds the last, but loads and keeps them all. */
function dedupeFontFaces(styles: readonly HtmlElement[]): void {
  const seen = new Set<string>();
  // Going from the last sheet to the first, and from the last rule to the first within each,
  // leaves the last of equal rules in place.
  for (const style of styles.toReversed()) {
    const css = style.textContent;
    // Comments are matched as well, so that a rule inside one is swallowed with it and then
    // dropped by the filter.
    const faces = [...css.matchAll(/\/\*[^]*?\*\/|@font-face\s*\{[^{}]*\}/gi)].filter(([text]) => text.startsWith('@'));
    const again = faces.toReversed().filter(([face]) => {
      const key = face.replaceAll(/[\s"']+|;(?=\s*\})/g, '');
      // The size on the left is read before the key is added, so the two are equal only if the key
      // was there already.
      return seen.size === seen.add(key).size;
    });
    if (again.length === 0) continue;
    // The text between the removed rules is kept. With one rule of 30 characters at 20 in a text
    // of 100, the pieces are 0 to 20 and 50 to 100.
    const starts = [0, ...again.map(({ 0: face, index }) => index + face.length).toReversed()];
    const ends = [...again.map(({ index }) => index).toReversed(), css.length];
    style.textContent = starts.map((start, at) => css.slice(start, ends[at])).join('');
  }
}

export function addStyle(page: HtmlDocument, css: string, attributes: Record<string, string> = {}): void {
  page.head.append(page.createElement('style', attributes, css));
}

function rootStyle({ root }: Scene, selector: string): string {
  // A missing attribute gives 0 and one that is no plain number gives NaN; in both cases no size
  // is written.
  const [width, height] = [root.getAttribute(ATTRIBUTE.width), root.getAttribute(ATTRIBUTE.height)].map(Number);
  // The ratio is for "height: 100%" in a host that has no height.
  const size = width && height ? ` width: ${width}px; height: ${height}px; aspect-ratio: ${width} / ${height};` : '';
  // A selector within :where has no specificity, so any rule of the scene overrides this one.
  return `:where(${selector}) { position: relative;${size} }`;
}

function addLinkOnce(page: HtmlDocument, link: HtmlElement): void {
  const address = link.getAttribute('href');
  const present = page.querySelectorAll('link').some((other) => other.getAttribute('href') === address);
  // A clone is added because the scene's own link stays in its list of sheets.
  if (!present) page.head.append(link.clone());
}

/**
 * From ".card.is-open" come ".card" and ".is-open", and from a bare tag name nothing.
 */
const namesOf = (compound: string): string[] => compound.match(/[.#][\w-]+/g) ?? [];

function matches(root: HtmlElement, compound: string): boolean {
  try {
    return root.matches(compound);
  } catch {
    return false; // a selector that only a browser knows
  }
}
