import type { Box } from '@vantora/studio-contracts/units.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';

/** Below this an element counts as not seen. */
const FAINTEST = 0.01;

/** Measures in pixels of the composition, whose corner need not be the page's. */
export function createGeometry(page: Document) {
  const corner = () => page.querySelector(`[${names.compositionId}]`)?.getBoundingClientRect() ?? { left: 0, top: 0 };
  return {
    corner,
    boxOf(element: Element | Range): Box {
      const { left, top, width, height } = element.getBoundingClientRect();
      const from = corner();
      return { x: left - from.left, y: top - from.top, width, height };
    },
  };
}

export type Geometry = ReturnType<typeof createGeometry>;

export function isVisible(element: Element): boolean {
  if (!element.checkVisibility({ visibilityProperty: true })) return false;
  for (let around: Element | null = element; around; around = around.parentElement) {
    if (Number(getComputedStyle(around).opacity) > FAINTEST) continue;
    // What a colour grade draws anew is hidden by it and seen all the same.
    if (!around.hasAttribute('data-vna-color-grading-source-hidden')) return false;
  }
  return true;
}

/** Degrees clockwise by which the element itself is turned. */
export function angleOf(element: Element): number {
  const { a, b } = ownMatrix(element);
  return (Math.atan2(b, a) * 180) / Math.PI;
}

/** What the element's own styles make of it, without its place. */
export function ownMatrix(element: Element): DOMMatrix {
  const { rotate, scale, transform } = getComputedStyle(element);
  const parts = [
    rotate !== 'none' && /^-?[\d.]+deg$/.test(rotate) && `rotate(${rotate})`,
    scale !== 'none' && `scale(${scale.split(' ').slice(0, 2).join(',')})`,
    transform !== 'none' && transform,
  ].filter(Boolean);
  return new DOMMatrix(parts.join(' ') || 'none');
}
