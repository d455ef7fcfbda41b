import type { Size } from '@vantora/studio-contracts/units.ts';
import { PICTURE_TAG, REDRAWN_ATTR } from '../contract.ts';
import { fitPicture, pictureBox } from './fitPicture.ts';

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

export interface Overlay {
  canvas: HTMLCanvasElement;
  /** Follows the element. `sizeFor` tells how many pixels the picture needs in a box of the page, before it is transformed. */
  follow: (sizeFor: (box: Size) => Size) => void;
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
    position: 'absolute',
    left: '0',
    top: '0',
    'transform-origin': '0 0',
  }); // captures draw a canvas in the size of its pixels, whatever its style says; but transforms count

  return {
    canvas,
    follow(sizeFor) {
      if (holder.previousSibling !== element) element.after(holder);
      // How the element shows its picture can only be read while it shows it.
      element.removeAttribute(REDRAWN_ATTR);
      const style = getComputedStyle(element);
      const number = (name: string) => parseFloat(style.getPropertyValue(name)) || 0;
      for (const name of FOLLOWED) write(name, style.getPropertyValue(name));
      const { left, top, width, height } = pictureBox(style);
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
      const size = sizeFor({ width, height });
      if (canvas.width !== size.width) canvas.width = size.width;
      if (canvas.height !== size.height) canvas.height = size.height;
      writeInside('transform', fitPicture(style, { width, height }, size, widthOf(element)));
      element.setAttribute(REDRAWN_ATTR, '');
    },
    hide: () => write('visibility', 'hidden'),
    remove() {
      holder.remove();
      element.removeAttribute(REDRAWN_ATTR);
    },
  };
}

/** As its file has it; none while that is not known. */
const widthOf = (element: Picture): number | undefined =>
  ('videoWidth' in element ? element.videoWidth : 'naturalWidth' in element ? element.naturalWidth : 0) || undefined;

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
