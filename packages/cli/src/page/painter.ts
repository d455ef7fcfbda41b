import { isTransparent } from './filmFacts.ts';
import { createGround } from './ground.ts';
import { CAPTURE_ID, FOOTAGE_TAG, type FootagePicture } from './messages.ts';
import { nextFrame } from './nextFrame.ts';
import { showPicture } from './showPicture.ts';

interface LayoutCanvas extends HTMLCanvasElement {
  requestPaint(): void;
  onpaint: (() => void) | null;
}
interface ElementDrawing extends CanvasRenderingContext2D {
  drawElementImage(element: Element, x: number, y: number): void;
}

/** Strips of this size stay below that of a layer which the browser keeps and uses again. */
const STRIP_PIXELS = 1920 * 120;

/** Draws the page into the canvas that holds it. */
export function createPainter(width: number, height: number, videos: HTMLElement[]) {
  const canvas = document.getElementById(CAPTURE_ID) as LayoutCanvas;
  Object.assign(canvas, { width, height });
  const film = canvas.firstElementChild as HTMLElement;
  // A page is as white as paper where it says nothing else; without that, frames would show through one another.
  if (isTransparent(film)) film.style.backgroundColor = 'white';
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true }) as ElementDrawing;
  const strips = createStrips(width, height);
  const ground = createGround(film, videos, width / film.offsetWidth);
  /** What draws without touching the page would be missed by the browser's own word on whether anything has changed. */
  const tellsChanges = document.querySelector(`canvas:not(#${CAPTURE_ID}, ${FOOTAGE_TAG} > canvas), iframe`) === null;
  let wasPainted = false;
  let hasPicture = false;

  canvas.onpaint = () => {
    const strip = strips.begin();
    ground?.draw(context);
    for (let top = 0; top < height; top += strip) {
      context.save();
      context.beginPath();
      context.rect(0, top, width, strip);
      context.clip();
      context.drawElementImage(film, 0, 0);
      context.restore();
    }
    wasPainted = true;
  };

  return {
    /** False when the page looks as it did before; then nothing is drawn. */
    async paint(footage: FootagePicture[]): Promise<boolean> {
      for (const picture of footage) if (!ground?.take(picture)) showPicture(videos[picture.index]!, picture);
      wasPainted = false;
      if (!hasPicture || !tellsChanges || footage.length > 0) canvas.requestPaint();
      do await nextFrame();
      while (!wasPainted && !hasPicture);
      hasPicture = true;
      return wasPainted;
    },
    async read(pixels: ArrayBuffer) {
      const picture = new VideoFrame(canvas, { timestamp: 0 });
      await picture.copyTo(new Uint8Array(pixels));
      picture.close();
      strips.end();
    },
  };
}

/** Pages are drawn faster in strips, but for some with many filters: there the first frames are tried both ways. */
function createStrips(width: number, height: number) {
  const styles = [...document.querySelectorAll('*')].map((element) => getComputedStyle(element));
  // A strip cuts off what a blur behind an element takes from its neighbour.
  const hasBlurBehind = styles.some(({ backdropFilter }) => backdropFilter !== 'none');
  const hasFilters = styles.some(({ filter, mixBlendMode }) => filter !== 'none' || mixBlendMode !== 'normal');
  const low = Math.ceil(STRIP_PIXELS / width);
  const ways = hasBlurBehind ? [height] : hasFilters ? [low, height] : [low];
  const tried = ways.map((strip) => ({ strip, ms: Infinity }));
  let way = tried[0]!;
  let frames = 0;
  let began = 0;
  return {
    begin(): number {
      frames += 1;
      way = frames < 6 ? tried[frames % tried.length]! : tried.reduce((one, two) => (two.ms < one.ms ? two : one));
      began = performance.now();
      return way.strip;
    },
    /** What was drawn is only worked out when its pixels are read. */
    end() {
      way.ms = Math.min(way.ms, performance.now() - began);
    },
  };
}
