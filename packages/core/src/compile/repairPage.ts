/** Small slips that keep a page from looking as it was meant, set right in its compiled form. */
import type { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';

const NAMED_ID = /\[\s*data-composition-id\s*=\s*(["'])([^"']+)\1\s*\]/g;

/**
 * Full width of a composition means its own width, not that of whatever window shows it. Names that end in "width" or
 * "height", such as `max-width`, mean the same.
 */
export function pinRootSizes(page: HtmlDocument): void {
  for (const root of page.querySelectorAll(`[${ATTRIBUTE.compositionId}][${ATTRIBUTE.width}][${ATTRIBUTE.height}]`)) {
    const id = root.getAttribute(ATTRIBUTE.compositionId)!;
    const size = {
      width: Number(root.getAttribute(ATTRIBUTE.width)),
      height: Number(root.getAttribute(ATTRIBUTE.height)),
    };
    if (!(size.width > 0 && size.height > 0 && size.width + size.height < Infinity)) continue;
    for (const style of page.querySelectorAll('style')) {
      const css = style.textContent;
      const pinned = css.replace(/(\[[^\]]*\]\s*)\{([^}]*)/g, (rule, selector: string, declarations: string) => {
        const named = [...selector.matchAll(NAMED_ID)].some((match) => match[2] === id);
        if (!named) return rule;
        const written = declarations.replace(
          /\b(width|height)(\s*:\s*)100%/g,
          (_, name: 'width' | 'height', colon: string) => `${name}${colon}${size[name]}px`,
        );
        return `${selector}{${written}`;
      });
      if (pinned !== css) style.textContent = pinned;
    }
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
