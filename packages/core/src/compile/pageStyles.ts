import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { MOUNT_ATTR } from '../marks.ts';
import type { RenderBudget } from './renderBudget.ts';
import type { Mount, Scene } from './scene.ts';
import { scopeStyleSheet } from './scopeCss.ts';

/**
 * The styles of each mounted file, once however often it is mounted. A root that says nothing else has the size it was
 * made for, and is what its children are placed in.
 */
export function addMountStyles(page: HtmlDocument, mounts: Mount[], budget: RenderBudget): void {
  for (const scene of new Set(mounts.map((mount) => mount.scene))) {
    const selector = `[${ATTRIBUTE.compositionFile}="${scene.path.replaceAll(/["\\]/g, String.raw`\$&`)}"]`;
    const outside = scene.sheets.filter((sheet) => sheet.hasAttribute('href'));
    for (const link of outside) addLinkOnce(page, link);

    const scope = {
      selector,
      compositionId: scene.compositionId,
      matchesRoot: (compound: string) => matches(scene.root, compound),
    };
    const own = scene.sheets.filter((sheet) => !outside.includes(sheet)).map((sheet) => sheet.textContent);
    const css = [rootStyle(scene, selector), ...own.map((style) => scopeStyleSheet(style, scope))];
    const text = css.filter((part) => part.trim() !== '').join('\n');
    budget.chargeGenerated(scene.path, text.length);
    if (text !== '') addStyle(page, text, { [MOUNT_ATTR]: scene.compositionId });
  }
}

export function addStyle(page: HtmlDocument, css: string, attributes: Record<string, string> = {}): void {
  page.head.append(page.createElement('style', attributes, css));
}

function rootStyle({ root }: Scene, selector: string): string {
  const [width, height] = [root.getAttribute(ATTRIBUTE.width), root.getAttribute(ATTRIBUTE.height)].map(Number);
  const size = width && height ? ` width: ${width}px; height: ${height}px;` : '';
  return `:where(${selector}) { position: relative;${size} }`;
}

function addLinkOnce(page: HtmlDocument, link: HtmlElement): void {
  const address = link.getAttribute('href');
  const present = page.querySelectorAll('link').some((other) => other.getAttribute('href') === address);
  if (!present) page.head.append(link.clone());
}

function matches(root: HtmlElement, compound: string): boolean {
  try {
    return root.matches(compound);
  } catch {
    return false; // a selector that only a browser knows
  }
}
