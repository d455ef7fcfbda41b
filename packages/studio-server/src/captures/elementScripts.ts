/** Scripts for a film's page that find elements and show them alone. */
import { selectorInPage } from '@vantora/core/contract/idSelector.ts';

/**
 * Script text that the scripts below build in. The index is held within the matches: 5 among three
 * gives the third. With no match it becomes -1, which reads as undefined, like a selector that the
 * browser rejects.
 */
const find = `(selector, index) => {
  let found;
  try { found = [...document.querySelectorAll(selector)]; } catch { return undefined; }
  return found[Math.min(Math.max(0, Math.floor(index)), found.length - 1)];
}`;

/** Fades everything beside the element and its parents; answers the element's place with a margin, or null. */
export const showAlone = ({ selector, index }: { selector: string; index: number }) => `(() => {
  const element = (${find})(${JSON.stringify(selectorInPage(selector))}, ${Number(index)});
  if (!element) return null;
  const faded = (window.__vnaThumbnailFaded ??= []);
  for (let at = element; at.parentElement; at = at.parentElement)
    for (const other of at.parentElement.children) {
      if (other === at || !other.style) continue;
      faded.push([other, other.style.getPropertyValue('opacity'), other.style.getPropertyPriority('opacity')]);
      other.style.setProperty('opacity', '0', 'important');
    }
  const box = element.getBoundingClientRect();
  if (box.width < 4 || box.height < 4) return null;
  const left = Math.max(0, box.left - 8), top = Math.max(0, box.top - 8);
  return {
    left, top,
    width: Math.max(1, Math.min(innerWidth, box.right + 8) - left),
    height: Math.max(1, Math.min(innerHeight, box.bottom + 8) - top),
  };
})()`;

/**
 * Undone last first: an element faded twice is listed twice, and only its earlier entry holds the
 * opacity from before. Emptying the list keeps a second run from restoring anything again, and an
 * empty value removes the property.
 */
export const showAll = `for (const [element, value, priority] of (window.__vnaThumbnailFaded ?? []).splice(0).reverse())
  element.style.setProperty('opacity', value, priority);`;

/**
 * One answer for each selector, in their order, for its first match. Opacity 0 on a parent counts
 * as unseen too, so what `showAlone` has faded gives null until `showAll` has run.
 */
export const boxesOf = (
  selectors: readonly string[],
) => `${JSON.stringify(selectors.map(selectorInPage))}.map((selector) => {
  const element = (${find})(selector, 0);
  if (!element?.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return null;
  const { left, top, width, height } = element.getBoundingClientRect();
  return width > 0 && height > 0 ? { left, top, width, height } : null;
})`;
