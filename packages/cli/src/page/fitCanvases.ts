import { PICTURE_TAG, REDRAWN_ATTR } from '@vantora/core/runtime/contract.ts';
import { pictureBox } from '@vantora/core/runtime/looks/fitPicture.ts';
import { createOverlay, type Overlay } from '@vantora/core/runtime/looks/overlay.ts';

/**
 * Drawn into another canvas, a canvas has the size of its pixels, whatever its style says. So one that is shown in another
 * size, as every sharp one is, gives way to a copy that is laid into its box.
 */
export function createCanvasFits(scale: number) {
  const copies = new Map<HTMLCanvasElement, Overlay>();

  const fit = (canvas: HTMLCanvasElement) => {
    const { width, height } = pictureBox(getComputedStyle(canvas));
    const isExact = Math.abs(width - canvas.width) < 0.5 && Math.abs(height - canvas.height) < 0.5;
    const isEmpty = !(width > 0 && height > 0 && canvas.width > 0 && canvas.height > 0);
    const known = copies.get(canvas);
    if (isExact || isEmpty) {
      known?.remove();
      copies.delete(canvas);
      return;
    }
    const copy = known ?? createOverlay(canvas);
    copies.set(canvas, copy);
    // A camera that goes near shows more of its pixels.
    const shown = canvas.getBoundingClientRect();
    const near = Math.max(1, shown.width / canvas.offsetWidth, shown.height / canvas.offsetHeight) * scale;
    copy.follow((box) => ({
      width: Math.max(1, Math.min(canvas.width, Math.round(box.width * near))),
      height: Math.max(1, Math.min(canvas.height, Math.round(box.height * near))),
    }));
    const context = copy.canvas.getContext('2d')!;
    context.globalCompositeOperation = 'copy';
    context.imageSmoothingQuality = 'medium';
    context.drawImage(canvas, 0, 0, copy.canvas.width, copy.canvas.height);
  };

  return {
    update() {
      for (const canvas of document.querySelectorAll('canvas')) {
        const isOurs = canvas.parentElement?.localName === PICTURE_TAG;
        // Graded ones are drawn anew as it is.
        if (!isOurs && (copies.has(canvas) || !canvas.hasAttribute(REDRAWN_ATTR))) fit(canvas);
      }
    },
  };
}

/** Canvases drawn by the graphics card forget their picture once it was shown; recording reads it after that. */
export function keepDrawings() {
  const { getContext } = HTMLCanvasElement.prototype;
  HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: string, options?: object) {
    const keeps = /webgl/.test(kind) && { preserveDrawingBuffer: true };
    return getContext.call(this, kind, keeps ? { ...options, ...keeps } : options) as RenderingContext | null;
  } as typeof getContext;
}
