/** Small slips that keep a page from looking as it was meant, set right in its compiled form. */
import { elementsIn, type HtmlDocument } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parsePixels } from '../contract/startExpression.ts';

const NAMED_ID = /\[\s*data-composition-id\s*=\s*(["'])([^"']+)\1\s*\]/g;
/** A rule whose selector ends with it. */
const RULE_OF_ID = /(\[\s*data-composition-id\s*=\s*["']([^"']+)["']\s*\]\s*)\{([^}]*)/g;

/**
 * Full width of a composition means its own width, not that of whatever window shows it. Names that end in "width" or
 * "height", such as `max-width`, mean the same.
 */
export function pinRootSizes(page: HtmlDocument): void {
  const elements = [...elementsIn(page.documentElement)];
  const sizes = new Map<string, { width: number; height: number }>();
  for (const root of elements) {
    const id = root.getAttribute(ATTRIBUTE.compositionId);
    if (id === null) continue;
    const [width, height] = [ATTRIBUTE.width, ATTRIBUTE.height].map((name) => {
      const size = parsePixels(root.getAttribute(name)) ?? 0;
      // Whoever plays the page reads a plain number.
      if (size > 0) root.setAttribute(name, String(size));
      return size;
    });
    if (!sizes.has(id) && width! > 0 && height! > 0) sizes.set(id, { width: width!, height: height! });
  }
  if (sizes.size === 0) return;
  for (const style of elements.filter(({ tagName }) => tagName === 'style')) {
    const css = style.textContent;
    const pinned = css.replace(RULE_OF_ID, (rule, selector: string, id: string, declarations: string) => {
      const size = sizes.get(id);
      if (!size) return rule;
      const written = declarations.replace(
        /\b(width|height)(\s*:\s*)100%/g,
        (_, name: 'width' | 'height', colon: string) => `${name}${colon}${size[name]}px`,
      );
      return `${selector}{${written}`;
    });
    if (pinned !== css) style.textContent = pinned;
  }
}

/** Gives the composition id that styles and scripts speak of to the element that plainly means it. */
export function repairCompositionIds(page: HtmlDocument): void {
  const texts = page.querySelectorAll('style, script').map((element) => element.textContent);
  const named = new Set(texts.flatMap((text) => [...text.matchAll(NAMED_ID)].map((match) => match[2]!)));
  const carried = new Set(
    page
      .querySelectorAll(`[${ATTRIBUTE.compositionId}]`)
      .map((element) => element.getAttribute(ATTRIBUTE.compositionId)),
  );
  for (const id of named) {
    if (id === 'root' || carried.has(id)) continue;
    const meant = [`${id}-layer`, `${id}-comp`, id].map((candidate) => page.getElementById(candidate));
    meant
      .find((element) => element && !element.hasAttribute(ATTRIBUTE.compositionId))
      ?.setAttribute(ATTRIBUTE.compositionId, id);
  }
}
