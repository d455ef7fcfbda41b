import { PICTURE_TAG, REDRAWN_ATTR } from '../contract.ts';

export type Picture = HTMLVideoElement | HTMLImageElement | HTMLCanvasElement;

/** The element draws its border, background and shadow itself; all else that shapes its picture is taken over. */
const FOLLOWED = [
  'backface-visibility',
  'border-bottom-left-radius',
  'border-bottom-right-radius',
  'border-top-left-radius',
  'border-top-right-radius',
  'clip-path',
  'filter',
  'mask',
  'mix-blend-mode',
  'opacity',
  'rotate',
  'scale',
  'transform',
  'translate',
  'visibility',
  'z-index',
];
const FOLLOWED_INSIDE = ['image-rendering', 'object-fit', 'object-position'];

export interface Overlay {
  canvas: HTMLCanvasElement;
  /** Follows the element; answers how large its picture is in the page, before it is transformed. */
  follow: () => { width: number; height: number };
  hide: () => void;
  remove: () => void;
}

/**
 * A canvas that lies exactly where an element's picture is, and moves with it. The element keeps its place, its box and
 * its styles; only its picture is pushed out of that box, so that whoever animates or measures it notices nothing.
 */
export function createOverlay(element: Picture): Overlay {
  const page = element.ownerDocument;
  const holder = page.createElement(PICTURE_TAG);
  const canvas = page.createElement('canvas');
  holder.append(canvas);
  holder.ariaHidden = 'true';
  const write = createWriter(holder, { all: 'initial', 'pointer-events': 'none', overflow: 'clip' });
  const writeInside = createWriter(canvas, {
    all: 'initial',
    visibility: 'inherit',
    display: 'block',
    width: '100%',
    height: '100%',
    // Chromium leaves a canvas out of a captured page unless it has a transform.
    translate: '0px',
  });

  return {
    canvas,
    follow() {
      if (holder.previousSibling !== element) element.after(holder);
      // How the element shows its picture can only be read while it shows it.
      element.removeAttribute(REDRAWN_ATTR);
      const style = getComputedStyle(element);
      for (const name of FOLLOWED) write(name, style.getPropertyValue(name));
      for (const name of FOLLOWED_INSIDE) writeInside(name, style.getPropertyValue(name));

      const number = (name: string) => parseFloat(style.getPropertyValue(name)) || 0;
      const edge = (side: string) => number(`border-${side}-width`) + number(`padding-${side}`);
      const [left, top] = [edge('left'), edge('top')];
      const isBorderBox = style.boxSizing === 'border-box';
      const width = number('width') - (isBorderBox ? left + edge('right') : 0);
      const height = number('height') - (isBorderBox ? top + edge('bottom') : 0);
      const isPlaced = style.position === 'absolute' || style.position === 'fixed';
      const x = isPlaced ? number('left') + number('margin-left') : element.offsetLeft;
      const y = isPlaced ? number('top') + number('margin-top') : element.offsetTop;
      const [originX = 0, originY = 0] = style.transformOrigin.split(' ').map(parseFloat);
      write('position', style.position === 'fixed' ? 'fixed' : 'absolute');
      write('left', `${x + left}px`);
      write('top', `${y + top}px`);
      write('width', `${width}px`);
      write('height', `${height}px`);
      write('transform-origin', `${originX - left}px ${originY - top}px`);
      write('display', style.display === 'none' ? 'none' : 'block');
      element.setAttribute(REDRAWN_ATTR, '');
      return { width, height };
    },
    hide: () => write('visibility', 'hidden'),
    remove() {
      holder.remove();
      element.removeAttribute(REDRAWN_ATTR);
    },
  };
}

/** Writes only what has changed, over any rule of the film's own. */
function createWriter(element: HTMLElement, first: Record<string, string>) {
  const written = new Map<string, string>();
  const write = (name: string, value: string) => {
    if (written.get(name) === value) return;
    written.set(name, value);
    element.style.setProperty(name, value, 'important');
  };
  for (const [name, value] of Object.entries(first)) write(name, value);
  return write;
}
