import type { Size } from '@vantora/studio-contracts/units.ts';

/** Footage with the place of its picture in the frame, in pixels. */
export interface Placed {
  pixels: ArrayBuffer;
  left: number;
  top: number;
  video: HTMLElement;
}

/** Glass that moves or grows a little keeps its pane. Pixels. */
const STEP = 64;

/**
 * Frosted glass in the page needs the footage behind it, which is drawn below the page. So it is given a piece of that
 * picture, exactly where that lies: drawing all of it in the page takes several times as long.
 */
export function createPanes(frame: Size, scale: number) {
  const panes = new Map<HTMLElement, HTMLCanvasElement>();

  const hide = () => {
    for (const pane of panes.values()) pane.style.setProperty('display', 'none', 'important');
  };
  const paneOf = (video: HTMLElement) => {
    const pane = panes.get(video) ?? document.createElement('canvas');
    if (!panes.has(video)) video.append(pane);
    panes.set(video, pane);
    return pane;
  };
  /** All glass together, in pixels of the frame. */
  const around = (boxes: readonly DOMRect[]) => {
    const least = (own: (box: DOMRect) => number) => Math.max(0, Math.floor(Math.min(...boxes.map(own)) * scale));
    const most = (own: (box: DOMRect) => number) => Math.ceil(Math.max(...boxes.map(own)) * scale);
    return {
      left: least((box) => box.left),
      top: least((box) => box.top),
      right: Math.min(
        frame.width,
        most((box) => box.right),
      ),
      bottom: Math.min(
        frame.height,
        most((box) => box.bottom),
      ),
    };
  };

  return {
    hide,
    /** False when the glass is not wholly over one picture: then a piece of that is not enough. */
    show(placed: readonly Placed[], boxes: readonly DOMRect[]): boolean {
      hide();
      if (boxes.length === 0) return true;
      const { left, top, right, bottom } = around(boxes);
      if (right <= left || bottom <= top) return true;
      const under = placed.at(-1);
      if (!under) return false;
      const { width, height } = under.video.firstElementChild as HTMLCanvasElement;
      const [x, y] = [left - under.left, top - under.top];
      if (x < 0 || y < 0 || right - under.left > width || bottom - under.top > height) return false;

      const pane = paneOf(under.video);
      const across = Math.min(width - x, Math.ceil((right - left) / STEP) * STEP);
      const down = Math.min(height - y, Math.ceil((bottom - top) / STEP) * STEP);
      if (pane.width !== across || pane.height !== down) Object.assign(pane, { width: across, height: down });
      const picture = new ImageData(new Uint8ClampedArray(under.pixels), width, height);
      pane.getContext('2d', { willReadFrequently: true })!.putImageData(picture, -x, -y);
      const place = `translate(${x / scale}px, ${y / scale}px) scale(${1 / scale})`;
      for (const [name, value] of Object.entries({ display: 'block', visibility: 'visible', transform: place }))
        pane.style.setProperty(name, value, 'important');
      return true;
    },
  };
}
