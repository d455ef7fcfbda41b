import type { Box, Point, Size } from '@vantora/studio-contracts/units.ts';
import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';

/** Below this an element counts as not seen. */
export const FAINTEST = 0.01;

/** Measures in pixels of the composition, whose corner need not be the page's. */
export function createGeometry(page: Document) {
  const corner = () => page.querySelector(`[${names.compositionId}]`)?.getBoundingClientRect() ?? { left: 0, top: 0 };
  const boxOf = (element: Element | Range): Box => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const from = corner();
    return { x: left - from.left, y: top - from.top, width, height };
  };
  const middleOf = (element: Element): Point => {
    const { x, y, width, height } = boxOf(element);
    return { x: x + width / 2, y: y + height / 2 };
  };
  return { corner, boxOf, middleOf };
}

/** What a person sees of an element and has hold of: of captions it is the line that is shown. Null: none is. */
export function seenPart(element: HTMLElement): HTMLElement | null {
  if (!element.hasAttribute(CAPTION_ATTRIBUTES.recording)) return element;
  return [...element.querySelectorAll<HTMLElement>('.caption-group:not([hidden])')].find(isVisible) ?? null;
}

/** Its size before anything scales or turns it. A drawing tells it by another name. */
export const layoutOf = (element: Element): Size =>
  element instanceof HTMLElement
    ? { width: element.offsetWidth, height: element.offsetHeight }
    : { width: element.clientWidth, height: element.clientHeight };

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

/** It has words of its own, is a picture, or has a background, a border or a shadow. */
export function paintsItself(element: Element): boolean {
  if (element.matches('img, video, canvas, svg, iframe')) return true;
  if ([...element.childNodes].some((node) => node instanceof Text && node.data.trim() !== '')) return true;
  const { backgroundImage, backgroundColor, borderStyle, borderWidth, boxShadow } = getComputedStyle(element);
  const hasBorder = borderStyle !== 'none' && /[1-9]/.test(borderWidth);
  return backgroundImage !== 'none' || backgroundColor !== 'rgba(0, 0, 0, 0)' || hasBorder || boxShadow !== 'none';
}

/** The degrees of a `rotate` that turns in the picture's plane; 0 for one about another axis. */
export function readRotateDegrees(rotate: string): number {
  const [, z = '1', degrees = '0'] = /^(?:z |0 0 (-?1) )?(-?[\d.]+(?:e-?\d+)?)deg$/.exec(rotate.trim()) ?? [];
  return Number(z) * Number(degrees) || 0;
}

/** How an element's box is seen: its size, and by how many degrees it is turned, clockwise. Its parents have a part in both. */
export function seenBox(element: Element): { size: Size; angle: number } {
  let { a, b, c, d } = ownMatrix(element);
  for (let around = element.parentElement; around; around = around.parentElement)
    ({ a, b, c, d } = ownMatrix(around).multiply(new DOMMatrix([a, b, c, d, 0, 0])));
  const { width, height } = layoutOf(element);
  const [across, down] = [Math.atan2(b, a), Math.atan2(-c, d)].map((angle) => (angle * 180) / Math.PI) as [
    number,
    number,
  ];
  const isMirrored = a * d < b * c;
  return {
    size: { width: width * Math.hypot(a, b), height: height * Math.hypot(c, d) },
    // Mirrored a box looks as before: of its two angles the one that is nearer to upright is told.
    angle: isMirrored && Math.abs(down) < Math.abs(across) ? down : across,
  };
}

/** What the element's own styles make of it, without its place. */
function ownMatrix(element: Element): DOMMatrix {
  const { rotate, scale, transform } = getComputedStyle(element);
  const parts = [
    `rotate(${readRotateDegrees(rotate)}deg)`,
    scale !== 'none' && `scale(${scale.split(' ').slice(0, 2).join(',')})`,
    transform !== 'none' && transform,
  ].filter(Boolean);
  return new DOMMatrix(parts.join(' '));
}
