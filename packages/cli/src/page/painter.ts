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

/** Taken before the film's scripts are given a time of their own, which stands still while a frame is drawn. */
const realNow = performance.now.bind(performance);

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
  const tiling = createTiling(width, height, scale);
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

  canvas.onpaint = () => {
    const tiles = tiling.begin((glass ??= findGlass()));
    ground?.draw(context);
    for (const { left, top, right, bottom } of tiles) {
      context.save();
      context.beginPath();
      context.rect(left, top, right - left, bottom - top);
      context.clip();
      context.drawElementImage(film, 0, 0);
      context.restore();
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
      tiling.end();
    },
  };
}

/** Pages are drawn faster in tiles, but for some with many filters: there the first frames are tried both ways. */
function createTiling(width: number, height: number, scale: number) {
  const hasFilters = [...document.querySelectorAll('*')]
    .map((one) => getComputedStyle(one))
    .some(({ filter, mixBlendMode }) => filter !== 'none' || mixBlendMode !== 'normal');

  const whole = () => [{ left: 0, top: 0, right: width, bottom: height }];
  /** The edge of a tile would cut off what a blur behind an element takes from its neighbour. */
  const tiled = ({ boxes, isAnywhere }: Glass): Tile[] => {
    if (isAnywhere) return whole();
    const uncut = boxes.map(({ left, top, right, bottom }) => ({
      left: left * scale,
      top: top * scale,
      right: right * scale,
      bottom: bottom * scale,
    }));
    return tilesOf(width, height, uncut);
  };
  const tried = (hasFilters ? [tiled, whole] : [tiled]).map((tiles) => ({
    tiles,
    ms: Infinity,
  }));
  let way = tried[0]!;
  let frames = 0;
  let began = 0;
  return {
    begin(glass: Glass): Tile[] {
      frames += 1;
      way = frames < 6 ? tried[frames % tried.length]! : tried.reduce((one, two) => (two.ms < one.ms ? two : one));
      began = realNow();
      return way.tiles(glass);
    },
    /** What was drawn is only worked out when its pixels are read. */
    end() {
      way.ms = Math.min(way.ms, realNow() - began);
    },
  };
}
