import { isTransparent } from './filmFacts.ts';
import { createCanvasFits } from './fitCanvases.ts';
import { type Glass, createGlassFinder } from './glass.ts';
import { createGround } from './ground.ts';
import { keepFreedMemory } from './keepFreedMemory.ts';
import { CAPTURE_ID, FOOTAGE_TAG, type FootagePicture, HIDDEN_ATTR } from './messages.ts';
import { nextFrame } from './nextFrame.ts';
import { showPicture } from './showPicture.ts';
import { type Tile, tilesOf } from './tiles.ts';

interface LayoutCanvas extends HTMLCanvasElement {
  requestPaint(): void;
  onpaint: (() => void) | null;
}
interface ElementDrawing extends CanvasRenderingContext2D {
  drawElementImage(element: Element, x: number, y: number): void;
}

/** Draws the page into the canvas that holds it. */
export function createPainter(width: number, height: number, videos: HTMLElement[]) {
  keepFreedMemory();
  const canvas = document.getElementById(CAPTURE_ID) as LayoutCanvas;
  Object.assign(canvas, { width, height });
  const film = canvas.firstElementChild as HTMLElement;
  // A page is as white as paper where it says nothing else; without that, frames would show through one another.
  if (isTransparent(film)) film.style.backgroundColor = 'white';
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true }) as ElementDrawing;
  const scale = width / film.offsetWidth;
  const ground = createGround(film, videos, scale);
  const findGlass = createGlassFinder();
  const canvases = createCanvasFits(scale);
  /** What draws without touching the page would be missed by the browser's own word on whether anything has changed. */
  const tellsChanges = document.querySelector(`canvas:not(#${CAPTURE_ID}, ${FOOTAGE_TAG} > canvas), iframe`) === null;
  /** Since the last picture. The browser may do so as soon as something changes, before the whole frame is there. */
  let wasPainted = false;
  let hasPicture = false;
  let hadFootage = false;
  /** Of the frame that is drawn; asked for only where it counts. */
  let glass: Glass | undefined;
  const pageStyle = getComputedStyle(document.body);

  /** The browser draws a page faster in tiles: their layers are small enough to be used again. */
  const tilesFor = ({ boxes, reach, isAnywhere }: Glass): Tile[] => {
    const scaled = boxes.map(({ left, top, right, bottom }) => ({
      left: left * scale,
      top: top * scale,
      right: right * scale,
      bottom: bottom * scale,
    }));
    const whole = { left: 0, top: 0, right: width, bottom: height };
    return isAnywhere ? [{ ...whole, drawn: whole }] : tilesOf(width, height, scaled, reach * scale);
  };

  canvas.onpaint = () => {
    ground?.draw(context);
    for (const { left, top, bottom, drawn } of tilesFor((glass ??= findGlass()))) {
      const done = drawn.left < left && context.getImageData(drawn.left, top, left - drawn.left, bottom - top);
      context.save();
      context.beginPath();
      context.rect(drawn.left, drawn.top, drawn.right - drawn.left, drawn.bottom - drawn.top);
      context.clip();
      context.drawElementImage(film, 0, 0);
      context.restore();
      if (done) context.putImageData(done, drawn.left, top);
    }
    wasPainted = true;
  };

  return {
    /** False when the page looks as it did before; then nothing is drawn. */
    async paint(footage: FootagePicture[]): Promise<boolean> {
      // The canvas between the two is hidden, so the film would not hear when a script hides or shows the page.
      film.toggleAttribute(HIDDEN_ATTR, pageStyle.visibility !== 'visible');
      glass = ground && footage.length > 0 ? findGlass() : undefined;
      const shown = ground?.take(footage, glass) ?? footage;
      for (const picture of shown) showPicture(videos[picture.index]!, picture);
      canvases.update();
      // Where footage ends, its place is empty, which the page alone does not tell.
      if (!hasPicture || !tellsChanges || footage.length > 0 || hadFootage) canvas.requestPaint();
      hadFootage = footage.length > 0;
      do await nextFrame();
      while (!wasPainted && !hasPicture);
      hasPicture = true;
      const isNew = wasPainted;
      wasPainted = false;
      return isNew;
    },
    async read(pixels: ArrayBuffer) {
      const picture = new VideoFrame(canvas, { timestamp: 0 });
      await picture.copyTo(new Uint8Array(pixels));
      picture.close();
    },
  };
}
